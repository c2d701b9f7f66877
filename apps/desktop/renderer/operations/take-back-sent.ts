import type { FileAttachment } from '@lumet/shared/utils/file-attachments'
import { findSent } from './sent-drafts'
import type { Root } from './root'
import { waitUntilMoved } from './switch-workspace'

/**
 * For a message that stands in its composer again since the line was cut. Only the server's answer may have been lost:
 * once the line is back, what the server has is taken out, or the user would send it twice.
 */
export function takeBackSent(
  root: Root,
  sessionId: string,
  message: { id: string; text: string; files: FileAttachment[] },
  onSent: () => void,
): void {
  const { api, drafts } = root
  const { id, text, files } = message
  let isDone = false
  const takeBack = async () => {
    // Only then are the chat's drafts there.
    await waitUntilMoved(root)
    const isSent = await findSent(api, drafts.getCurrentId(sessionId), [
      { id, text, fileCount: files.length },
    ])
    // The window may have gone to another server, and will be back.
    if (!isSent || isDone) return
    isDone = true
    stop()
    if (!isSent[0]) return
    onSent()
    drafts.setText(sessionId, withoutParagraphs(drafts.getText(sessionId), text))
    if (files.length === 0) return
    const others = drafts.getAttachments(sessionId).filter((file) => !files.includes(file))
    drafts.setAttachments(sessionId, others)
  }
  const stop = api.onReconnected(() => void takeBack())
}

/** What the user has written before or behind it stays, and so does all of it once it was changed. */
function withoutParagraphs(whole: string, part: string): string {
  return `\n\n${whole}\n\n`.replace(`\n\n${part}\n\n`, '\n\n').replace(/^\n\n|\n\n$/g, '')
}
