import { dropOddParts } from './message-checks'
import type { Message, StoredMessage } from './message-types'

/** Older pages marked mentions with `badges`; files may still hold them. */
type Legacy = { badges?: unknown }

/** Any field that a message gains later reaches the disk without a change here. */
export function messageToStored(message: Message): StoredMessage {
  const {
    role,
    isStreaming: _streaming,
    isPending: _pending,
    badges: _badges,
    ...rest
  } = message as Message & Legacy
  return { ...rest, type: role }
}

export function storedToMessage(stored: StoredMessage): Message {
  const { type, badges: _badges, ...rest } = stored as StoredMessage & Legacy
  dropOddParts(rest)
  return { ...rest, role: type, timestamp: rest.timestamp ?? Date.now() }
}
