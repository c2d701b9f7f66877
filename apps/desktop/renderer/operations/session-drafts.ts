import type { DraftAttachmentRef, SessionDraft } from '@lumet/shared/config/drafts/draft-types'
import type { FileAttachment } from '@lumet/shared/utils/file-attachments'
import { isUnsentChat } from '@/atoms/page-cells'
import { coerceInputText } from '@/lib/composer/input-text'
import { dispatchPageEvent } from '@/lib/page-events'
import type { WindowDraft, WindowDrafts } from '@/lib/storage/window-drafts'
import type { DesktopApi } from '../../transport/desktop-api'
import { goesOn, isEmpty, isSameDraft, joinDrafts } from './draft-contents'
import { readDraftFile, sayWhatIsGone, toDraft } from './draft-files'
import { DraftSaver, type LeavingDraft } from './draft-saver'
import { findSent, wasSent, withoutSent } from './sent-drafts'

/** A message on its way to the server, which is in no composer any more and still must outlive the page. */
export interface KeptMessage {
  /** The server has it, or it stands in a composer again. */
  end: () => void
  /** It is the first one, and this session was made for it. A server that starts anew knows only that id. */
  noteSession: (sessionId: string) => void
}

const NO_FILES: FileAttachment[] = []

/** Of what the window keeps: after a chat's id stands its server's key, unless an earlier version has kept it. */
function pickOfServer(drafts: Record<string, WindowDraft>, server: string): Record<string, WindowDraft> {
  const picked = Object.entries(drafts).flatMap(([key, draft]) => {
    const [id = '', itsServer = server] = key.split(' ')
    return isUnsentChat(id) || itsServer === server ? [[id, draft] as const] : []
  })
  return Object.fromEntries(picked)
}

/**
 * What is typed and attached and not sent, of all chats. It lives outside the page's state: typing redraws nothing but
 * the composers that hear `lumet:restore-input`.
 */
export class SessionDrafts {
  private drafts = new Map<string, SessionDraft>()
  /** The attachments themselves. The server keeps only what can be read again. */
  private readonly files = new Map<string, FileAttachment[]>()
  /** Chats whose composers show their attachments. */
  private readonly wanted = new Set<string>()
  private readonly leaving = new Map<string, LeavingDraft[]>()
  /** All messages that this page has sent or given back, or will: none of them is to be found as a draft once more. */
  private readonly ownMessages = new Set<string>()
  /** Of sessions that got another id: what was sent under the first may come back late. */
  private readonly newIds = new Map<string, string>()
  private isLoaded = false
  /** Raised by each load: what was asked before may be of another server. */
  private loads = 0
  private readonly saver: DraftSaver

