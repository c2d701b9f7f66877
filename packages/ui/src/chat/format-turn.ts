/*
 * Writes an assistant turn as one Markdown text: its activities become sections in their order,
 * and the answer follows below a rule. Headings take the informative wording of
 * `describeActivity`, while a tool's input and result stand in fences sized to what they hold.
 */
import { describeActivity } from './describe-activity'
import type { ActivityItem, AssistantTurn } from './turn-types'

/** Everything that a turn did and said, to be read as one document. */
export function formatTurnAsMarkdown({ activities, response }: AssistantTurn): string {
  const steps = activities.map(formatActivity)
  const answer = response?.text.trim() ? [response.text] : []
  return (steps.length > 0 && answer.length > 0 ? [...steps, '---', ...answer] : [...steps, ...answer]).join(
    '\n\n',
  )
}

function formatActivity(activity: ActivityItem): string {
  const { type, content = '', toolInput = {}, intent } = activity
  if (type === 'intermediate') return content
  const { title = '' } = describeActivity(activity, 'informative')
  const hasInput = Object.keys(toolInput).length > 0
  return [
    `### ${title}`,
    intent,
    hasInput && fence(JSON.stringify(toolInput, null, 2), 'json'),
    content.trim() && fence(content, 'text'),
  ]
    .filter(Boolean)
    .join('\n\n')
}

/** Longer than any fence inside. */
function fence(code: string, language: string): string {
  // Starting from 2 gives at least three ticks. A run of four inside makes the fence five long, so
  // the content can't close it.
  const longest = Math.max(2, ...[...code.matchAll(/`{3,}/g)].map(([ticks]) => ticks.length))
  const ticks = '`'.repeat(longest + 1)
  return `${ticks}${language}\n${code}\n${ticks}`
}
