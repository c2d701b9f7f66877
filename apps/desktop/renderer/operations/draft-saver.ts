import type { DraftAttachmentRef, SessionDraft } from '@lumet/shared/config/drafts/draft-types'
import { isUnsentChat } from '@/atoms/page-cells'
import type { WindowDraft, WindowDrafts } from '@/lib/storage/window-drafts'
import type { DesktopApi } from '../../transport/desktop-api'
import { joinDrafts } from './draft-contents'

/** A message on its way to the server. */
export interface LeavingDraft extends SessionDraft {
  id: string
}

/** What was written in a chat and must outlive the page. */
export interface Written {
  draft?: SessionDraft
  leaving?: LeavingDraft[]
}

const DRAFT_SAVE_DEBOUNCE_MS = 500

/** Gives what is written to the window at once, which keeps it until the server has it. */
export class DraftSaver {
  /** What the server doesn't have yet, or could not be told. */
  private readonly unsaved = new Set<string>()
  private readonly timers = new Map<string, ReturnType<typeof setTimeout>>()
  private readonly saving = new Map<string, Promise<unknown>>()
  /** Where the server keeps what was pasted: it travels there once, however many drafts name it. */
  private places = new WeakMap<DraftAttachmentRef, DraftAttachmentRef>()
  private isPageLeaving = false
  /** Its key. Where a home was copied, two servers have chats of the same id. */
  server = ''
  /** The window is on its way to another server: what is typed until then belongs to the one that it leaves. */
  private isMoving = false

  constructor(
    private readonly api: Pick<DesktopApi, 'setDraft'>,
    private readonly ofWindow: WindowDrafts | undefined,
    private readonly find: (sessionId: string) => Written,
  ) {}

  isSaved = (sessionId: string): boolean => !this.unsaved.has(sessionId)

  listUnsaved = (): Set<string> => new Set(this.unsaved)

  schedulePersistDraft(sessionId: string): void {
    this.unsaved.add(sessionId)
    clearTimeout(this.timers.get(sessionId))
    const save = () => void this.save(sessionId).catch(() => {})
    if (this.isPageLeaving) save()
    else this.timers.set(sessionId, setTimeout(save, DRAFT_SAVE_DEBOUNCE_MS))
  }

  async save(sessionId: string): Promise<void> {
    clearTimeout(this.timers.get(sessionId))
    this.timers.delete(sessionId)
    const { draft, leaving } = this.find(sessionId)
    const whole = joinDrafts([...(leaving ?? []), ...(draft ? [draft] : [])])
    const stored = whole.attachments
      ? { ...whole, attachments: whole.attachments.map((ref) => this.places.get(ref) ?? ref) }
      : whole
    const notes = leaving?.map(({ id, text, attachments = [] }) => ({
      id,
      text,
      fileCount: attachments.length,
    }))
    // The line may be cut, or busy with large files, when the page goes.
    this.saveInWindow(
      sessionId,
      draft || leaving ? { ...stored, ...(notes && { leaving: notes }) } : undefined,
    )
    if (isUnsentChat(sessionId) || this.isMoving) return
    const earlier = this.saving.get(sessionId)
    if (earlier && !this.isPageLeaving) {
      // On a slow line, a file would set out again with each word that is typed meanwhile.
      await earlier.catch(() => {})
      return this.isSaved(sessionId) ? undefined : this.save(sessionId)
    }
    const { places, server } = this
    const sent = this.api
      .setDraft(sessionId, stored)
      .then((attachments) => {
        const isAllThere = attachments?.length === whole.attachments?.length
        if (isAllThere) attachments?.forEach((place, i) => places.set(whole.attachments![i]!, place))
      })
      .finally(() => this.saving.delete(sessionId))
    this.saving.set(sessionId, sent)
    await sent
    // The answer took so long that the window has gone to another one.
    if (this.server !== server) return
    const present = this.find(sessionId)
    if (leaving || present.leaving) return
    if (!this.isMoving) this.saveInWindow(sessionId, undefined)
    if (present.draft === draft) this.unsaved.delete(sessionId)
  }

  /** Saves at once what waits to be saved: the server of a workspace that is left is soon gone. */
  async flush(): Promise<void> {
    await Promise.allSettled([...this.unsaved].map((sessionId) => this.save(sessionId)))
  }

  /** The page is soon gone: from now on everything is saved at once. */
  leavePage(): void {
    this.isPageLeaving = true
    void this.flush()
  }

  /** From now on the window keeps what is typed, until it is there or has come back. */
  leaveServer(): void {
    this.isMoving = true
  }

  /** The window is at a server again. */
  arrive(): void {
    this.isMoving = false
  }

  /** Another server has none of the files that the one before has. */
  forgetPlaces(): void {
    this.places = new WeakMap()
  }

  /** It is there again when the window is back at this chat's server. */
  leaveBehind(sessionId: string): void {
    if (this.timers.has(sessionId)) void this.save(sessionId)
    this.stopSaving(sessionId)
  }

  /** For a session that is deleted: the server has dropped its draft, and must not get it again. */
  forget(sessionId: string): void {
    this.stopSaving(sessionId)
    this.saveInWindow(sessionId, undefined)
    // A large one may still be on its way, and a new session may take the id.
    this.saving
      .get(sessionId)
      ?.then(() => this.save(sessionId))
      .catch(() => {})
  }

  private stopSaving(sessionId: string): void {
    clearTimeout(this.timers.get(sessionId))
    this.timers.delete(sessionId)
    this.unsaved.delete(sessionId)
  }

  saveInWindow(sessionId: string, draft: WindowDraft | undefined): void {
    try {
      if (isUnsentChat(sessionId)) return this.ofWindow?.save(sessionId, draft)
      this.ofWindow?.save(`${sessionId} ${this.server}`, draft)
      // Earlier versions kept it by the chat alone.
      this.ofWindow?.save(sessionId, undefined)
    } catch (error) {
      console.warn('[drafts] The window could not keep the draft of', sessionId, error)
    }
  }
}
