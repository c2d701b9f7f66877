import { closeSync, fstatSync, openSync, readSync, writeSync } from 'node:fs'
import { APPEND } from '../../utils/regular-files'
import { readTextIfPresent } from '../../utils/stored-json'

/** Appends a record to a file with one on each line. A line that was cut off before stays the only damaged one. */
export function appendJsonLine(path: string, record: object, options: { mode?: number } = {}): void {
  const file = openSync(path, APPEND, options.mode)
  try {
    const { size } = fstatSync(file)
    const last = Buffer.alloc(1)
    const isCutOff = size > 0 && readSync(file, last, 0, 1, size - 1) === 1 && last.toString() !== '\n'
    writeSync(file, `${isCutOff ? '\n' : ''}${JSON.stringify(record)}\n`)
  } finally {
    closeSync(file)
  }
}

/** None when the file is missing. */
export function readLines(path: string): string[] {
  return (readTextIfPresent(path) ?? '').split('\n').filter((line) => line.trim())
}

export function joinLines(lines: readonly string[]): string {
  return lines.map((line) => `${line}\n`).join('')
}
