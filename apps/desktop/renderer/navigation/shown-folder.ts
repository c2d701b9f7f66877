import { atom } from 'jotai'
import { sessionMetaMapAtom } from '@/atoms/sessions'
import { focusedSessionIdAtom } from './panel-stack'

/** Where the shown session works. */
export const activeSessionWorkingDirectoryAtom = atom((get) => {
  const sessionId = get(focusedSessionIdAtom)
  return sessionId ? get(sessionMetaMapAtom).get(sessionId)?.workingDirectory : undefined
})

/** What the server asks of the engine about skills, it asks for this folder and session. */
export const skillsPlaceAtom = atom(
  (get) => [get(activeSessionWorkingDirectoryAtom), get(focusedSessionIdAtom) ?? undefined] as const,
)
