import type { DraftAttachmentRef, SessionDraft } from '@lumet/shared/config/drafts/draft-types'
import type { FileAttachment } from '@lumet/shared/utils/file-attachments'
import { isUnsentChat } from '@/atoms/page-cells'
import { attachmentFromContentRef, toDraftRef } from '@/lib/storage/drafts'
import { coerceInputText } from '@/lib/composer/input-text'
import { dispatchPageEvent } from '@/lib/page-events'
import type { WindowDraft, WindowDrafts } from '@/lib/storage/window-drafts'
import type { DesktopApi } from '../../transport/desktop-api'
import { goesOn, isEmpty, isSameDraft, joinDrafts } from './draft-contents'
import { findSent, wasSent, withoutSent } from './sent-drafts'

/** A message on its way to the server, which is in no composer any more and still must outlive the page. */
export interface KeptMessage {
  /** The server has it, or it stands in a composer again. */
  end: () => void
  /** It is the first one, and this session was made for it. A server that starts anew knows only that id. */
  noteSession: (sessionId: string) => void
}

const DRAFT_SAVE_DEBOUNCE_MS = 500
const NO_FILES: FileAttachment[] = []

/**
 * What is typed and attached and not sent, of all chats. It lives outside the page's state: typing redraws nothing but
 * the composers that hear `lumet:restore-input`.
 */
export class SessionDrafts {
  private drafts = new Map<string, SessionDraft>()
  /** The attachments themselves. The server keeps only what can be read again. */
  private readonly files = new Map<string, FileAttachment[]>()
  /** What the server doesn't have yet, or could not be told. */
  private readonly unsaved = new Set<string>()
  /** Chats whose composers show their attachments. */
  private readonly wanted = new Set<string>()
  private readonly leaving = new Map<string, (SessionDraft & { id: string })[]>()
  private readonly saveTimers = new Map<string, ReturnType<typeof setTimeout>>()
  private readonly saving = new Map<string, Promise<unknown>>()
  private readonly refs = new WeakMap<FileAttachment, DraftAttachmentRef>()
  /** Where the server keeps what was pasted: it travels there once, however many drafts name it. */
  private places = new WeakMap<DraftAttachmentRef, DraftAttachmentRef>()
  /** Of sessions that got another id: what was sent under the first may come back late. */
  private readonly newIds = new Map<string, string>()
  private isPageLeaving = false
  /** The window is on its way to another server: what is typed until then belongs to the one that it leaves. */
  private isMoving = false
  private isLoaded = false
  /** Raised by each load: what was asked before may be of another server. */
  private loads = 0

  constructor(
    private readonly api: Pick<
      DesktopApi,
      'deleteSession' | 'getAllDrafts' | 'getDraft' | 'getSessionMessages' | 'readUserAttachment' | 'setDraft'
    >,
    /** Those of the chats that have no session yet, which the server does not keep. */
    private readonly ofWindow?: WindowDrafts,
  ) {}

  getText = (id: string): string => coerceInputText(this.drafts.get(this.getCurrentId(id))?.text)

  /** Those that were read by now. */
  getAttachments = (id: string): FileAttachment[] => this.files.get(this.getCurrentId(id)) ?? NO_FILES

  setText = (id: string, text: string): void => {
    const sessionId = this.getCurrentId(id)
    this.change(sessionId, { ...this.drafts.get(sessionId), text })
  }

  setAttachments = (id: string, attachments: FileAttachment[]): void => {
    const sessionId = this.getCurrentId(id)
    this.files.set(sessionId, attachments)
    this.change(sessionId, this.toDraft(this.getText(sessionId), attachments))
  }

  /** What is noted under a former id belongs to the session as it is called now. */
  getCurrentId = (id: string): string => this.newIds.get(id) ?? id

  /** A new session may have a former id of another one. Until then, a composer may still write under that. */
  takeId = (id: string): void => void this.newIds.delete(id)

  /** Keeps a message with the draft until the server has it. */
  keepWhileLeaving = (
    id: string,
    messageId: string,
    text: string,
    attachments: FileAttachment[] = NO_FILES,
  ): KeptMessage => {
    const message = { id: messageId, ...this.toDraft(text, attachments) }
    this.setLeaving(id, [...(this.leaving.get(id) ?? []), message])
    return {
      end: () => {
        const sessionId = this.getCurrentId(id)
        const rest = this.leaving.get(sessionId)?.filter((each) => each !== message)
        if (rest) this.setLeaving(sessionId, rest)
      },
      noteSession: (sessionId) => {
        message.id = sessionId
        this.schedulePersistDraft(id)
      },
    }
  }

