import type { DadudEvent, EventOf } from '@lumet/shared/protocol/session-events'
import { changeMessages } from '@lumet/shared/sessions/change-messages'
import { buildNote, isLastingNote } from '@lumet/shared/sessions/fold-event'
import { generateMessageId } from '@lumet/shared/sessions/message-ids'
import type { Message } from '@lumet/shared/sessions/message-types'
import { serverNow } from '@lumet/ui/lib/server-clock'

// What only a page has of a conversation: text that still streams in, a message just sent, and passing notes.

/** Before an event is folded in: the message that it is about may stand here already, under an id of the page's own. */
export function nameAsServer(messages: Message[], event: DadudEvent): Message[] {
  if (event.type !== 'text_complete' && event.type !== 'user_message') return messages
  const id = event.type === 'text_complete' ? event.messageId : event.message.id
  const held = event.type === 'text_complete' ? findText(messages, event) : findSentMessage(messages, event)
  if (!held) return messages
  const named = { ...held, id, isPending: false, ...(held.isStreaming && { isStreaming: false }) }
  if (held.role !== 'user' || !held.isPending) return messages.with(messages.indexOf(held), named)
  // On its way over a bad line: what the server noted before it came stands before it there, too.
  const others = messages.filter((message) => message !== held)
  return others.toSpliced(others.findLastIndex(({ isPending }) => !isPending) + 1, 0, named)
}

function findText(messages: Message[], { messageId, turnId }: EventOf<'text_complete'>): Message | undefined {
  const known = messages.findLast(({ id }) => id === messageId) ?? findStreamingText(messages, turnId)
  if (known || !turnId) return known
  // A stop ends the streaming before the text is complete. What was said on the way to the answer stays as it is.
  return messages.findLast(
    (message) => message.role === 'assistant' && message.turnId === turnId && !message.isIntermediate,
  )
}

function findStreamingText(messages: Message[], turnId?: string): Message | undefined {
  const isStreaming = (message: Message) => message.role === 'assistant' && message.isStreaming === true
  const inTurn = turnId && messages.findLast((each) => isStreaming(each) && each.turnId === turnId)
  return inTurn || messages.findLast(isStreaming)
}

function findSentMessage(
  messages: Message[],
  { message, optimisticMessageId }: EventOf<'user_message'>,
): Message | undefined {
  return messages.findLast(
    ({ id, role }) => role === 'user' && (id === message.id || id === optimisticMessageId),
  )
}

/** After an event was folded in. */
export function addPageMessages(messages: Message[], event: DadudEvent): Message[] {
  switch (event.type) {
    case 'text_delta':
      return addStreamedText(messages, event)
    case 'user_message':
      // Its turn begins, or begins anew after a killed server's.
      return event.status === 'processing' ? dropStreaming(messages) : messages
    case 'status': {
      const { message, statusType, timestamp = serverNow() } = event
      // The line below the conversation says it, as long as it lasts.
      if (statusType === 'waiting') return messages
      const id = generateMessageId()
      return [...messages, { id, role: 'status', content: message, timestamp, statusType }]
    }
    case 'info':
      if (event.statusType === 'compaction_complete') return dropStatus(messages, isCompacting)
      return isLastingNote(event) ? messages : [...messages, buildNote(event)]
    case 'interrupted':
      return endStreaming(dropStatus(messages))
    case 'complete':
      return endStreaming(dropStatus(event.wasKilled ? dropStreaming(messages) : messages, isCompacting))
    case 'error':
    case 'typed_error':
      return endStreaming(dropStatus(messages, isCompacting))
    default:
      return messages
  }
}

function addStreamedText(messages: Message[], event: EventOf<'text_delta'>): Message[] {
  const { delta, turnId, intermediateKind } = event
  const streaming = findStreamingText(messages, turnId)
  if (streaming) {
    return messages.with(messages.lastIndexOf(streaming), {
      ...streaming,
      content: streaming.content + delta,
    })
  }
  const message: Message = {
    id: generateMessageId(),
    role: 'assistant',
    content: delta,
    timestamp: serverNow(),
    isStreaming: true,
    isPending: true,
    ...(intermediateKind && { isIntermediate: true, intermediateKind }),
    turnId,
  }
  return [...messages, message]
}

const isCompacting = ({ statusType }: Message) => statusType === 'compacting'

function dropStatus(messages: Message[], test = (_message: Message) => true): Message[] {
  const isDropped = (message: Message) => message.role === 'status' && test(message)
  return messages.some(isDropped) ? messages.filter((message) => !isDropped(message)) : messages
}

/** Half a text that died with its server stands nowhere else, and the next one may say it again. */
function dropStreaming(messages: Message[]): Message[] {
  const isDead = ({ role, isStreaming }: Message) => role === 'assistant' && isStreaming === true
  return messages.some(isDead) ? messages.filter((message) => !isDead(message)) : messages
}

/** No more text comes: what has arrived stays. */
function endStreaming(messages: Message[]): Message[] {
  return changeMessages(
    messages,
    ({ role, isPending, isStreaming }) =>
      role === 'assistant' && (isPending === true || isStreaming === true),
    () => ({ isPending: false, isStreaming: false }),
  )
}
