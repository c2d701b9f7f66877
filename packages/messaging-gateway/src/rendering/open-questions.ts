import type { MessagingPlatform } from '@lumet/shared/protocol/messaging-types'
import type { SessionEvent } from '@lumet/shared/protocol/session-events'
import type { StoredBinding } from '../bindings/binding-store'
import { idStartOf } from '../messaging-adapter'
import { INTERRUPTED_LABEL } from './open-bubbles'
import { appendFinal, extractErrorMessage } from './texts'

const WAITS_FOR_USER = '⏸ The agent waits for you. Go on in the desktop app, or come back with /bind.'

interface Question {
  /** That of the session which was asked. */
  binding: StoredBinding
  answer: string
  /** The session is about it now, and not about what others have asked there. */
  isCurrent: boolean
}

/** What chats have asked, until it is answered: a chat may have moved to another session by then. */
export class OpenQuestions {
  private questions: Question[] = []

  /** One for a chat and a session, though the chat may have left and come back since. */
  add(binding: StoredBinding): void {
    const { platform, channelId, sessionId } = binding
    const isKnown = this.questions.some(
      ({ binding: other }) =>
        other.platform === platform && other.channelId === channelId && other.sessionId === sessionId,
    )
    if (!isKnown) this.questions.push({ binding, answer: '', isCurrent: false })
  }

  /** The sessions that the chat waits for, and whose agents it may answer. */
  findSessions(platform: MessagingPlatform, channelId: string): string[] {
    return this.questions
      .map(({ binding }) => binding)
      .filter((binding) => binding.platform === platform && binding.channelId === channelId)
      .filter(({ config }) => config.approvalChannel === 'chat')
      .map(({ sessionId }) => sessionId)
  }

  /** Forgets those of chats that were disconnected. */
  keepOnly(bindings: StoredBinding[]): void {
    this.questions = this.questions.filter(({ binding: { platform, channelId } }) =>
      bindings.some((other) => other.platform === platform && other.channelId === channelId),
    )
  }

  /** Gives what the session now has to say to each chat that waits for it. */
  follow(event: SessionEvent): { binding: StoredBinding; text: string }[] {
    if (event.type === 'session_id_changed') this.renameSession(event.previousId, event.sessionId)
    const asked = this.questions.filter(({ binding }) => binding.sessionId === event.sessionId)
    const current = asked.filter(({ isCurrent }) => isCurrent)
    switch (event.type) {
      case 'user_message':
        if (event.status === 'queued') return []
        for (const each of asked) {
          if (event.message.id.startsWith(idStartOf(each.binding))) each.isCurrent = true
          // The next turn. Until there is an answer, it may be the same question again, with a tool that was missing.
          else if (event.status === 'processing' && each.answer) each.isCurrent = false
        }
        return []
      case 'text_complete':
        if (!event.isIntermediate)
          for (const each of current) each.answer = appendFinal(each.answer, event.text)
        return []
      case 'error':
      case 'typed_error':
        for (const each of current)
          each.answer = appendFinal(each.answer, `❌ ${extractErrorMessage(event.error)}`)
        return []
      case 'permission_request':
        return current.map(({ binding }) => ({ binding, text: WAITS_FOR_USER }))
      case 'complete':
      case 'session_deleted': {
        this.questions = this.questions.filter((question) => !asked.includes(question))
        const wasCutShort = event.type !== 'complete' || event.wasCutShort
        return asked.flatMap(({ binding, answer, isCurrent }) => {
          // A turn without an answer has brought a plan, or asks for a sign-in.
          const silence = wasCutShort ? INTERRUPTED_LABEL : isCurrent ? WAITS_FOR_USER : ''
          const text = answer.trim() || silence
          return text ? { binding, text } : []
        })
      }
      default:
        return []
    }
  }

  private renameSession(oldId: string, sessionId: string): void {
    for (const question of this.questions)
      if (question.binding.sessionId === oldId) question.binding = { ...question.binding, sessionId }
  }
}
