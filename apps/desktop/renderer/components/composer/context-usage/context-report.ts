/*
 * Reads the amounts out of an answer written as text. Only the last message of the user or the
 * assistant is looked at; its heading is tested first, then the two lines with the amounts are
 * searched. If the heading, a line or a readable amount is lacking, there is no report at all,
 * while an unreadable percentage is merely left out.
 */
import type { Message } from '@lumet/shared/sessions/message-types'

export interface ParsedContextUsage {
  inputTokens: number
  contextWindow: number
  usagePercent?: number
  /** As the agent wrote it, 12.3k for instance. */
  inputTokensDisplay?: string
  contextWindowDisplay?: string
}

const HEADING = /^## +Context Usage\b/m
const WINDOW = /Context window:\s*([\d.,]+)([km]?)\s*tokens/i
/**
 * The last group takes anything up to the percent sign, so an odd percentage doesn't spoil the
 * match.
 */
const USED = /^\s*Used\s+([\d.,]+)([km]?)\s+tokens\s*\(([^)%]*)%\)/im

/** What the agent last answered to the question how full its context is. Anything said since makes it old. */
export function getLatestContextUsageReport(messages: readonly Message[]): ParsedContextUsage | undefined {
  // Messages of other roles are passed over and don't make a report old.
  const last = messages.findLast(({ role }) => role === 'assistant' || role === 'user')
  return last?.role === 'assistant' ? parseContextUsageReport(last.content) : undefined
}

function parseContextUsageReport(text: string): ParsedContextUsage | undefined {
  // Most answers are none, and may be long.
  if (!HEADING.test(text)) return undefined
  const window = WINDOW.exec(text)
  const used = USED.exec(text)
  if (!window || !used) return undefined
  const contextWindow = parseCompactTokenAmount(window[1]!, window[2]!)
  const inputTokens = parseCompactTokenAmount(used[1]!, used[2]!)
  if (contextWindow === undefined || inputTokens === undefined) return undefined
  const percent = Number.parseFloat(used[3]!)
  return {
    inputTokens,
    contextWindow,
    usagePercent: Number.isFinite(percent) ? percent : undefined,
    inputTokensDisplay: used[1]! + used[2]!.toLowerCase(),
    contextWindowDisplay: window[1]! + window[2]!.toLowerCase(),
  }
}

const UNITS: Record<string, number> = { k: 1_000, m: 1_000_000 }

function parseCompactTokenAmount(amount: string, unit: string): number | undefined {
  // Commas only group digits: "12,345" is 12345, and "1.5" with "m" is 1,500,000. Something like
  // "1.2.3" is no number and gives undefined.
  const number = Number(amount.replaceAll(',', ''))
  return Number.isFinite(number) ? Math.round(number * (UNITS[unit.toLowerCase()] ?? 1)) : undefined
}
