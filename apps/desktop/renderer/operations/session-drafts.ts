import type { DraftAttachmentRef, SessionDraft } from '@lumet/shared/config/drafts/draft-types'
import type { FileAttachment } from '@lumet/shared/utils/file-attachments'
import { attachmentFromContentRef, toDraftRef } from '@/lib/drafts'
import type { DesktopApi } from '../../transport/desktop-api'

const DRAFT_SAVE_DEBOUNCE_MS = 500

/** What is typed and not sent, of all sessions. It lives outside the page's state: typing redraws nothing. */
export class SessionDrafts {
  private drafts = new Map<string, SessionDraft>()
  private readonly saveTimers = new Map<string, ReturnType<typeof setTimeout>>()
  private isPageLeaving = false

  constructor(private readonly api: Pick<DesktopApi, 'getAllDrafts' | 'readUserAttachment' | 'setDraft'>) {}

  getText = (sessionId: string): string => this.drafts.get(sessionId)?.text ?? ''

  getAttachmentRefs = (sessionId: string): DraftAttachmentRef[] =>
    this.drafts.get(sessionId)?.attachments ?? []

  setText = (sessionId: string, text: string): void => {
    this.change(sessionId, { ...this.drafts.get(sessionId), text })
  }

  setAttachments = (sessionId: string, attachments: FileAttachment[]): void => {
    const refs = attachments.flatMap((attachment) => {
      const ref = toDraftRef(attachment)
      if (ref) return ref
      const { name, size } = attachment
      console.warn('[drafts] attachment exceeds per-draft size cap, not persisted:', name, size)
      return []
    })
    this.change(sessionId, { text: this.getText(sessionId), ...(refs.length > 0 && { attachments: refs }) })
  }

  /** Reads the files again. One that is gone is left out. */
  hydrateAttachments = async (sessionId: string): Promise<FileAttachment[]> => {
    const attachments = await Promise.all(this.getAttachmentRefs(sessionId).map((ref) => this.hydrate(ref)))
    return attachments.flatMap((attachment) => attachment ?? [])
  }

  /** Takes over what the server keeps, but for what was typed since it was asked. */
  async load(): Promise<void> {
    const stored = await this.api.getAllDrafts()
    const unsaved = [...this.drafts].filter(([sessionId]) => this.saveTimers.has(sessionId))
    this.drafts = new Map([...Object.entries(stored), ...unsaved])
  }

  /** A session that got another id keeps its draft, unless there is one under the new id. */
  move(previousId: string, id: string): void {
    const draft = this.drafts.get(previousId)
    if (!draft) return
    if (!this.drafts.has(id)) this.change(id, draft)
    this.change(previousId, { text: '' })
  }

  /** The page is soon gone: from now on everything is saved at once, also what a composer has yet to report. */
  leavePage = (): void => {
    this.isPageLeaving = true
    void this.flush()
  }

  /** Saves at once what waits to be saved: the server of a workspace that is left is soon gone. */
  async flush(): Promise<void> {
    await Promise.allSettled([...this.saveTimers.keys()].map((sessionId) => this.save(sessionId)))
  }

  /** For a window that moved to another workspace, whose server may be another one too. */
  async replace(): Promise<void> {
    this.drafts.clear()
    await this.load()
  }

  private change(sessionId: string, draft: SessionDraft): void {
    if (draft.text || draft.attachments?.length) this.drafts.set(sessionId, draft)
    else this.drafts.delete(sessionId)
    clearTimeout(this.saveTimers.get(sessionId))
    const save = () => void this.save(sessionId).catch(() => {})
    if (this.isPageLeaving) save()
    else this.saveTimers.set(sessionId, setTimeout(save, DRAFT_SAVE_DEBOUNCE_MS))
  }

  private async save(sessionId: string): Promise<void> {
    clearTimeout(this.saveTimers.get(sessionId))
    this.saveTimers.delete(sessionId)
    await this.api.setDraft(sessionId, this.drafts.get(sessionId) ?? { text: '' })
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
