import type { Session } from '@lumet/shared/sessions/session-projection'
import { atom, useAtomValue } from 'jotai'
import { useMemo } from 'react'
import { sessionAtomFamily, sessionMetaMapAtom } from '@/atoms/sessions'

/** What `read` makes of a session's record, or of none. The caller is redrawn when that changes; `read` must stay the same. */
export function useSessionValue<Value>(sessionId: string, read: (session: Session | null) => Value): Value {
  return useAtomValue(
    useMemo(() => atom((get) => read(get(sessionAtomFamily(sessionId)))), [sessionId, read]),
  )
}

const isHeld = (session: Session | null) => session !== null

/** Whether the session's whole record is here. */
export const useHasSession = (sessionId: string) => useSessionValue(sessionId, isHeld)

/**
 * One field of a session; until its whole record is here, as far as the list knows it. What else changes in the session
 * redraws nobody.
 */
export function useSessionField<Field extends keyof Session>(
  sessionId: string,
  field: Field,
): Session[Field] | undefined {
  return useAtomValue(
    useMemo(
      () =>
        atom((get) => {
          const session: Partial<Session> | null | undefined =
            get(sessionAtomFamily(sessionId)) ?? get(sessionMetaMapAtom).get(sessionId)
          return session?.[field]
        }),
      [sessionId, field],
    ),
  )
}
