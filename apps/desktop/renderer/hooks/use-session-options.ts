import type { PermissionMode } from '@lumet/shared/dadud/permission-mode'
import { useAtomValue } from 'jotai'
import { useCallback, useMemo } from 'react'
import { NEW_SESSION_DRAFT_ID, newSessionDraftAtom } from '@/atoms/page-cells'
import { readSessionOptions, type SessionOptions, type SessionOptionUpdates } from '@/atoms/session-options'
import { globalPermissionModeAtom, sessionOptionsAtom } from '@/atoms/window-state'
import { useAppShellContext } from '@/contexts/app-shell-context'

export interface UseSessionOptionsResult {
  options: SessionOptions
  setOption: <Field extends keyof SessionOptions>(field: Field, value: SessionOptions[Field]) => void
  setOptions: (updates: SessionOptionUpdates) => void
  setPermissionMode: (mode: PermissionMode) => void
  isSafeModeActive: () => boolean
}

export function useSessionOptionsFor(sessionId: string): UseSessionOptionsResult {
  const { onSessionOptionsChange, onChatSettingsChange } = useAppShellContext()
  const stored = useAtomValue(sessionOptionsAtom).get(sessionId)
  const globalPermissionMode = useAtomValue(globalPermissionModeAtom)
  const { createOptions } = useAtomValue(newSessionDraftAtom)
  // A link may have opened the unsent chat in a mode of its own.
  const draftMode = sessionId === NEW_SESSION_DRAFT_ID ? createOptions.permissionMode : undefined
  const options = useMemo(() => {
    const options = readSessionOptions(stored, globalPermissionMode)
    return draftMode ? { ...options, permissionMode: draftMode } : options
  }, [stored, globalPermissionMode, draftMode])
  const setOptions = useCallback(
    (updates: SessionOptionUpdates) => onSessionOptionsChange(sessionId, updates),
    [sessionId, onSessionOptionsChange],
  )
  const setOption = useCallback<UseSessionOptionsResult['setOption']>(
    (field, value) => setOptions({ [field]: value }),
    [setOptions],
  )
  const setPermissionMode = useCallback(
    (permissionMode: PermissionMode) => onChatSettingsChange(sessionId, { permissionMode }),
    [sessionId, onChatSettingsChange],
  )
  const { permissionMode } = options
  const isSafeModeActive = useCallback(() => permissionMode === 'safe', [permissionMode])
  return { options, setOption, setOptions, setPermissionMode, isSafeModeActive }
}
