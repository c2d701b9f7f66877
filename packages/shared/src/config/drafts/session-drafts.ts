import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import * as z from 'zod'
import { withFileLockSync } from '../../utils/file-lock'
import { atomicWriteFileSync, readJsonFileSync } from '../../utils/json-files'
import { loadStoredJson, readStoredJson, replaceStoredJson } from '../../utils/stored-json'
import { DraftAttachmentRefSchema, type DraftAttachmentRef, type SessionDraft } from './draft-types'
import { getConfigDir } from '../user-folder'

const DraftsFileSchema = z.object({ drafts: z.record(z.string(), z.unknown()).optional() })
const isDraftsFile = (value: unknown): value is z.infer<typeof DraftsFileSchema> =>
  DraftsFileSchema.safeParse(value).success
const StoredDraftSchema = z.object({
  text: z.string(),
  attachments: z.array(z.unknown()).optional().catch([]),
  writer: z.string().optional().catch(undefined),
})

/** What the user has typed into the composers of all sessions and not sent, by session id. Raises as any reading does. */
export function getAllSessionDrafts(): Record<string, SessionDraft> {
  return Object.fromEntries(
    Object.entries(loadDraftsData()).map(([sessionId, draft]) => [sessionId, makeWhole(draft)]),
  )
}

function makeWhole({ attachments, ...draft }: SessionDraft): SessionDraft {
  const whole = attachments?.flatMap(bringContentBack) ?? []
  return { ...draft, ...(whole.length > 0 && { attachments: whole }) }
}

/** As the file has them: without what was pasted, which takes seconds to read once it is much. */
export function loadDraftsData(): Record<string, SessionDraft> {
  const { drafts = {} } = loadStoredJson(getDraftsPath(), isDraftsFile) ?? {}
  return Object.fromEntries(
    Object.entries(drafts).flatMap(([sessionId, value]) => {
      const draft = normalizeDraft(value)
      return draft ? [[sessionId, draft]] : []
    }),
  )
}

export function getSessionDraft(sessionId: string): SessionDraft | null {
  const drafts = loadDraftsData()
  return Object.hasOwn(drafts, sessionId) ? makeWhole(drafts[sessionId]!) : null
}

/**
 * An empty draft removes the stored one. Gives the attachments as they are stored: with these, the next one needs no
 * contents.
 */
export function setSessionDraft(sessionId: string, draft: SessionDraft): DraftAttachmentRef[] | undefined {
  const normalized = normalizeDraft(draft)
  if (!normalized) throw new Error('Invalid draft')
  const { text, writer } = normalized
  const attachments = normalized.attachments?.map(putContentAside)
  changeDrafts((drafts) => {
    if (text || attachments)
      drafts.set(sessionId, { text, ...(attachments && { attachments }), ...(writer && { writer }) })
    else drafts.delete(sessionId)
  })
  return attachments
}

/** Sessions that got another id keep their drafts, unless there is one under the new id. */
export function moveSessionDrafts(ids: [formerId: string, id: string][]): void {
  const present = loadDraftsData()
  if (!ids.some(([formerId]) => Object.hasOwn(present, formerId))) return
  changeDrafts((drafts) => {
    for (const [formerId, id] of ids) {
      const draft = drafts.get(formerId)
      if (draft && !drafts.has(id)) drafts.set(id, draft)
      drafts.delete(formerId)
    }
  })
}

export function deleteSessionDraft(sessionId: string): void {
  if (!Object.hasOwn(loadDraftsData(), sessionId)) return
  changeDrafts((drafts) => drafts.delete(sessionId))
}

function getDraftsPath(): string {
  return join(getConfigDir(), 'drafts.json')
}

/** What was pasted stands in a file of its own: among the drafts it would be written again with each change of a text. */
function getContentsFolder(): string {
  return join(getConfigDir(), 'draft-files')
}

function putContentAside(attachment: DraftAttachmentRef): DraftAttachmentRef {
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

function bringContentBack(attachment: DraftAttachmentRef): DraftAttachmentRef[] {
  const name = CONTENT_PATH.exec(attachment.path)?.[1]
  if (attachment.content || !name) return [attachment]
  try {
    return [DraftAttachmentRefSchema.parse(readJsonFileSync(join(getContentsFolder(), name)))]
  } catch {
    return []
  }
}

/** For the start: later, a page may still name what no draft does. */
export function removeUnusedDraftFiles(): void {
  const folder = getContentsFolder()
  if (!existsSync(folder)) return
  // Of damaged drafts, somebody may still rescue something.
  const drafts = JSON.stringify(readStoredJson(getDraftsPath(), isDraftsFile) ?? {})
  for (const name of readdirSync(folder)) if (!drafts.includes(name)) rmSync(join(folder, name))
}

/** Leaves out an attachment that can't be used; the text is worth keeping without it. */
function normalizeDraft(value: unknown): SessionDraft | undefined {
  const draft = StoredDraftSchema.safeParse(value).data
  if (!draft) return undefined
  const attachments = (draft.attachments ?? []).flatMap(
    (attachment) => DraftAttachmentRefSchema.safeParse(attachment).data ?? [],
  )
  const { text, writer } = draft
  return { text, ...(attachments.length > 0 && { attachments }), ...(writer && { writer }) }
}

function changeDrafts(change: (drafts: Map<string, SessionDraft>) => void): void {
  const path = getDraftsPath()
  withFileLockSync(path, () => {
    const drafts = new Map(Object.entries(loadDraftsData()))
    change(drafts)
    const file = { drafts: Object.fromEntries(drafts), updatedAt: Date.now() }
    replaceStoredJson(path, file, isDraftsFile)
  })
}