  private setLeaving(sessionId: string, messages: (SessionDraft & { id: string })[]): void {
    if (messages.length > 0) this.leaving.set(sessionId, messages)
    else this.leaving.delete(sessionId)
    this.schedulePersistDraft(sessionId)
  }

  /** Puts text and files behind what is there already. */
  add(id: string, text: string, attachments: FileAttachment[] = NO_FILES): void {
    const sessionId = this.getCurrentId(id)
    this.setText(sessionId, [this.getText(sessionId), text].filter(Boolean).join('\n\n'))
    if (attachments.length > 0) {
      this.setAttachments(sessionId, [...this.getAttachments(sessionId), ...attachments])
    }
  }

  /** Reads the files of a stored draft again. One that is gone is left out. */
  hydrateDraftAttachments = async (sessionId: string): Promise<void> => {
    this.wanted.add(sessionId)
    const refs = this.drafts.get(sessionId)?.attachments ?? []
    if (this.files.has(sessionId) || refs.length === 0) return
    let read: (FileAttachment | null)[]
    try {
      const whole = await this.readStoredRefs(sessionId, refs)
      read = await Promise.all(whole.map((ref) => this.hydrate(ref)))
    } catch (error) {
      // The draft keeps them, for when the chat is opened again.
      return console.warn('[drafts] Failed to read the attachments of', sessionId, error)
    }
    // Something else was attached meanwhile, or the message sent.
    if (this.files.has(sessionId)) return
    this.files.set(
      sessionId,
      read.flatMap((attachment) => attachment ?? []),
    )
    this.tell(sessionId)
  }

  /** Takes over what the server keeps, but for what it does not know yet. */
  async load(): Promise<void> {
    const take = await this.read()
    take()
  }

  private async read(): Promise<() => void> {
    this.loads++
    this.places = new WeakMap()
    const [ofServer, ofWindow] = await Promise.all([
      this.api.getAllDrafts({ withContents: false }),
      // Without the browser's storage, those of the server are still there.
      this.ofWindow?.load().then(
        (drafts) => this.dropSent(drafts),
        () => ({}),
      ),
    ])
    return () => this.take(ofServer, ofWindow)
  }

  private take(ofServer: Record<string, SessionDraft>, kept: Record<string, WindowDraft> = {}): void {
    // Sessions may have got another id while no page was there to hear of it.
    for (const id of Object.keys(kept)) if (this.newIds.has(id)) this.saveInWindow(id, undefined)
    const ofWindow = Object.fromEntries(
      Object.entries(kept).map(([id, draft]) => [this.getCurrentId(id), draft]),
    )
    const late = Object.keys(ofWindow).filter((id) => !isUnsentChat(id) && !this.unsaved.has(id))
    const stored = Object.entries({ ...ofServer, ...ofWindow })
    const own = new Map(
      [...this.drafts].filter(([sessionId]) => !this.isLoaded || this.unsaved.has(sessionId)),
    )
    this.drafts = new Map([...stored, ...own])
    for (const [sessionId, kept] of this.isLoaded ? [] : stored) {
      const typed = own.get(sessionId)
      // The server may have it already.
      if (!typed || (kept.text && coerceInputText(typed.text).startsWith(coerceInputText(kept.text))))
        continue
      // Typed while the page was still loading, behind what the user could not see yet.
      this.drafts.set(sessionId, joinDrafts([kept, typed]))
      this.schedulePersistDraft(sessionId)
    }
    this.isLoaded = true
    for (const sessionId of this.drafts.keys()) {
      this.tell(sessionId)
      if (this.wanted.has(sessionId)) void this.hydrateDraftAttachments(sessionId)
    }
    // The page before this one went before the server had them.
    for (const sessionId of late) this.schedulePersistDraft(sessionId)
  }

