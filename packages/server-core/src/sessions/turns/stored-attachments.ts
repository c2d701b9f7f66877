import type { PromptAttachment } from '@lumet/shared/dadud/core/agent-types'
import type { StoredAttachment } from '@lumet/shared/sessions/message-types'
import { detectImageMime } from '@lumet/shared/utils/image-mime'
import { readFileAttachment } from '@lumet/shared/utils/read-file-attachment'
import { basename } from 'node:path'

/** The attachments of a message that is sent again, read from the session's own copies. A copy that is gone is left out. */
export function rehydrateStoredAttachments(
  attachments: readonly StoredAttachment[] = [],
): PromptAttachment[] | undefined {
  const read = attachments.flatMap((stored): PromptAttachment[] => {
    const { type, mimeType, size, storedPath, markdownPath, resizedBase64 } = stored
    const file = readFileAttachment(storedPath)
    if (!file) return []
    const name = stored.name || basename(storedPath)
    const attachment = { ...file, type, name, mimeType, size, storedPath, markdownPath }
    if (!resizedBase64 || !mimeType.startsWith('image/')) return [attachment]
    // It may be of another format than its original, and models refuse an image of a wrong type.
    return [{ ...attachment, base64: resizedBase64, mimeType: detectImageMime(resizedBase64) ?? mimeType }]
  })
  return read.length > 0 ? read : undefined
}
