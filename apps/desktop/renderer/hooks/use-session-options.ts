import { useAtomValue } from 'jotai'
import { useMemo } from 'react'
import { readSessionOptions, type SessionOptions } from '@/atoms/session-options'
import { globalPermissionModeAtom, sessionOptionsAtom } from '@/atoms/window-state'
import { isUnsentChat } from '@/atoms/page-cells'
import { useSessionField } from './use-session-field'

/** What holds for a chat. `useChat()` changes it. */
export function useSessionOptionsFor(sessionId: string): SessionOptions {
  const stored = useAtomValue(sessionOptionsAtom).get(sessionId)
  const globalPermissionMode = useAtomValue(globalPermissionModeAtom)
  const ownMode = useSessionField(sessionId, 'permissionMode')
  const ownLevel = useSessionField(sessionId, 'thinkingLevel')
  return useMemo(() => {
    const options = readSessionOptions(stored, globalPermissionMode)
    if (!isUnsentChat(sessionId)) return options
    // A link may have opened the unsent chat in a mode of its own.
    const { permissionMode, thinkingLevel } = options
    return { permissionMode: ownMode ?? permissionMode, thinkingLevel: ownLevel ?? thinkingLevel }
  }, [sessionId, stored, globalPermissionMode, ownMode, ownLevel])
}
