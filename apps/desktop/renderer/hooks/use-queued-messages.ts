import type { Message } from '@lumet/shared/sessions/message-types'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { useAtomValue } from 'jotai'
import { selectAtom } from 'jotai/utils'
import { useMemo } from 'react'
import { sessionAtomFamily } from '@/atoms/sessions'

/** Called for every piece of a streamed text, so it looks no further back than to what the agent works on now. */
function getQueued(session: Session | null): Message[] {
  const messages = session?.messages ?? []
  const current = messages.findLastIndex(({ role, isQueued }) => role === 'user' && !isQueued)
  return messages.slice(current + 1).filter(({ isQueued }) => isQueued)
}

const areSame = (a: Message[], b: Message[]): boolean =>
  a.length === b.length && a.every((message, i) => message === b[i])

/** The user's messages that wait behind the running turn. The list stays the same while text streams. */
export function useQueuedMessages(sessionId: string): Message[] {
  return useAtomValue(
    useMemo(() => selectAtom(sessionAtomFamily(sessionId), getQueued, areSame), [sessionId]),
  )
}
