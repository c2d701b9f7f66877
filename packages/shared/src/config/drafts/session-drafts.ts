import { existsSync } from 'node:fs'
import { join } from 'node:path'
import * as z from 'zod'
import { withFileLockSync } from '../../utils/file-lock'
import { readJsonFileSync } from '../../utils/json-files'
import { replaceJsonFileSync } from '../../utils/replaceable-json-file'
import { DraftAttachmentRefSchema, type SessionDraft } from './draft-types'
import { getConfigDir } from '../user-folder'

const DraftsFileSchema = z.object({ drafts: z.record(z.string(), z.unknown()).optional() })
const StoredDraftSchema = z.object({
  text: z.string(),
  attachments: z.array(z.unknown()).optional().catch([]),
})

/** What the user has typed into the composers of all sessions and not sent, by session id. */
export function getAllSessionDrafts(): Record<string, SessionDraft> {
  const path = getDraftsPath()
  if (!existsSync(path)) return {}
  let stored: unknown
  try {
    stored = readJsonFileSync(path)
  } catch {
    return {}
  }
  const drafts = DraftsFileSchema.safeParse(stored).data?.drafts ?? {}
  return Object.fromEntries(
    Object.entries(drafts).flatMap(([sessionId, value]) => {
      const draft = normalizeDraft(value)
      return draft ? [[sessionId, draft]] : []
    }),
  )
}

export function getSessionDraft(sessionId: string): SessionDraft | null {
  const drafts = getAllSessionDrafts()
  return (Object.hasOwn(drafts, sessionId) && drafts[sessionId]) || null
}

/** An empty draft removes the stored one. */
export function setSessionDraft(sessionId: string, draft: SessionDraft): void {
  const normalized = normalizeDraft(draft)
  if (!normalized) throw new Error('Invalid draft')
  changeDrafts((drafts) => {
    if (normalized.text || normalized.attachments) drafts.set(sessionId, normalized)
    else drafts.delete(sessionId)
  })
}

export function deleteSessionDraft(sessionId: string): void {
  changeDrafts((drafts) => drafts.delete(sessionId))
}

function getDraftsPath(): string {
  return join(getConfigDir(), 'drafts.json')
}

/** Leaves out an attachment that can't be used; the text is worth keeping without it. */
function normalizeDraft(value: unknown): SessionDraft | undefined {
  const draft = StoredDraftSchema.safeParse(value).data
  if (!draft) return undefined
  const attachments = (draft.attachments ?? []).flatMap(
    (attachment) => DraftAttachmentRefSchema.safeParse(attachment).data ?? [],
  )
  return { text: draft.text, ...(attachments.length > 0 && { attachments }) }
}

function changeDrafts(change: (drafts: Map<string, SessionDraft>) => void): void {
  const path = getDraftsPath()
  withFileLockSync(path, () => {
    const drafts = new Map(Object.entries(getAllSessionDrafts()))
    change(drafts)
    const file = { drafts: Object.fromEntries(drafts), updatedAt: Date.now() }
    replaceJsonFileSync(path, file, (old) => DraftsFileSchema.safeParse(old).success)
  })
}
