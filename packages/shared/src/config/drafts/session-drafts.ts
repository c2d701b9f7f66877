import { join } from 'node:path'
import * as z from 'zod'
import { withFileLockSync } from '../../utils/file-lock'
import { loadStoredJson, readStoredJson, replaceStoredJson } from '../../utils/stored-json'
import { getConfigDir } from '../user-folder'
import { DraftAttachmentRefSchema, type DraftAttachmentRef, type SessionDraft } from './draft-types'
import { bringContentBack, putContentAside, removeContentsBut } from './pasted-contents'

const DraftsFileSchema = z.object({ drafts: z.record(z.string(), z.unknown()).optional() })
const isDraftsFile = (value: unknown): value is z.infer<typeof DraftsFileSchema> =>
  DraftsFileSchema.safeParse(value).success
const StoredDraftSchema = z.object({
  text: z.string(),
  attachments: z.array(z.unknown()).optional().catch([]),
  writer: z.string().optional().catch(undefined),
  isReturned: z.literal(true).optional().catch(undefined),
})
/** Earlier versions kept one draft for each session, and read the first one still. */
const OthersSchema = z.object({ others: z.array(z.unknown()) })

/** As an earlier version signed what belongs to no one person. */
const FORMERLY_ANYBODY = 'anybody'

/** One without a writer belongs to whoever writes next in that chat. */
interface StoredDraft extends SessionDraft {
  writer?: string
  /** The server gave it back while its writer was away, whose page may first save what it knows. */
  isReturned?: true
}

/** What one person has typed into the composers of all sessions and not sent, by session id. Raises as any reading does. */
export function getAllSessionDrafts(writer?: string): Record<string, SessionDraft> {
  return Object.fromEntries(
    Object.entries(loadDraftsData(writer)).map(([sessionId, draft]) => [sessionId, makeWhole(draft)]),
  )
}

function makeWhole({ attachments, ...draft }: SessionDraft): SessionDraft {
  const whole = attachments?.flatMap(bringContentBack) ?? []
  return { ...draft, ...(whole.length > 0 && { attachments: whole }) }
}

/** As the file has them: without what was pasted, which takes seconds to read once it is much. */
export function loadDraftsData(writer?: string): Record<string, SessionDraft> {
  let drafts = loadDrafts()
  const isNew = (draft: StoredDraft): boolean =>
    draft.isReturned === true && [writer, undefined].includes(draft.writer)
  if ([...drafts.values()].flat().some(isNew)) {
    drafts = changeDrafts((all) => {
      for (const [sessionId, each] of all) all.set(sessionId, joinReturned(each, isNew))
    })
  }
  return Object.fromEntries(
    [...drafts].flatMap(([sessionId, each]) => {
      const draft = findDraft(each, writer)
      if (!draft) return []
      const { text, attachments } = draft
      return [[sessionId, { text, ...(attachments && { attachments }) }]]
    }),
  )
}

function findDraft(drafts: StoredDraft[], writer: string | undefined): StoredDraft | undefined {
  const typed = drafts.filter(({ isReturned }) => !isReturned)
  return typed.find((draft) => draft.writer === writer) ?? typed.find((draft) => !draft.writer)
}

/** Each behind what its writer has typed since. */
function joinReturned(drafts: StoredDraft[], isNew: (draft: StoredDraft) => boolean): StoredDraft[] {
  return drafts.filter(isNew).reduce(
    (joined, { isReturned: _isReturned, ...returned }) => {
      const typed = joined.find(({ writer, isReturned }) => writer === returned.writer && !isReturned)
      const attachments = [...(typed?.attachments ?? []), ...(returned.attachments ?? [])]
      const whole = {
        ...returned,
        text: [typed?.text, returned.text].filter(Boolean).join('\n\n'),
        ...(attachments.length > 0 && { attachments }),
      }
      return [whole, ...joined.filter((draft) => draft !== typed)]
    },
    drafts.filter((draft) => !isNew(draft)),
  )
}

/** For what a server gives back while its writer has no window open. Without a writer, the next one finds it. */
export function returnToDraft(sessionId: string, draft: SessionDraft, writer?: string): void {
  const returned = normalizeDraft({ ...draft, writer, isReturned: true })
  if (!returned) throw new Error('Invalid draft')
  changeDrafts((drafts) => drafts.set(sessionId, [...(drafts.get(sessionId) ?? []), returned]))
}

