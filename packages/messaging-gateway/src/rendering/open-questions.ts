import type { MessagingPlatform } from '@lumet/shared/protocol/messaging-types'
import type { SessionEvent } from '@lumet/shared/protocol/session-events'
import { OpenMessages } from '@lumet/shared/utils/open-messages'
import { join } from 'node:path'
import type { StoredBinding } from '../bindings/binding-store'
import { idStartOf } from '../messaging-adapter'
import { INTERRUPTED_LABEL } from './open-bubbles'
import { appendFinal, extractErrorMessage } from './texts'
import { isFresh } from './unsent-answers'

const WAITS_FOR_USER = '⏸ The agent waits for you. Go on in the desktop app, or come back with /bind.'

interface Question {
  /** That of the session which was asked. */
  binding: StoredBinding
  timestamp: number
  answer: string
  /** The session is about it now, and not about what others have asked there. */
  isCurrent: boolean
  /** Of an earlier run of the app. It counts again only when the session goes on with it. */
  isOld?: boolean
}

interface Notice {
  binding: StoredBinding
  text: string
}

/**
 * What chats have asked, until it is answered: a chat may have moved to another session by then. The disk keeps it too,
 * since the app may end meanwhile.
 */
export class OpenQuestions {
  private readonly stored: OpenMessages<Question>
  private questions: Question[]

  constructor(folder: string) {
    this.stored = new OpenMessages(join(folder, 'open-questions.json'))
    this.questions = this.stored.takeOld()
    this.keep(isFresh)
    for (const question of this.questions) Object.assign(question, { answer: '', isOld: true })
  }

  /** One for a chat and a session, though the chat may have left and come back since. */
  add(binding: StoredBinding): void {
    if (this.find(binding)) return
    this.keep((question) => !isOfSame(question, binding))
    const question = { binding, timestamp: Date.now(), answer: '', isCurrent: false }
    this.questions.push(question)
    this.stored.add(question)
  }

  /** What the session has answered so far. */
  getAnswer(binding: StoredBinding): string {
    return this.find(binding)?.answer ?? ''
  }

  private find(binding: StoredBinding): Question | undefined {
    return this.questions.find((question) => isOfSame(question, binding) && !question.isOld)
  }

  /** The sessions that the chat waits for, and whose agents it may answer. */
  findSessions(platform: MessagingPlatform, channelId: string): string[] {
    return this.questions
      .filter(({ isOld }) => !isOld)
      .map(({ binding }) => binding)
      .filter((binding) => binding.platform === platform && binding.channelId === channelId)
      .filter(({ config }) => config.approvalChannel === 'chat')
      .map(({ sessionId }) => sessionId)
  }

  /** Forgets those of chats that were disconnected. */
  keepOnly(bindings: StoredBinding[]): void {
    this.keep(({ binding: { platform, channelId } }) =>
      bindings.some((other) => other.platform === platform && other.channelId === channelId),
    )
  }

  /** For the end of the app. Gives what each chat hears that has its answer by then, or has it cut short. */
  interrupt(): Notice[] {
    return this.questions
      .filter(({ isCurrent, answer, isOld }) => (isCurrent || answer) && !isOld)
      .map((question) => this.tellOfEnd(question))
  }

  /** Gives what the session now has to say to each chat that waits for it. */
  follow(event: SessionEvent): Notice[] {
    if (event.type === 'session_id_changed') this.renameSession(event.previousId, event.sessionId)
    const asked = this.questions.filter(({ binding }) => binding.sessionId === event.sessionId)
    const current = asked.filter(({ isCurrent, isOld }) => isCurrent && !isOld)
    switch (event.type) {
      case 'user_message':
        if (event.status === 'queued') return []
        for (const each of asked) {
          if (event.message.id.startsWith(idStartOf(each.binding)))
            this.change(each, { isCurrent: true, isOld: false })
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
      case 'interrupted':
        // What others have asked since may go on at once.
        if (event.message)
          for (const each of current)
            Object.assign(each, { answer: appendFinal(each.answer, INTERRUPTED_LABEL), isCurrent: false })
        return []
      case 'permission_request':
        return current.map(({ binding }) => ({ binding, text: WAITS_FOR_USER }))
      case 'complete':
      case 'session_deleted': {
        // That of an earlier run. What waited behind it gets its turn now.
        if (event.type === 'complete' && event.wasKilled)
          return asked
            .filter(({ isCurrent, isOld }) => isCurrent && isOld)
            .map((question) => this.tellOfEnd(question))
        const over = asked.filter(({ isOld }) => !isOld)
        this.keep((question) => !over.includes(question))
        const wasCutShort = event.type !== 'complete' || event.wasCutShort
        return over.flatMap(({ binding, answer, isCurrent }) => {
          const isCut = wasCutShort && (isCurrent || !answer)
          // A turn without an answer has brought a plan, or asks for a sign-in.
          const silence = isCurrent ? WAITS_FOR_USER : ''
          const text = isCut ? appendFinal(answer, INTERRUPTED_LABEL) : answer.trim() || silence
          return text ? { binding, text } : []
        })
      }
      default:
        return []
    }
  }

  private renameSession(oldId: string, sessionId: string): void {
    for (const question of this.questions)
      if (question.binding.sessionId === oldId)
        this.change(question, { binding: { ...question.binding, sessionId } })
  }

  private tellOfEnd(question: Question): Notice {
    const { binding, answer, isCurrent } = question
    const text = isCurrent ? appendFinal(answer, INTERRUPTED_LABEL) : answer.trim()
    // What the session still says of it has been told with this.
    this.change(question, { answer: '', isCurrent: false, isOld: true })
    return { binding, text }
  }

  private change(question: Question, changes: Partial<Question>): void {
    this.stored.remove(question)
    this.stored.add(Object.assign(question, changes))
  }

  private keep(isKept: (question: Question) => boolean): void {
    for (const question of this.questions) if (!isKept(question)) this.stored.remove(question)
    this.questions = this.questions.filter(isKept)
  }
}

function isOfSame({ binding }: Question, { platform, channelId, sessionId }: StoredBinding): boolean {
  return binding.platform === platform && binding.channelId === channelId && binding.sessionId === sessionId
}
