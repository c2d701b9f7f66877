/*
 * Reads token counts from loosely shaped session updates and condenses a list of them into one
 * usage record. Each update is reduced to a reading or to undefined, and the newest reading wins,
 * so a later update without counts doesn't hide an earlier one.
 */
import { isRecord } from '@lumet/core/is-record'
import type { TokenUsage } from '../../../sessions/session-types'
import { asNumber, asRecord, type LooseRecord } from '../lenient-record'

export interface UsageReading {
  inputTokens: number
  /** How full the model's context is. */
  contextTokens: number
  outputTokens?: number
  cacheReadTokens?: number
  cacheCreationTokens?: number
}

/**
 * The order of the names is the order of preference, and a zero counts as found because only
 * undefined is passed over.
 */
function firstNumber(record: LooseRecord, ...fields: string[]): number | undefined {
  return fields.map((field) => asNumber(record[field])).find((value) => value !== undefined)
}

/** The token usage that rides on a session update, whatever the model's maker calls its fields. */
export function extractUsage(update: LooseRecord): UsageReading | undefined {
  const meta = asRecord(update._meta)
  // The first record found is the only one consulted, even if it holds no known field.
  const usage = [meta.usage, meta.usageMetadata, update.usage, update.usageMetadata].find(isRecord)
  if (!usage) return undefined
  const input = firstNumber(usage, 'inputTokens', 'promptTokens', 'promptTokenCount')
  const contextTokens = firstNumber(usage, 'totalTokens', 'totalTokenCount') ?? input
  if (contextTokens === undefined) return undefined
  const outputTokens = firstNumber(usage, 'outputTokens', 'completionTokens', 'candidatesTokenCount')
  const cacheReadTokens = firstNumber(usage, 'cacheReadTokens', 'cachedReadTokens', 'cachedContentTokenCount')
  const cacheCreationTokens = firstNumber(usage, 'cacheCreationTokens', 'cachedCreationTokens')
  // Absent cache counts are left out, since the spread in `extractLatestTokenUsage` would
  // otherwise copy undefined keys.
  return {
    inputTokens: input ?? contextTokens,
    contextTokens,
    ...(outputTokens !== undefined && { outputTokens }),
    ...(cacheReadTokens !== undefined && { cacheReadTokens }),
    ...(cacheCreationTokens !== undefined && { cacheCreationTokens }),
  }
}

export function extractLatestTokenUsage(
  updates: LooseRecord[],
  contextWindow?: number,
): TokenUsage | undefined {
  const reading = updates.map(extractUsage).findLast((usage) => usage !== undefined)
  if (!reading) return undefined
  const { inputTokens, contextTokens, outputTokens = 0, ...cache } = reading
  // With 900 input and 100 output tokens but no total, the context is 900 and the total becomes
  // 1000.
  return {
    inputTokens: contextTokens,
    outputTokens,
    totalTokens: Math.max(contextTokens, inputTokens + outputTokens),
    contextTokens,
    costUsd: 0,
    ...cache,
    ...(contextWindow !== undefined && { contextWindow }),
  }
}
