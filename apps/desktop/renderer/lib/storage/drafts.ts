import { isAbsoluteDraftPath } from '@lumet/shared/config/drafts/draft-paths'
import type { DraftAttachmentRef } from '@lumet/shared/config/drafts/draft-types'
import type { FileAttachment } from '@lumet/shared/utils/file-attachments'

/** As much of an attachment without a file of its own as a draft keeps. */
const CONTENT_PERSIST_CAP = 20 * 1024 * 1024

/** A text file's text says again what its bytes do, and would travel to the server too. */
export function withContentOnce({ text, ...file }: FileAttachment): FileAttachment {
  return file.base64 === undefined ? { ...file, text } : file
}

/** A file is read again when the draft is restored; what was pasted travels inside it, unless that is too much. */
export function toDraftRef(attachment: FileAttachment): DraftAttachmentRef | undefined {
  const { path, name, ...content } = withContentOnce(attachment)
  if (isAbsoluteDraftPath(path)) return { path, name }
  const size = Math.max(Math.floor(((content.base64?.length ?? 0) * 3) / 4), content.text?.length ?? 0)
  return size > CONTENT_PERSIST_CAP ? undefined : { path, name, content }
}

/** Nothing for a reference to a file, which has to be read. */
export function attachmentFromContentRef({
  path,
  name,
  content,
}: DraftAttachmentRef): FileAttachment | undefined {
  // A page gives such a file no whole path. Of whoever did, another file would be sent than the one that is shown.
  return content && { ...content, path: isAbsoluteDraftPath(path) ? name : path, name }
}
