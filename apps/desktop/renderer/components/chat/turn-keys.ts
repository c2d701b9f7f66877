/*
 * Gives a turn a string key, such as auth-m1 for an auth-request turn whose message is m1, and
 * tells whether an assistant turn holds a given message.
 */
import { getAssistantTurnUiKey, holdsMessage } from '@lumet/ui/chat/group-turns'
import type { AssistantTurn, Turn } from '@lumet/ui/chat/turn-types'

const PREFIXES = { user: 'user', system: 'system', 'auth-request': 'auth' } as const

export function getTurnKey(turn: Turn): string {
  return turn.type === 'assistant'
    ? `turn-${getAssistantTurnUiKey(turn)}`
    : `${PREFIXES[turn.type]}-${turn.message.id}`
}

export function isAnswerWith(turn: Turn, messageId: string): turn is AssistantTurn {
  return turn.type === 'assistant' && holdsMessage(turn, messageId)
}
