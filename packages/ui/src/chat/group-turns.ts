import { isInterruptionNote } from '@lumet/shared/sessions/interruption-note'
import type { Message } from '@lumet/shared/sessions/message-types'
import { buildAssistantTurn, toActivity, toResponse } from './build-assistant-turn'
import type { AssistantTurn, MessageTurn, Turn } from './turn-types'

interface OpenTurn {
  messages: Message[]
  askedAt: number
  /** The user has written again since. */
  isPast: boolean
  /** The user has stopped it. */
  isCut?: boolean
}

/** A message that didn't change gives the very turn it gave before, so that nothing else is drawn again. */
const messageTurns = new WeakMap<Message, MessageTurn>()
const assistantTurns = new WeakMap<Message, OpenTurn & { turn: AssistantTurn }>()

/** What a chat shows, in order: the agent's messages of one turn become one card. */
export function groupMessagesByTurn(messages: readonly Message[]): Turn[] {
  const groups: (MessageTurn | OpenTurn)[] = []
  // Turn ids start anew when the agent does, so they only hold until the user's next message.
  let openTurns = new Map<string, OpenTurn>()
  // A sub-agent may work on in the background long after that.
  const turnOfTask = new Map<string, OpenTurn>()
  let askedAt: number | undefined

  for (const message of messages) {
    // It waits, and has its place only when the agent takes it.
    if (message.isQueued) continue
    const type = typeOfMessageTurn(message)
    const lastTurn = [...openTurns.values()].at(-1)
    // What the agent does after a failure, once it is tried again, stands below it: read from the files, it has no turn id.
    if (type === 'user' || message.role === 'error') {
      for (const turn of openTurns.values()) turn.isPast = true
      openTurns = new Map()
    }
    if (type === 'user') askedAt = message.timestamp
    if (type) {
      if (type === 'system' && lastTurn && isInterruptionNote(message)) lastTurn.isCut = true
      if (!message.isHidden) groups.push(asMessageTurn(type, message))
      continue
    }
    let turn =
      turnOfTask.get(message.parentToolUseId ?? '') ??
      (message.turnId === undefined ? lastTurn : openTurns.get(message.turnId))
    if (!turn) {
      turn = { messages: [], askedAt: askedAt ?? message.timestamp, isPast: false }
      openTurns.set(message.turnId ?? message.id, turn)
      groups.push(turn)
    }
    turn.messages.push(message)
    if (message.toolUseId !== undefined) turnOfTask.set(message.toolUseId, turn)
  }
  return groups.map((group) => ('type' in group ? group : asAssistantTurn(group)))
}

function typeOfMessageTurn({ role }: Message): MessageTurn['type'] | undefined {
  if (role === 'user' || role === 'auth-request') return role
  return role === 'assistant' || role === 'tool' || role === 'plan' ? undefined : 'system'
}

function asMessageTurn(type: MessageTurn['type'], message: Message): MessageTurn {
  const known = messageTurns.get(message)
  if (known) return known
  const turn: MessageTurn = { type, message }
  messageTurns.set(message, turn)
  return turn
}

function asAssistantTurn(group: OpenTurn): AssistantTurn {
  const first = group.messages[0]!
  const known = assistantTurns.get(first)
  const isSame =
    known?.isPast === group.isPast &&
    known.isCut === group.isCut &&
    known.askedAt === group.askedAt &&
    known.messages.length === group.messages.length &&
    known.messages.every((message, i) => message === group.messages[i])
  if (isSame) return known.turn
  const turn = buildAssistantTurn(group.messages, group.askedAt, group.isPast, group.isCut)
  assistantTurns.set(first, { ...group, turn })
  return turn
}

/** The turns after one more piece of a text; nothing when more than that has changed. */
export function updateGroupedTurnsForStreamingMessage(
  previousMessages: readonly Message[],
  messages: readonly Message[],
  previousTurns: readonly Turn[],
): Turn[] | undefined {
  if (messages.length !== previousMessages.length) return undefined
  const changed = messages.filter((message, i) => message !== previousMessages[i])
  const [message] = changed
  const before = message && previousMessages[messages.indexOf(message)]
  const isMorePieces =
    changed.length === 1 &&
    message?.role === 'assistant' &&
    message.isStreaming &&
    before?.isStreaming &&
    message.id === before.id &&
    message.turnId === before.turnId &&
    message.isIntermediate === before.isIntermediate
  if (!isMorePieces) return undefined

  const index = previousTurns.findLastIndex(
    (turn) => turn.type === 'assistant' && holdsMessage(turn, message.id),
  )
  const turn = previousTurns[index]
  if (turn?.type !== 'assistant') return undefined
  const isResponse = turn.response?.messageId === message.id
  const changedTurn = isResponse
    ? { ...turn, response: toResponse(message) }
    : {
        ...turn,
        activities: turn.activities.map((activity) =>
          activity.id === message.id ? { ...toActivity(message), depth: activity.depth } : activity,
        ),
      }
  return previousTurns.with(index, changedTurn)
}

export function holdsMessage(turn: AssistantTurn, id: string): boolean {
  return turn.response?.messageId === id || turn.activities.some((activity) => activity.id === id)
}

/** Names a turn's card wherever it is drawn again, also after a restart. */
export function getAssistantTurnUiKey({ turnId, timestamp }: AssistantTurn): string {
  return `${turnId}-${timestamp}`
}
