import { getAssistantTurnUiKey } from '@lumet/ui/chat/group-turns'
import type { AssistantTurn, Turn } from '@lumet/ui/chat/turn-types'

const PREFIXES = { user: 'user', system: 'system', 'auth-request': 'auth' } as const

export function getTurnKey(turn: Turn): string {
  return turn.type === 'assistant'
    ? `turn-${getAssistantTurnUiKey(turn)}`
    : `${PREFIXES[turn.type]}-${turn.message.id}`
}

export function holdsMessage(turn: Turn, messageId: string): turn is AssistantTurn {
  if (turn.type !== 'assistant') return false
  return (
    turn.response?.messageId === messageId || turn.activities.some((activity) => activity.id === messageId)
  )
}
