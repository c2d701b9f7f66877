import { changeMessages } from '@lumet/shared/sessions/change-messages'
import { generateMessageId } from '@lumet/shared/sessions/message-ids'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { appendMessage } from '../helpers'
import type { EventOf } from '../types'

export function handleStatus(session: Session, event: EventOf<'status'>): Session {
  const { message, statusType, timestamp = Date.now() } = event
  return {
    ...appendMessage(session, {
      id: generateMessageId(),
      role: 'status',
      content: message,
      timestamp,
      statusType,
    }),
    currentStatus: { message, statusType },
  }
}

export function handleInfo(session: Session, event: EventOf<'info'>): Session {
  const { message, statusType, level, timestamp = Date.now() } = event
  if (statusType !== 'compaction_complete') {
    return appendMessage(session, {
      id: generateMessageId(),
      role: 'info',
      content: message,
      timestamp,
      infoLevel: level,
    })
  }
  return {
    ...session,
    currentStatus: undefined,
    messages: changeMessages(
      session.messages,
      (each) => each.role === 'status' && each.statusType === 'compacting',
      () => ({ role: 'info', content: message, statusType, infoLevel: level }),
    ),
  }
}
