import { atom } from 'jotai'
import { sessionMetaMapAtom } from '@/atoms/sessions'
import { focusedSessionIdAtom } from './panel-stack'

/** Where the shown session works. */
export const shownFolderAtom = atom((get) => {
  const sessionId = get(focusedSessionIdAtom)
  return sessionId ? get(sessionMetaMapAtom).get(sessionId)?.workingDirectory : undefined
})