export function getSessionDraft(sessionId: string, writer?: string): SessionDraft | null {
  const drafts = loadDraftsData(writer)
  return Object.hasOwn(drafts, sessionId) ? makeWhole(drafts[sessionId]!) : null
}

/** What stands in the composers of a session, whoever typed it. */
export function getTypedTexts(sessionId: string): string[] {
  return (loadDrafts().get(sessionId) ?? []).map(({ text }) => text)
}

/**
 * An empty draft removes the stored one. Gives the attachments as they are stored: with these, the next one needs no
 * contents.
 */
export function setSessionDraft(
  sessionId: string,
  draft: SessionDraft,
  writer?: string,
): DraftAttachmentRef[] | undefined {
  // A page of an earlier version signs the draft itself.
  const normalized = normalizeDraft({ ...draft, ...(writer && { writer }), isReturned: undefined })
  if (!normalized) throw new Error('Invalid draft')
  const attachments = normalized.attachments?.map(putContentAside)
  changeDrafts((drafts) => {
    const stored = drafts.get(sessionId) ?? []
    const earlier = findDraft(stored, normalized.writer)
    const others = stored.filter((each) => each !== earlier)
    const isEmpty = !normalized.text && !attachments
    drafts.set(
      sessionId,
      isEmpty ? others : [{ ...normalized, ...(attachments && { attachments }) }, ...others],
    )
  })
  return attachments
}

/**
 * Sessions that got another id keep their drafts, but for those of people who have one under the new id. What was given
 * back to them stands nowhere else.
 */
export function moveSessionDrafts(ids: [formerId: string, id: string][]): void {
  const present = loadDrafts()
  if (!ids.some(([formerId]) => present.has(formerId))) return
  changeDrafts((drafts) => {
    for (const [formerId, id] of ids) {
      const there = drafts.get(id) ?? []
      const moved = (drafts.get(formerId) ?? []).filter(
        ({ writer, isReturned }) =>
          isReturned || !there.some((draft) => draft.writer === writer && !draft.isReturned),
      )
      drafts.set(id, [...there, ...moved])
      drafts.delete(formerId)
    }
  })
}

/** For a session that is gone. */
export function deleteSessionDrafts(sessionId: string): void {
  if (!loadDrafts().has(sessionId)) return
  changeDrafts((drafts) => drafts.delete(sessionId))
}

function getDraftsPath(): string {
  return join(getConfigDir(), 'drafts.json')
}

/** For the start: later, a page may still name what no draft does. */
export function removeUnusedDraftFiles(): void {
  // Of damaged drafts, somebody may still rescue something.
  removeContentsBut(() => JSON.stringify(readStoredJson(getDraftsPath(), isDraftsFile) ?? {}))
}

/** By session id, those of each person. */
function loadDrafts(): Map<string, StoredDraft[]> {
  const { drafts = {} } = loadStoredJson(getDraftsPath(), isDraftsFile) ?? {}
  return new Map(
    Object.entries(drafts).map(([sessionId, value]) => [
      sessionId,
      [value, ...(OthersSchema.safeParse(value).data?.others ?? [])].flatMap(
        (each) => normalizeDraft(each) ?? [],
      ),
    ]),
  )
}

/** Leaves out an attachment that can't be used; the text is worth keeping without it. */
function normalizeDraft(value: unknown): StoredDraft | undefined {
  const draft = StoredDraftSchema.safeParse(value).data
  if (!draft) return undefined
  const attachments = (draft.attachments ?? []).flatMap(
    (attachment) => DraftAttachmentRefSchema.safeParse(attachment).data ?? [],
  )
  const { text, writer, isReturned } = draft
  return {
    text,
    ...(attachments.length > 0 && { attachments }),
    ...(writer && writer !== FORMERLY_ANYBODY && { writer }),
    ...(isReturned && { isReturned }),
  }
}

function changeDrafts(change: (drafts: Map<string, StoredDraft[]>) => void): Map<string, StoredDraft[]> {
  const path = getDraftsPath()
  return withFileLockSync(path, () => {
    const drafts = loadDrafts()
    change(drafts)
    const written = [...drafts].flatMap(([sessionId, [first, ...others]]) =>
      first ? [[sessionId, { ...first, ...(others.length > 0 && { others }) }]] : [],
    )
    replaceStoredJson(path, { drafts: Object.fromEntries(written), updatedAt: Date.now() }, isDraftsFile)
    return drafts
  })
}
