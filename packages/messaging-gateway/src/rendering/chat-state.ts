import type { StoredBinding } from '../bindings/binding-store'
import type { MessagingAdapter } from '../messaging-adapter'
import type { OpenBubbles } from './open-bubbles'
import { Outbox } from './outbox'
import type { ForgetAnswer, UnsentAnswers } from './unsent-answers'

/** A message of the chat that is written while the answer comes. */
export interface LiveMessage {
  text: string
  isPosted?: boolean
  isFinished?: boolean
  messageId?: string
  /** What the chat shows of it. */
  shown?: string
  editTimer?: NodeJS.Timeout
}

/** The one message that says what the agent does, and becomes its answer. */
export interface Bubble {
  /** A status was asked for, though its message may still be on its way. */
  isWanted?: boolean
  messageId?: string
  shown?: string
}

export interface ChatState {
  channelId: string
  outbox: Outbox
  live: LiveMessage
  bubble: Bubble
  /** Somebody has said something, and nothing has answered yet. */
  isWaiting?: boolean
  /** The answer so far, where it is sent once it is whole. */
  answer: string
  /** The disk keeps each part of it until it is sent: the app may end while what waited behind it is answered. */
  forgetAnswer: ForgetAnswer[]
  /** The permission requests that the chat has heard of, or soon will. */
  asked: Set<string>
  /** The messages whose buttons answer a permission request, by request. */
  questions: Map<string, string>
  /** Set while the platform wants fewer edits. */
  slowedDown?: { at: number; intervalMs: number }
}

/** What rendering works on: one bound chat. */
export interface Chat {
  binding: StoredBinding
  adapter: MessagingAdapter
  state: ChatState
  openBubbles?: OpenBubbles
  unsentAnswers?: UnsentAnswers
}

export function createChatState({ channelId }: StoredBinding): ChatState {
  return {
    channelId,
    outbox: new Outbox(),
    live: { text: '' },
    bubble: {},
    answer: '',
    forgetAnswer: [],
    asked: new Set(),
    questions: new Map(),
  }
}
