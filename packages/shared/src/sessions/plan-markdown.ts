/**
 * Turns a plan into Markdown and back. Both directions share the marker texts below, so a changed
 * marker changes what is written and what is recognized. The parser takes back title, state,
 * summary and steps; the id comes from the caller, the round starts at 0 and both times are the
 * moment of parsing.
 */
const PLAN_STATES = ['creating', 'refining', 'ready', 'executing', 'completed', 'cancelled'] as const
export type PlanState = (typeof PLAN_STATES)[number]

export interface PlanStep {
  id: string
  description: string
  status: 'pending' | 'in_progress' | 'completed'
  /** The tools that the step uses. */
  details?: string
}

export interface PlanRefinementRound {
  round: number
  feedback: string
  questions?: string[]
}

export interface Plan {
  id: string
  title: string
  state: PlanState
  context: string
  steps: PlanStep[]
  refinementHistory?: PlanRefinementRound[]
  refinementRound: number
  createdAt: number
  updatedAt: number
}

const STATUS = '**Status:**'
const SUMMARY = '## Summary'
const STEPS = '## Steps'
/**
 * The leading space parts it from the description. The parser looks for it trimmed, so the mark
 * also counts without that space.
 */
const IN_PROGRESS = ' *(in progress)*'

export function formatPlanAsMarkdown(plan: Plan): string {
  const lines = [`# ${plan.title}`, '', `${STATUS} ${plan.state}`, `**Created:** ${isoTime(plan.createdAt)}`]
  if (plan.updatedAt !== plan.createdAt) lines.push(`**Updated:** ${isoTime(plan.updatedAt)}`)
  lines.push('')
  // The empty line after the heading matters: the parser skips two lines, heading and blank, to
  // reach the text.
  if (plan.context) lines.push(SUMMARY, '', plan.context, '')
  lines.push(STEPS, '')
  for (const step of plan.steps) {
    const mark = step.status === 'completed' ? 'x' : ' '
    // A checkbox knows two states, so the third is spelled out: `- [ ] Load data *(in progress)*`.
    lines.push(`- [${mark}] ${step.description}${step.status === 'in_progress' ? IN_PROGRESS : ''}`)
    // Indented, so that the parser, which wants `- [` at the start of a line, doesn't take it for
    // a step.
    if (step.details) lines.push(`  - Tools: ${step.details}`)
  }
  // This empty line ends the list for `parseSteps`.
  lines.push('')
  if (plan.refinementHistory?.length) {
    lines.push('## Refinement History', '')
    for (const { round, feedback, questions } of plan.refinementHistory) {
      lines.push(`### Round ${round}`, `**Feedback:** ${feedback}`)
      if (questions?.length) lines.push(`**Questions:** ${questions.join(', ')}`)
      lines.push('')
    }
  }
  return lines.join('\n')
}

function isoTime(time: number): string {
  return new Date(time).toISOString()
}

/** Agents write plans as free Markdown: whatever isn't found takes its default. */
export function parsePlanFromMarkdown(text: string, planId: string): Plan {
  // A carriage return left at the end of a line would keep the headings from matching, as they are
  // compared whole.
  const lines = text.split(/\r?\n/)
  const status = lines
    .find((line) => line.startsWith(STATUS))
    ?.slice(STATUS.length)
    .trim()
  const summaryStart = lines.indexOf(SUMMARY)
  const stepsStart = lines.indexOf(STEPS)
  const now = Date.now()
  return {
    id: planId,
    title:
      lines
        .find((line) => line.startsWith('# '))
        ?.slice(2)
        .trim() || 'Untitled Plan',
    state: PLAN_STATES.find((state) => state === status) ?? 'ready',
    context:
      summaryStart >= 0 && stepsStart >= 0
        ? lines
            .slice(summaryStart + 2, stepsStart)
            .join('\n')
            .trim()
        : '',
    steps: stepsStart >= 0 ? parseSteps(lines.slice(stepsStart + 2)) : [],
    refinementRound: 0,
    createdAt: now,
    updatedAt: now,
  }
}

function parseSteps(lines: readonly string[]): PlanStep[] {
  // Without an empty line or a further heading, the list runs to the end of the text.
  const end = lines.findIndex((line) => line === '' || line.startsWith('##'))
  const steps = lines.slice(0, end < 0 ? undefined : end).filter((line) => line.startsWith('- ['))
  // Numbered after the filter: two steps with a tools line between them become `step-1` and
  // `step-2`.
  return steps.map((line, index) => ({
    id: `step-${index + 1}`,
    description: line
      .replace(/^- \[[ x]\] ?/, '')
      .replace(IN_PROGRESS, '')
      .trim(),
    status: line.startsWith('- [x]')
      ? 'completed'
      : line.includes(IN_PROGRESS.trim())
        ? 'in_progress'
        : 'pending',
  }))
}
