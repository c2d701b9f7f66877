import { toPlainAddress } from '@lumet/core/half-width'

/** One item a line; nothing when there is none. */
export function parseLines(text: string): string[] | undefined {
  const lines = text
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean)
  return lines.length > 0 ? lines : undefined
}

export function stringifyLines(lines: string[] | undefined): string {
  return lines?.join('\n') ?? ''
}

/** One `KEY=value` a line; nothing when there is none. */
export function parseKeyValueLines(text: string): Record<string, string> | undefined {
  const pairs = (parseLines(text) ?? []).flatMap((line) => {
    const place = line.indexOf('=')
    return place > 0 ? [[line.slice(0, place).trim(), line.slice(place + 1).trim()]] : []
  })
  return pairs.length > 0 ? (Object.fromEntries(pairs) as Record<string, string>) : undefined
}

export function stringifyKeyValueLines(values: Record<string, string> | undefined): string {
  return stringifyLines(Object.entries(values ?? {}).map(([key, value]) => `${key}=${value}`))
}

/** The key of what is wrong with it, if anything is. */
export function findTimeoutError(text: string): string | undefined {
  const isFine = !text.trim() || (Number.isFinite(Number(text)) && Number(text) > 0)
  return isFine ? undefined : 'settings.orvan.error.timeout'
}

/** The key of what is wrong with it, if anything is. */
export function findAddressError(text: string): string | undefined {
  const url = URL.parse(toPlainAddress(text))
  const isFine = url && ['http:', 'https:'].includes(url.protocol)
  return isFine ? undefined : 'settings.orvan.error.address'
}

/** The key of what is wrong with the lines, if one of them is no pair. */
export function findPairsError(text: string): string | undefined {
  const isFine = (parseLines(text) ?? []).every((line) => line.indexOf('=') > 0)
  return isFine ? undefined : 'settings.orvan.error.pairs'
}

/**
 * What is stored with the fields that differ between two readings of its form. The others stay as they are: the file
 * may hold more than the form can show, such as arguments with line breaks.
 */
export function applyEdits<Stored extends object>(
  stored: Stored,
  before: Partial<Stored>,
  after: Partial<Stored>,
): Stored {
  const edited = { ...stored }
  for (const key of Object.keys({ ...before, ...after }) as (keyof Stored)[]) {
    if (JSON.stringify(before[key]) !== JSON.stringify(after[key])) edited[key] = after[key] as never
  }
  return edited
}
