import type { ChannelEnvelope } from '../envelope'

/** Where a turn comes from, and who may stop it. */
export interface TurnOrigin {
  chatId: string
  threadId?: string
  isGroup?: boolean
  /** For a turn that nobody wrote: the id of the job behind it. */
  messageId?: string
  senderId: string
  senderName: string
}

/** What is known of the running turn of a session. */
export interface PromptState extends TurnOrigin {
  /** Nothing more of it reaches the chat. */
  cancelled: boolean
  /** What somebody wrote; nothing for a turn that runs by itself, with nobody present. */
  envelope?: ChannelEnvelope
  /** A scheduled prompt: no request of before, whose place the next message could take. */
  isLoop?: boolean
  /** The engine was asked to cancel it and has not answered: its text is held back meanwhile. */
  cancelPending: boolean
  /** True once the engine has accepted to cancel it. */
  cancelRequested?: Promise<boolean>
  /** It is too late to cancel it. */
  deliveryStarted: boolean
  cancellationEmitted: boolean
  /** Whoever cleared the session did not wait for its end. */
  clearEvicted: boolean
  stopStreaming?: () => void
  /** Completes when the turn has ended. */
  done: Promise<void>
  resolve: () => void
}

export function createPromptState(origin: TurnOrigin, envelope?: ChannelEnvelope): PromptState {
  let resolve = () => {}
  const done = new Promise<void>((end) => (resolve = end))
  const { chatId, threadId, isGroup, messageId, senderId, senderName } = origin
  return {
    chatId,
    threadId,
    isGroup,
    messageId,
    senderId,
    senderName,
    cancelled: false,
    envelope,
    cancelPending: false,
    deliveryStarted: false,
    cancellationEmitted: false,
    clearEvicted: false,
    done,
    resolve,
  }
}
