import type { Message } from '@lumet/shared/sessions/message-types'
import { groupMessagesByTurn, updateGroupedTurnsForStreamingMessage } from '@lumet/ui/chat/group-turns'
import type { Turn } from '@lumet/ui/chat/turn-types'
import { useMemo, useRef } from 'react'

/** A conversation's turns. One more piece of a streamed text changes only the turn that it belongs to. */
export function useGroupedTurns(messages: Message[]): Turn[] {
  const previous = useRef<{ messages: Message[]; turns: Turn[] }>(undefined)
  return useMemo(() => {
    const known = previous.current
    const turns =
      (known && updateGroupedTurnsForStreamingMessage(known.messages, messages, known.turns)) ??
      groupMessagesByTurn(messages)
    previous.current = { messages, turns }
    return turns
  }, [messages])
}
