import { basename } from 'node:path'
import type { StoredAttachment } from '@lumet/shared/sessions/message-types'
import type { PromptAttachment } from '@lumet/shared/dadud/core/agent-types'
import { readFileAttachment } from '@lumet/shared/utils/read-file-attachment'

/** The attachments of a message that is sent again, read from the session's own copies. A copy that is gone is left out. */
export function rehydrateStoredAttachments(
  attachments: readonly StoredAttachment[] = [],
): PromptAttachment[] | undefined {
  const read = attachments.flatMap((stored): PromptAttachment[] => {
    const { type, mimeType, size, storedPath, markdownPath, resizedBase64 } = stored
    const file = readFileAttachment(storedPath)
    if (!file) return []
    const base64 = resizedBase64 && mimeType.startsWith('image/') ? resizedBase64 : file.base64
    const name = stored.name || basename(storedPath)
    return [{ ...file, type, name, mimeType, size, storedPath, markdownPath, base64 }]
  })
  return read.length > 0 ? read : undefined
}
