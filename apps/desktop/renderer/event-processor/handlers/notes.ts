/*
 * Turns status and info events into messages of the transcript and keeps the session's current
 * status in step with them. A compaction links the two handlers: its beginning is a status
 * message, which the info event about its end turns into a note.
 */
import { changeMessages } from '@lumet/shared/sessions/change-messages'
import { generateMessageId } from '@lumet/shared/sessions/message-ids'
import type { Message } from '@lumet/shared/sessions/message-types'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { appendMessage } from '../helpers'
import type { EventOf } from '../types'

export function handleStatus(session: Session, event: EventOf<'status'>): Session {
  const { message, statusType, timestamp = Date.now() } = event
  // The same text goes into the list, where it stays as a message, and into `currentStatus`, which
  // the next status replaces.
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
  // Has no id or time, so a message turned into this note keeps its own.
  const note = { role: 'info', content: message, statusType, infoLevel: level } as const
  const isCompacted = statusType === 'compaction_complete'
  const changed = isCompacted ? { ...session, currentStatus: undefined } : session
  const isCompacting = ({ role, statusType }: Message) => role === 'status' && statusType === 'compacting'
  if (isCompacted && session.messages.some(isCompacting)) {
    return { ...changed, messages: changeMessages(session.messages, isCompacting, () => note) }
  }
  // A reload shows the end of a compaction, too, whose begin nobody told of.
  return appendMessage(changed, { id: generateMessageId(), timestamp, ...note })
}
