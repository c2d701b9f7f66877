import { cutText } from '@lumet/core/cut-text'
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, renameSync } from 'node:fs'
import { dirname } from 'node:path'

// A name of the user's becomes part of a path or of an identifier: what the place doesn't allow gives way, and a short
// hash of the whole name keeps two names apart that would look alike.

export interface NamePlace {
  /** Runs of characters that the place doesn't allow, with the flag "g". */
  forbidden: RegExp
  joint: '-' | '_'
  maxLength: number
}

/** The name itself, wherever the place allows it. */
export function makeSafeName(name: string, { forbidden, joint, maxLength }: NamePlace): string {
  const readable = name
    .normalize('NFC')
    .replace(forbidden, joint)
    .replace(/^[-_]+/, '')
  if (readable === name && name.length <= maxLength) return name
  const hash = joint + shortHash(name)
  return cutText(readable, maxLength - hash.length) + hash
}

/** Letters and digits of any script stay; 60 of them fit into every file system. */
export function toFolderName(name: string): string {
  return makeSafeName(name, { forbidden: /[^\p{L}\p{M}\p{N}_]+/gu, joint: '-', maxLength: 60 })
}

export function shortHash(text: string): string {
  return createHash('sha256').update(text.normalize('NFC')).digest('hex').slice(0, 8)
}

/** What was stored under a former name belongs to the first that asks for it under the new one. */
export function takeOverOnce(formerPath: string, path: string): void {
  if (formerPath === path || existsSync(path) || !existsSync(formerPath)) return
  mkdirSync(dirname(path), { recursive: true })
  renameSync(formerPath, path)
}
