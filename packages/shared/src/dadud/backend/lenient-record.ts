import { isRecord } from '@lumet/core/is-record'

export type LooseRecord = Record<string, unknown>

/** What the engine sends is read leniently: a field of the wrong kind counts as missing. */
export function asRecord(value: unknown): LooseRecord {
  return isRecord(value) ? value : {}
}

export function asText(value: unknown): string | undefined {
  return typeof value === 'string' && value !== '' ? value : undefined
}

export function asTexts(value: unknown): string[] {
  return Array.isArray(value) ? value.flatMap((one) => asText(one) ?? []) : []
}

export function asNumber(value: unknown): number | undefined {
  return typeof value === 'number' && Number.isFinite(value) ? value : undefined
}

export function asRecords(value: unknown): LooseRecord[] {
  return Array.isArray(value) ? value.filter(isRecord) : []
}

/** The value at a path such as `_meta.generationConfig.contextWindow`. */
export function valueAt(record: LooseRecord, path: string): unknown {
  return path.split('.').reduce<unknown>((value, key) => asRecord(value)[key], record)
}
