import { waitAtMost } from '@lumet/core/time-limit'
import type { DraftAttachmentRef, SessionDraft } from '@lumet/shared/config/drafts/draft-types'
import { i18n } from '@lumet/shared/i18n/setup'
import type { FileAttachment } from '@lumet/shared/utils/file-attachments'
import { toast } from 'sonner'
import { attachmentFromContentRef, toDraftRef } from '@/lib/storage/drafts'
import type { DesktopApi } from '../../transport/desktop-api'

/** A drive may hang, and the file as it was chosen is here. */
const PATIENCE_MS = 5000

/** The same file always has the same reference: by that it is known which ones the server has. */
const refs = new WeakMap<FileAttachment, DraftAttachmentRef>()

export function toDraft(text: string, files: FileAttachment[]): SessionDraft {
  const attachments = files.flatMap((file) => {
    const ref = refs.get(file) ?? toDraftRef(file)
    if (ref) refs.set(file, ref)
    else console.warn('[drafts] attachment exceeds per-draft size cap, not persisted:', file.name)
    return ref ?? []
  })
  return { text, ...(attachments.length > 0 && { attachments }) }
}

/** Or the message would go without them, unnoticed. */
export function sayWhatIsGone(refs: DraftAttachmentRef[]): void {
  if (refs.length === 0) return
  toast.error(i18n.t('toast.failedToOpenFile'), { description: refs.map(({ name }) => name).join(', ') })
}

/** Nothing for a file that is gone. */
export async function readDraftFile(
  api: Pick<DesktopApi, 'readUserAttachment'>,
  ref: DraftAttachmentRef,
): Promise<FileAttachment | null> {
  if (ref.content) return attachmentFromContentRef(ref) ?? null
  try {
    const attachment = await api.readUserAttachment(ref.path)
    if (!attachment) console.warn('[drafts] Attachment missing on restore, dropping:', ref.path)
    // The copy of a file that was sent already has its id before its name.
    return attachment && { ...attachment, name: ref.name }
  } catch (error) {
    console.warn('[drafts] Failed to restore attachment, dropping:', ref.path, error)
    return null
  }
}

/**
 * Who corrects a file while they write about it means what they saved last. One that is gone stays as it was chosen, and so
 * does one that was chosen before another of the same place, as when each month is exported to the same file.
 */
export async function readLatest(
  api: Pick<DesktopApi, 'readUserAttachment'>,
  files: readonly FileAttachment[],
  index: number,
): Promise<FileAttachment> {
  const file = files[index]!
  const ref = toDraftRef(file)
  if (!ref || ref.content || files.some(({ path }, i) => i > index && path === file.path)) return file
  const latest = await waitAtMost(readDraftFile(api, ref), PATIENCE_MS)
  if (!latest || latest.size === 0) return file
  const { size, base64, text } = latest
  return { ...file, size, base64, text }
}
