import type { PermissionMode } from '@lumet/shared/dadud/permission-mode'
import { useCallback, useMemo } from 'react'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { readSessionOptions, type SessionOptions, type SessionOptionUpdates } from '@/atoms/session-options'

export interface UseSessionOptionsResult {
  options: SessionOptions
  setOption: <Field extends keyof SessionOptions>(field: Field, value: SessionOptions[Field]) => void
  setOptions: (updates: SessionOptionUpdates) => void
  setPermissionMode: (mode: PermissionMode) => void
  isSafeModeActive: () => boolean
}

export function useSessionOptionsFor(sessionId: string): UseSessionOptionsResult {
  const { sessionOptions, globalPermissionMode, onSessionOptionsChange } = useAppShellContext()
  const stored = sessionOptions.get(sessionId)
  const options = useMemo(
    () => readSessionOptions(stored, globalPermissionMode),
    [stored, globalPermissionMode],
  )
  const setOptions = useCallback(
    (updates: SessionOptionUpdates) => onSessionOptionsChange(sessionId, updates),
    [sessionId, onSessionOptionsChange],
  )
  const setOption = useCallback<UseSessionOptionsResult['setOption']>(
    (field, value) => setOptions({ [field]: value }),
    [setOptions],
  )
  const setPermissionMode = useCallback(
    (mode: PermissionMode) => setOption('permissionMode', mode),
    [setOption],
  )
  const { permissionMode } = options
  const isSafeModeActive = useCallback(() => permissionMode === 'safe', [permissionMode])
  return { options, setOption, setOptions, setPermissionMode, isSafeModeActive }
}
