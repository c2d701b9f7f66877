import type { PromptAttachment } from '@lumet/shared/dadud/core/agent-types'
import type { StoredAttachment } from '@lumet/shared/sessions/message-types'
import { detectImageMime } from '@lumet/shared/utils/image-mime'
import { readFileAttachment } from '@lumet/shared/utils/read-file-attachment'
import { existsSync } from 'node:fs'
import { basename } from 'node:path'

/** The attachments of a message that is sent again, read from the session's own copies. A copy that is gone is left out. */
export function rehydrateStoredAttachments(
  attachments: readonly StoredAttachment[] = [],
): PromptAttachment[] | undefined {
  const read = attachments.flatMap((stored): PromptAttachment[] => {
    const { type, mimeType, size, storedPath, ownPath, markdownPath, pageCount, resizedBase64 } = stored
    const name = stored.name || basename(storedPath)
    const path = ownPath ?? storedPath
    const named = { type, path, name, mimeType, size, storedPath, markdownPath, pageCount }
    // Of all but images the model is told only where they lie, however large they are.
    if (!mimeType.startsWith('image/')) return existsSync(storedPath) ? [named] : []
    const file = readFileAttachment(storedPath)
    if (!file) return []
    const attachment = { ...file, ...named }
    if (!resizedBase64) return [attachment]
    // It may be of another format than its original, and models refuse an image of a wrong type.
    return [{ ...attachment, base64: resizedBase64, mimeType: detectImageMime(resizedBase64) ?? mimeType }]
  })
  return read.length > 0 ? read : undefined
}
