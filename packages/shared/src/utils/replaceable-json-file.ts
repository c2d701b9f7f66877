import { existsSync } from 'node:fs'
import { atomicWriteFileSync, moveAsideSync, readJsonFileSync } from './json-files'

/**
 * Writes a whole JSON file over the old one, given as its value or, to be kept as it is, as its text. An old file that
 * its own store can't use is kept beside the new one: its readers were shown defaults, so the new content holds nothing
 * of it.
 */
export function replaceJsonFileSync(
  path: string,
  content: object | string,
  isUsable: (old: unknown) => boolean,
): void {
  if (existsSync(path) && !isUsable(readOrUndefined(path))) {
    console.warn(`${path} could not be used; it is kept as ${moveAsideSync(path)}`)
  }
  atomicWriteFileSync(path, typeof content === 'string' ? content : JSON.stringify(content, null, 2))
}

function readOrUndefined(path: string): unknown {
  try {
    return readJsonFileSync(path)
  } catch {
    return undefined
  }
}