  constructor(
    private readonly api: Pick<
      DesktopApi,
      'deleteSession' | 'getAllDrafts' | 'getDraft' | 'getSessionMessages' | 'readUserAttachment' | 'setDraft'
    >,
    private readonly ofWindow?: WindowDrafts,
  ) {
    this.saver = new DraftSaver(api, ofWindow, (sessionId) => ({
      draft: this.drafts.get(sessionId),
      leaving: this.leaving.get(sessionId),
    }))
  }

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
    this.change(sessionId, toDraft(this.getText(sessionId), attachments))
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
    const message = { id: messageId, ...toDraft(text, attachments) }
    this.ownMessages.add(messageId)
    this.setLeaving(id, [...(this.leaving.get(id) ?? []), message])
    return {
      end: () => {
        const sessionId = this.getCurrentId(id)
        const rest = this.leaving.get(sessionId)?.filter((each) => each !== message)
        if (rest) this.setLeaving(sessionId, rest)
      },
      noteSession: (sessionId) => {
        message.id = sessionId
        this.saver.schedulePersistDraft(id)
      },
    }
  }

  private setLeaving(sessionId: string, messages: LeavingDraft[]): void {
    if (messages.length > 0) this.leaving.set(sessionId, messages)
    else this.leaving.delete(sessionId)
    this.saver.schedulePersistDraft(sessionId)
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
    let whole: DraftAttachmentRef[]
    try {
      whole = await this.readStoredRefs(sessionId, refs)
      read = await Promise.all(whole.map((ref) => readDraftFile(this.api, ref)))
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
    sayWhatIsGone(whole.filter((_, i) => !read[i]))
    this.tell(sessionId)
  }

  /** Takes over what the server keeps, but for what it does not know yet. */
  async load(server = ''): Promise<void> {
    this.saver.server = server
    const take = await this.read(server, this.readStored())
    // The window may be at another server since.
    if (this.saver.server === server) take()
  }

  private readStored = () => this.api.getAllDrafts({ withContents: false })

  private async read(server: string, stored: Promise<Record<string, SessionDraft>>): Promise<() => void> {
    this.loads++
    this.saver.forgetPlaces()
    const [ofServer, ofWindow] = await Promise.all([
      stored,
      // Without the browser's storage, those of the server are still there.
      this.ofWindow
        ?.load()
        .then((drafts) => this.dropSent(pickOfServer(drafts, server)))
        .catch(() => ({})),
    ])
    return () => this.take(ofServer, ofWindow)
  }

  private take(ofServer: Record<string, SessionDraft>, kept: Record<string, WindowDraft> = {}): void {
    for (const id of Object.keys(kept)) if (this.newIds.has(id)) this.saver.saveInWindow(id, undefined)
    const ofWindow = this.underCurrentIds(kept)
    const late = Object.keys(ofWindow).filter((id) => !isUnsentChat(id) && this.saver.isSaved(id))
    const stored = { ...this.underCurrentIds(ofServer), ...ofWindow }
    const own = [...this.drafts].filter(([id]) => !this.isLoaded || !this.saver.isSaved(id))
    this.drafts = new Map([...Object.entries(stored), ...own])
    if (!this.isLoaded) this.putBehind(stored, own)
    this.isLoaded = true
    for (const sessionId of this.drafts.keys()) this.showStored(sessionId)
    // The page before this one went before the server had them.
    for (const sessionId of late) this.saver.schedulePersistDraft(sessionId)
  }

  /** Sessions may have got another id while no page was there to hear of it, or while the drafts were on their way. */
  private underCurrentIds(drafts: Record<string, SessionDraft>): Record<string, SessionDraft> {
    return Object.fromEntries(Object.entries(drafts).map(([id, draft]) => [this.getCurrentId(id), draft]))
  }

  /** What was typed while the page was still loading, behind what the user could not see yet. */
  private putBehind(stored: Record<string, SessionDraft>, typed: [string, SessionDraft][]): void {
    for (const [sessionId, draft] of typed) {
      const before = stored[sessionId]
      // The server may have it already.
      if (!before || (before.text && coerceInputText(draft.text).startsWith(coerceInputText(before.text))))
        continue
      this.drafts.set(sessionId, joinDrafts([before, draft]))
      this.saver.schedulePersistDraft(sessionId)
    }
  }

  private showStored(sessionId: string): void {
    this.tell(sessionId)
    if (this.wanted.has(sessionId)) void this.hydrateDraftAttachments(sessionId)
  }

  /** Another window may have gone on with a draft, or sent it: here it would be sent once more. */
  async catchUp(): Promise<void> {
    const before = new Map(this.drafts)
    const { loads } = this
    // What is read of them is old, though they may be saved before it is looked at.
    const unsaved = this.saver.listUnsaved()
    const stored = await this.readStored()
    for (const sessionId of new Set([...before.keys(), ...Object.keys(stored)])) {
      const [known, draft] = [before.get(sessionId), stored[sessionId]]
      if (isUnsentChat(sessionId) || unsaved.has(sessionId) || isSameDraft(known, draft)) continue
      // What stands only here is not lost.
      if (!goesOn(known, draft) && !(await wasSent(this.api, sessionId, known))) continue
      const isOwn = !this.saver.isSaved(sessionId) || this.leaving.has(sessionId)
      if (isOwn || this.loads !== loads || this.drafts.get(sessionId) !== known) continue
      if (draft) this.drafts.set(sessionId, draft)
      else this.drafts.delete(sessionId)
      this.files.delete(sessionId)
      this.showStored(sessionId)
    }
  }

  /** The page before this one may have gone before it heard that the server has a message. */
  private async dropSent(drafts: Record<string, WindowDraft>): Promise<Record<string, SessionDraft>> {
    // What this page itself is sending is on its way still.
    const left = Object.entries(drafts).filter(([sessionId]) => !this.leaving.has(sessionId))
    const read = left.map(async ([sessionId, { leaving = [], ...draft }]) => {
      const isSent = await findSent(this.api, sessionId, leaving)
      if (!isSent) return []
      const isDone = leaving.map(({ id }, index) => isSent[index]! || this.ownMessages.has(id))
      const rest = withoutSent(draft, leaving, isDone)
      // The other chats are saved once the server has their drafts.
      if (leaving.length > 0 && isUnsentChat(sessionId))
        this.saver.saveInWindow(sessionId, isEmpty(rest) ? undefined : rest)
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
    } else if (!this.saver.isSaved(previousId)) {
      // The server has moved a message that it has got by now, and would show it as a draft.
      this.saver.schedulePersistDraft(id)
    }
    this.newIds.set(previousId, id)
    const leaving = this.leaving.get(previousId)
    if (!leaving) return
    this.leaving.delete(previousId)
    this.saver.saveInWindow(previousId, undefined)
    this.setLeaving(id, [...(this.leaving.get(id) ?? []), ...leaving])
  }

  /** For a session that is deleted: the server has dropped its draft, and must not get it again. */
  forget(sessionId: string): void {
    for (const each of [this.drafts, this.files, this.leaving, this.wanted]) each.delete(sessionId)
    this.saver.forget(sessionId)
  }

  leavePage = (): void => this.saver.leavePage()

  flush = (): Promise<void> => this.saver.flush()

  /** From now on the window keeps what is typed, until it is there or has come back. */
  leaveServer(): void {
    this.saver.leaveServer()
  }

  /** For a window that stays where it was. */
  async stay(): Promise<void> {
    this.saver.arrive()
    await this.flush()
  }

  /** Reads what another server keeps. The answer puts it in place of the drafts of the one that was left. */
  async readNext(server = ''): Promise<() => void> {
    const stored = this.readStored().catch((error: unknown) => {
      console.warn('[drafts] Failed to load drafts:', error)
      return {}
    })
    // What the window keeps must show also while the server is out of reach: what is typed would take its place.
    const take = await this.read(server, stored)
    return () => {
      this.dropLeft(server !== this.saver.server)
      this.saver.server = server
      this.saver.arrive()
      take()
    }
  }

  private dropLeft(isElsewhere: boolean): void {
    for (const sessionId of new Set([...this.drafts.keys(), ...this.files.keys(), ...this.leaving.keys()])) {
      // Beside a message on its way, the server's copy has that, too.
      if (isUnsentChat(sessionId) || (!isElsewhere && this.leaving.has(sessionId))) continue
      this.saver.leaveBehind(sessionId)
      for (const each of [this.drafts, this.files, this.leaving]) each.delete(sessionId)
    }
  }

  /** For a window that shows another workspace: what has no session yet comes along. */
  takeAlong(): void {
    const unsent = [...this.drafts.keys()].filter(isUnsentChat)
    for (const sessionId of unsent) this.saver.schedulePersistDraft(sessionId)
    if (unsent.length > 0) return
    this.takeLeft().catch((error: unknown) => {
      console.warn('[drafts] Failed to look for what a closed window has left:', error)
    })
  }

  /** After a crash, the app may start in another workspace than the one where something was typed. */
  private async takeLeft(): Promise<void> {
    const left = pickOfServer((await this.ofWindow?.takeLeft()) ?? {}, this.saver.server)
    for (const [sessionId, draft] of Object.entries(this.underCurrentIds(await this.dropSent(left)))) {
      const typed = isUnsentChat(sessionId) && this.drafts.get(sessionId)
      if (!typed) this.files.delete(sessionId)
      this.drafts.set(sessionId, typed ? joinDrafts([draft, typed]) : draft)
      this.saver.schedulePersistDraft(sessionId)
      this.showStored(sessionId)
    }
  }

  private change(sessionId: string, draft: SessionDraft): void {
    this.keep(sessionId, draft)
    this.tell(sessionId)
  }

  private keep(sessionId: string, draft: SessionDraft): void {
    if (isEmpty(draft)) this.drafts.delete(sessionId)
    else this.drafts.set(sessionId, draft)
    this.saver.schedulePersistDraft(sessionId)
  }

  private tell(sessionId: string): void {
    const [text, attachments] = [this.getText(sessionId), this.getAttachments(sessionId)]
    // Its composer may still be drawn under a former id.
    const formerIds = [...this.newIds].filter(([, id]) => id === sessionId).map(([formerId]) => formerId)
    for (const id of [sessionId, ...formerIds]) {
      dispatchPageEvent('lumet:restore-input', { sessionId: id, text, attachments })
    }
  }

  /** With what was pasted, which the list of all drafts lacks. */
  private async readStoredRefs(sessionId: string, refs: DraftAttachmentRef[]): Promise<DraftAttachmentRef[]> {
    if (isUnsentChat(sessionId) || refs.every(({ content }) => content)) return refs
    // The server may know the session by a former id still.
    if (!this.saver.isSaved(sessionId)) await this.saver.save(sessionId)
    return (await this.api.getDraft(sessionId))?.attachments ?? []
  }
}
