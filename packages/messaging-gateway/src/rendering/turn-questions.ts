import { cutText } from '@lumet/core/cut-text'
import type { SessionEvent } from '@lumet/shared/protocol/session-events'
import type { Message } from '@lumet/shared/sessions/message-types'
import type { StoredBinding } from '../bindings/binding-store'
import { idStartOf } from '../messaging-adapter'

const MAX_SHOWN_QUESTION = 100

/**
 * What each session is about to answer. A chat sees nothing of what is asked in the app or in other chats, and would take
 * the answer to that for the one to its own question.
 */
export class TurnQuestions {
  private readonly open = new Map<string, Message[]>()

  follow(event: SessionEvent): void {
    const { sessionId } = event
    const questions = this.open.get(sessionId) ?? []
    switch (event.type) {
      case 'session_id_changed':
        this.open.set(sessionId, this.open.get(event.previousId) ?? [])
        this.open.delete(event.previousId)
        return
      case 'user_message': {
        const { message, status } = event
        if (status === 'queued' || message.isHidden) return
        // The same question is asked again once a tool was there that it needs.
        const isAgain = questions.some(({ content }) => content && message.content.startsWith(content))
        if (!isAgain) this.open.set(sessionId, [...questions, message])
        return
      }
      case 'message_content_updated':
        // Whoever wrote it first, these words are from the app.
        if (event.truncateAfterMessageId) this.open.set(sessionId, [{ ...event.message, id: '' }])
        return
      case 'text_complete':
        if (!event.isIntermediate && event.text.trim()) this.open.delete(sessionId)
        return
      case 'error':
      case 'typed_error':
      case 'interrupted':
      case 'plan_submitted':
      case 'complete':
      case 'session_deleted':
        this.open.delete(sessionId)
    }
  }

  /** Gives an answer or a request as the chat gets it: with the questions, if others have asked any of them. */
  name(event: SessionEvent, binding: StoredBinding): SessionEvent {
    const questions = this.open.get(event.sessionId) ?? []
    if (questions.every(({ id }) => id.startsWith(idStartOf(binding)))) return event
    const quoted = questions
      .map((question) => `"${cutText(describe(question), MAX_SHOWN_QUESTION)}"`)
      .join(' and ')
    if (event.type === 'permission_request') {
      const { command, description } = event.request
      const lines = [...(description === command ? [] : [description]), `For ${quoted}`]
      return { ...event, request: { ...event.request, description: lines.join('\n') } }
    }
    if (event.type !== 'text_complete' || event.isIntermediate || !event.text.trim()) return event
    return { ...event, text: `Answer to ${quoted}:\n\n${event.text}` }
  }
}

/** What the agent of another session writes begins so, and says less than that session's name. */
const FROM_AGENT = /^\[Message from session "[^"]*" \((.*)\)\]\n[^]*/

const describe = ({ content, attachments = [] }: Message): string =>
  content.replace(FROM_AGENT, '$1').trim().replace(/\s+/g, ' ') ||
  attachments.map(({ name }) => name).join(', ')
