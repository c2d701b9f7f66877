import { mkdirSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { debug } from '@lumet/core/scoped-logger'
import { atomicWriteFileSync } from '../../utils/json-files'

export type ShippedFiles = Map<string, string>

/** The texts of a folder by file name. A file that can't be read is reported and left out. */
export function readTextFiles(folder: string, tag: string): ShippedFiles {
  const files: ShippedFiles = new Map()
  for (const name of readdirSync(folder)) {
    try {
      files.set(name, readFileSync(join(folder, name), 'utf8'))
    } catch (error) {
      console.error(`[${tag}] Failed to load ${name}:`, error)
    }
  }
  return files
}

/** Brings the user's copies up to date, and leaves every other file of the folder alone. */
export function copyIntoUserFolder(files: ShippedFiles, folder: string, tag: string, noun: string): void {
  mkdirSync(folder, { recursive: true })
  for (const [name, content] of files) {
    const path = join(folder, name)
    if (!hasContent(path, content)) atomicWriteFileSync(path, content)
  }
  debug(`[${tag}] Synced ${files.size} ${noun}`)
}

function hasContent(path: string, content: string): boolean {
  try {
    return readFileSync(path, 'utf8') === content
  } catch {
    return false
  }
}
