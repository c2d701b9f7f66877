import { escapePattern } from '@lumet/core/escape-pattern'

export const insideJson = (text: string): string => JSON.stringify(text).slice(1, -1)

/** Finds a folder's path in JSON text, but not in that of a folder whose name only begins like this one's. */
export function folderInJson(folder: string): RegExp {
  return new RegExp(`${escapePattern(insideJson(folder))}(?![\\p{L}\\p{M}\\p{N}_-])`, 'gu')
}
