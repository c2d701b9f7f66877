import { existsSync, mkdirSync, readFileSync, realpathSync } from 'node:fs'
import { dirname } from 'node:path'
import { atomicWriteFileSync } from '@lumet/shared/utils/json-files'

export function readIfExists(path: string): string | null {
  return existsSync(path) ? readFileSync(path, 'utf8') : null
}

/** Replaces the file in one step, the one behind a link included. */
export function writeText(path: string, text: string): void {
  mkdirSync(dirname(path), { recursive: true })
  atomicWriteFileSync(existsSync(path) ? realpathSync(path) : path, text)
}
