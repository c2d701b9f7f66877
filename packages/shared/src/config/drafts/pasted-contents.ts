import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { atomicWriteFileSync, readJsonFileSync } from '../../utils/json-files'
import { getConfigDir } from '../user-folder'
import { DraftAttachmentRefSchema, type DraftAttachmentRef } from './draft-types'

/** What was pasted stands in a file of its own: among the drafts it would be written again with each change of a text. */
function getContentsFolder(): string {
  return join(getConfigDir(), 'draft-files')
}

export function putContentAside(attachment: DraftAttachmentRef): DraftAttachmentRef {
  if (!attachment.content) return attachment
  const whole = JSON.stringify(attachment)
  const path = join(getContentsFolder(), `${createHash('sha256').update(whole).digest('hex')}.json`)
  if (!existsSync(path)) {
    mkdirSync(getContentsFolder(), { recursive: true })
    atomicWriteFileSync(path, whole)
  }
  return { path, name: attachment.name }
}

/** Also of a home folder that lay elsewhere when it was put aside. */
const CONTENT_PATH = /[/\\]draft-files[/\\]([0-9a-f]{64}\.json)$/

export function bringContentBack(attachment: DraftAttachmentRef): DraftAttachmentRef[] {
  const name = CONTENT_PATH.exec(attachment.path)?.[1]
  if (attachment.content || !name) return [attachment]
  try {
    return [DraftAttachmentRefSchema.parse(readJsonFileSync(join(getContentsFolder(), name)))]
  } catch {
    return []
  }
}

/** Keeps those whose names stand in the text, which is asked for only where there are any. */
export function removeContentsBut(readNames: () => string): void {
  const folder = getContentsFolder()
  if (!existsSync(folder)) return
  const named = readNames()
  for (const name of readdirSync(folder)) if (!named.includes(name)) rmSync(join(folder, name))
}