  /** Another window may have gone on with a draft, or sent it: here it would be sent once more. */
  async catchUp(): Promise<void> {
    const before = new Map(this.drafts)
    const { loads } = this
    const stored = await this.api.getAllDrafts({ withContents: false })
    for (const sessionId of new Set([...before.keys(), ...Object.keys(stored)])) {
      const [known, draft] = [before.get(sessionId), stored[sessionId]]
      if (isUnsentChat(sessionId) || isSameDraft(known, draft)) continue
      // What stands only here is not lost.
      if (!goesOn(known, draft) && !(await wasSent(this.api, sessionId, known))) continue
      const isOwn = this.unsaved.has(sessionId) || this.leaving.has(sessionId)
      if (isOwn || this.loads !== loads || this.drafts.get(sessionId) !== known) continue
      if (draft) this.drafts.set(sessionId, draft)
      else this.drafts.delete(sessionId)
      this.files.delete(sessionId)
      this.tell(sessionId)
      if (this.wanted.has(sessionId)) void this.hydrateDraftAttachments(sessionId)
    }
  }

  /** The page before this one may have gone before it heard that the server has a message. */
  private async dropSent(drafts: Record<string, WindowDraft>): Promise<Record<string, SessionDraft>> {
    // What this page itself is sending is on its way still.
    const left = Object.entries(drafts).filter(([sessionId]) => !this.leaving.has(sessionId))
    const read = left.map(async ([sessionId, { leaving = [], ...draft }]) => {
      const isSent = await findSent(this.api, sessionId, leaving)
      if (!isSent) return []
      const rest = withoutSent(draft, leaving, isSent)
      // The other chats are saved once the server has their drafts.
      if (leaving.length > 0 && isUnsentChat(sessionId))
        this.saveInWindow(sessionId, isEmpty(rest) ? undefined : rest)
      return [[sessionId, rest] as const]
    })
    return Object.fromEntries((await Promise.all(read)).flat())
  }

  /** A session that got another id keeps its draft, unless there is one under the new id. */
  move(previousId: string, id: string): void {
    const draft = this.drafts.get(previousId)
    if (draft) {
      if (!this.drafts.has(id)) {
        const files = this.files.get(previousId)
        if (files) this.files.set(id, files)
        this.change(id, draft)
      }
      this.files.delete(previousId)
      // The composer isn't told: it goes on under the new id as it stands.
      this.keep(previousId, { text: '' })
    }
    this.newIds.set(previousId, id)
    const leaving = this.leaving.get(previousId)
    if (!leaving) return
    this.leaving.delete(previousId)
    this.saveInWindow(previousId, undefined)
    this.setLeaving(id, [...(this.leaving.get(id) ?? []), ...leaving])
  }

  /** For a session that is deleted: the server has dropped its draft, and must not get it again. */
  forget(sessionId: string): void {
    clearTimeout(this.saveTimers.get(sessionId))
    const maps = [this.saveTimers, this.drafts, this.files, this.leaving, this.unsaved, this.wanted]
    for (const each of maps) each.delete(sessionId)
    this.saveInWindow(sessionId, undefined)
  }

  /** The page is soon gone: from now on everything is saved at once. */
  leavePage = (): void => {
    this.isPageLeaving = true
    void this.flush()
  }

  /** Saves at once what waits to be saved: the server of a workspace that is left is soon gone. */
  async flush(): Promise<void> {
    await Promise.allSettled([...this.unsaved].map((sessionId) => this.save(sessionId)))
  }

  /** From now on the window keeps what is typed, until it is there or has come back. */
  leaveServer(): void {
    this.isMoving = true
  }

  /** For a window that stays where it was. */
  async stay(): Promise<void> {
    this.isMoving = false
    await this.flush()
  }

  /** Reads what another server keeps. The answer puts it in place of the drafts of the one that was left. */
  async readNext(): Promise<() => void> {
    const take = await this.read().catch((error: unknown) => {
      console.warn('[drafts] Failed to load drafts:', error)
      return () => {}
    })
    return () => {
      this.dropLeft()
      this.isMoving = false
      take()
    }
  }

  private dropLeft(): void {
    for (const sessionId of [...this.drafts.keys(), ...this.files.keys()]) {
      // Beside a message on its way, the server's copy has that, too.
      if (isUnsentChat(sessionId) || this.leaving.has(sessionId)) continue
      // It is there again when the window is back at this chat's server.
      if (this.saveTimers.has(sessionId)) this.saveInWindow(sessionId, this.drafts.get(sessionId))
      clearTimeout(this.saveTimers.get(sessionId))
      for (const each of [this.saveTimers, this.drafts, this.files, this.unsaved]) each.delete(sessionId)
    }
  }

