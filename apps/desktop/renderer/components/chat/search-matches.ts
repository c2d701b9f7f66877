import { readTextPattern } from '@lumet/core/read-text-pattern'
import { leaveOutDrawings } from '@lumet/ui/markdown/leave-out-drawings'
import type { Turn } from '@lumet/ui/chat/turn-types'
import { getTurnKey } from './turn-keys'

export interface SearchMatch {
  matchId: string
  /** The key of its turn. */
  turnId: string
  turnIndex: number
  matchIndexInTurn: number
}

/** Every place in a conversation where the searched text stands, shown or not. */
export function findSearchMatches(turns: readonly Turn[], query: string): SearchMatch[] {
  if (!query.trim()) return []
  const pattern = new RegExp(readTextPattern(query), 'giu')
  const countIn = (text: string) => text.match(pattern)?.length ?? 0
  return turns.flatMap((turn, turnIndex) => {
    const text = searchTextOf(turn)
    const written = turn.type === 'assistant' ? leaveOutDrawings(text) : text
    // What stands in its pictures or remarks alone leads to the answer as a whole.
    const count =
      countIn(written) || Math.min(countIn(text === written ? '' : text) + countIn(remarksOf(turn)), 1)
    if (count === 0) return []
    const turnId = getTurnKey(turn)
    return Array.from({ length: count }, (_, matchIndexInTurn) => ({
      matchId: `${turnId}-match-${matchIndexInTurn}`,
      turnId,
      turnIndex,
      matchIndexInTurn,
    }))
  })
}

/** What the agent said between its steps, which the search in all chats finds, too. */
function remarksOf(turn: Turn): string {
  if (turn.type !== 'assistant') return ''
  return turn.activities.map(({ type, content }) => (type === 'intermediate' ? content : '')).join('\n')
}

function searchTextOf(turn: Turn): string {
  if (turn.type === 'assistant') return turn.response?.text ?? ''
  if (turn.type === 'auth-request') return ''
  const { attachments = [], content } = turn.message
  return [...attachments.map(({ name }) => name), content].join('\n')
}
