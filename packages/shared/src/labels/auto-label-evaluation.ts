import { createContext, Script, type Context } from 'node:vm'
import { collectAutoLabelRules, effectiveFlags, normalizeValue, stripCodeBlocks } from './auto-label-rules'
import { formatLabelEntry } from './label-entry'
import type { AutoLabelRule, LabelConfig } from './label-types'

export interface AutoLabelMatch {
  labelId: string
  value: string
  matchedText: string
}

const MAX_MATCHES_PER_MESSAGE = 10

/** Users write the patterns, and some patterns take years on a long text. */
const RULE_TIME_LIMIT_MS = 100
const MESSAGE_TIME_LIMIT_MS = 400

/** The labels that a message calls for, by the rules of the whole tree. */
export function evaluateAutoLabels(message: string, labels: LabelConfig[]): AutoLabelMatch[] {
  const text = stripCodeBlocks(message)
  const deadline = performance.now() + MESSAGE_TIME_LIMIT_MS
  const matches = new Map<string, AutoLabelMatch>()
  for (const { label, rule } of collectAutoLabelRules(labels)) {
    const time = Math.min(RULE_TIME_LIMIT_MS, deadline - performance.now())
    if (time < 1) {
      console.warn('[AutoLabel] The rules take too long on this message; the rest is left out')
      break
    }
    for (const match of evaluateRegexRule(text, label, rule, time)) {
      const entry = formatLabelEntry(match.labelId, match.value)
      if (!matches.has(entry)) matches.set(entry, match)
      if (matches.size === MAX_MATCHES_PER_MESSAGE) return [...matches.values()]
    }
  }
  return [...matches.values()]
}

/** Every match of one rule; those found so far when the rule fails or takes too long. */
function evaluateRegexRule(
  text: string,
  label: LabelConfig,
  rule: AutoLabelRule,
  timeLimitMs = RULE_TIME_LIMIT_MS,
): AutoLabelMatch[] {
  const found: RegExpExecArray[] = []
  try {
    findMatches(new RegExp(rule.pattern, effectiveFlags(rule.flags)), text, found, timeLimitMs)
  } catch (error) {
    console.warn(`[AutoLabel] Invalid regex for label "${label.id}": ${rule.pattern}`, error)
  }
  return found.map((match) => ({
    labelId: label.id,
    value: normalizeValue(matchValue(match, rule.valueTemplate), label.valueType),
    matchedText: match[0],
  }))
}

function matchValue(match: RegExpExecArray, template: string | undefined): string {
  if (!template) return match[1] ?? match[0]
  return template.replace(/\$(\d+)/g, (_all, group: string) => match[Number(group)] ?? '')
}

// Only a script with a time limit can be stopped in the middle of a match.
const scan = new Script('for (const match of text.matchAll(pattern)) found.push(match)')
let scanContext: Context | undefined

function findMatches(pattern: RegExp, text: string, found: RegExpExecArray[], timeLimitMs: number): void {
  scanContext ??= createContext({})
  Object.assign(scanContext, { pattern, text, found })
  try {
    scan.runInContext(scanContext, { timeout: Math.ceil(timeLimitMs) })
  } finally {
    Object.assign(scanContext, { pattern: undefined, text: undefined, found: undefined })
  }
}