  /** For a window that shows another workspace: what has no session yet comes along. */
  takeAlong(): void {
    for (const sessionId of this.drafts.keys()) {
      if (isUnsentChat(sessionId)) this.schedulePersistDraft(sessionId)
    }
  }

  private change(sessionId: string, draft: SessionDraft): void {
    this.keep(sessionId, draft)
    this.tell(sessionId)
  }

  private keep(sessionId: string, draft: SessionDraft): void {
    if (isEmpty(draft)) this.drafts.delete(sessionId)
    else this.drafts.set(sessionId, draft)
    this.schedulePersistDraft(sessionId)
  }

  private schedulePersistDraft(sessionId: string): void {
    this.unsaved.add(sessionId)
    clearTimeout(this.saveTimers.get(sessionId))
    const save = () => void this.save(sessionId).catch(() => {})
    if (this.isPageLeaving) save()
    else this.saveTimers.set(sessionId, setTimeout(save, DRAFT_SAVE_DEBOUNCE_MS))
  }

  private tell(sessionId: string): void {
    const [text, attachments] = [this.getText(sessionId), this.getAttachments(sessionId)]
    // Its composer may still be drawn under a former id.
    const formerIds = [...this.newIds].filter(([, id]) => id === sessionId).map(([formerId]) => formerId)
    for (const id of [sessionId, ...formerIds]) {
      dispatchPageEvent('lumet:restore-input', { sessionId: id, text, attachments })
    }
  }

  private async save(sessionId: string): Promise<void> {
    clearTimeout(this.saveTimers.get(sessionId))
    this.saveTimers.delete(sessionId)
    const draft = this.drafts.get(sessionId)
    const leaving = this.leaving.get(sessionId)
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
      return this.unsaved.has(sessionId) ? this.save(sessionId) : undefined
    }
    const { places } = this
    const sent = this.api
      .setDraft(sessionId, stored)
      .then((attachments) => {
        const isAllThere = attachments?.length === whole.attachments?.length
        if (isAllThere) attachments?.forEach((place, i) => places.set(whole.attachments![i]!, place))
      })
      .finally(() => this.saving.delete(sessionId))
    this.saving.set(sessionId, sent)
    await sent
    if (leaving || this.leaving.has(sessionId)) return
    if (!this.isMoving) this.saveInWindow(sessionId, undefined)
    if (this.drafts.get(sessionId) === draft) this.unsaved.delete(sessionId)
  }

  private toDraft(text: string, attachments: FileAttachment[]): SessionDraft {
    const refs = attachments.flatMap((attachment) => {
      const ref = this.refs.get(attachment) ?? toDraftRef(attachment)
      if (ref) this.refs.set(attachment, ref)
      else console.warn('[drafts] attachment exceeds per-draft size cap, not persisted:', attachment.name)
      return ref ?? []
    })
    return { text, ...(refs.length > 0 && { attachments: refs }) }
  }

  private saveInWindow(sessionId: string, draft: SessionDraft | undefined): void {
    try {
      this.ofWindow?.save(sessionId, draft)
    } catch (error) {
      console.warn('[drafts] The window could not keep the draft of', sessionId, error)
    }
  }

  /** With what was pasted, which the list of all drafts lacks. */
  private async readStoredRefs(sessionId: string, refs: DraftAttachmentRef[]): Promise<DraftAttachmentRef[]> {
    if (isUnsentChat(sessionId) || refs.every(({ content }) => content)) return refs
    // The server may know the session by a former id still.
    if (this.unsaved.has(sessionId)) await this.save(sessionId)
    return (await this.api.getDraft(sessionId))?.attachments ?? []
  }

  private async hydrate(ref: DraftAttachmentRef): Promise<FileAttachment | null> {
    if (ref.content) return attachmentFromContentRef(ref) ?? null
    try {
      const attachment = await this.api.readUserAttachment(ref.path)
      if (!attachment) console.warn('[drafts] Attachment missing on restore, dropping:', ref.path)
      return attachment
    } catch (error) {
      console.warn('[drafts] Failed to restore attachment, dropping:', ref.path, error)
      return null
    }
  }
}
