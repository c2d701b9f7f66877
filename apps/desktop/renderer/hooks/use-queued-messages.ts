import type { Message } from '@lumet/shared/sessions/message-types'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { useAtomValue } from 'jotai'
import { selectAtom } from 'jotai/utils'
import { useMemo } from 'react'
import { sessionAtomFamily } from '@/atoms/sessions'

const getQueued = (session: Session | null): Message[] =>
  session?.messages.filter(({ isQueued }) => isQueued) ?? []

const areSame = (a: Message[], b: Message[]): boolean =>
  a.length === b.length && a.every((message, i) => message === b[i])

/** The user's messages that wait behind the running turn. The list stays the same while text streams. */
export function useQueuedMessages(sessionId: string): Message[] {
  return useAtomValue(
    useMemo(() => selectAtom(sessionAtomFamily(sessionId), getQueued, areSame), [sessionId]),
  )
}
