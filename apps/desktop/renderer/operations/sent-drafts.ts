import type { LeavingMessage, SessionDraft } from '@lumet/shared/config/drafts/draft-types'
import { isUnsentChat } from '@/atoms/page-cells'
import { coerceInputText } from '@/lib/composer/input-text'
import type { DesktopApi } from '../../transport/desktop-api'
import { joinDrafts } from './draft-contents'
import { removeIfEmpty } from './unused-session'

// What stands in a stored draft although the server has it as a message already.

type MessageReader = Pick<DesktopApi, 'deleteSession' | 'getSessionMessages'>

/** Also with other words around it. */
export async function wasSent(
  api: MessageReader,
  sessionId: string,
  draft: SessionDraft | undefined,
): Promise<boolean> {
  const text = coerceInputText(draft?.text).trim()
  const session = text && (await api.getSessionMessages(sessionId))
  return !!session && session.messages.some(({ role, content }) => role === 'user' && content.includes(text))
}

/** Nothing for a chat that the server doesn't know: its draft waits until the window is back at the chat's own. */
export async function findSent(
  api: MessageReader,
  sessionId: string,
  messages: LeavingMessage[],
): Promise<boolean[] | undefined> {
  try {
    if (isUnsentChat(sessionId)) {
      return await Promise.all(messages.map(async ({ id }) => !(await removeIfEmpty(api, id))))
    }
    const session = await api.getSessionMessages(sessionId)
    return session ? messages.map(({ id }) => session.messages.some((each) => each.id === id)) : undefined
  } catch {
    // Better twice than not at all.
    return messages.map(() => false)
  }
}

/** Takes apart what `joinDrafts` has joined. */
export function withoutSent(draft: SessionDraft, leaving: LeavingMessage[], isSent: boolean[]): SessionDraft {
  let text = coerceInputText(draft.text)
  const files = [...(draft.attachments ?? [])]
  const kept = leaving.flatMap((message, index): SessionDraft[] => {
    if (message.text) text = text.slice(message.text.length).replace(/^\n\n/, '')
    const attachments = files.splice(0, message.fileCount)
    return isSent[index] ? [] : [{ text: message.text, attachments }]
  })
  return joinDrafts([...kept, { text, attachments: files }])
}
