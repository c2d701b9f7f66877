import { decodeText } from '@lumet/core/decode-text'
import { readRegularFileSync } from '@lumet/shared/utils/regular-files'
import { existsSync, mkdirSync, realpathSync } from 'node:fs'
import { dirname } from 'node:path'
import { atomicWriteFileSync } from '@lumet/shared/utils/json-files'
import { asRecord, readMergedSettings } from '../settings/settings-file'

export function readIfExists(path: string): string | null {
  return existsSync(path) ? decodeText(readRegularFileSync(path)) : null
}

const BYTE_ORDER_MARK = '\uFEFF'

/** An existing file keeps its encoding; a new one gets that of the settings. */
function needsMark(path: string, cwd: string): boolean {
  const before = existsSync(path) ? readRegularFileSync(path) : undefined
  if (before?.length) return before.subarray(0, 3).toString() === BYTE_ORDER_MARK
  return asRecord(readMergedSettings(cwd).general).defaultFileEncoding === 'utf-8-bom'
}

/** Replaces the file in one step, the one behind a link included. */
export function writeText(path: string, text: string, cwd: string): void {
  const mark = !text.startsWith(BYTE_ORDER_MARK) && needsMark(path, cwd) ? BYTE_ORDER_MARK : ''
  mkdirSync(dirname(path), { recursive: true })
  atomicWriteFileSync(existsSync(path) ? realpathSync(path) : path, mark + text)
}
