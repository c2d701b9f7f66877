import { errorText } from '@lumet/core/error-text'
import { useAtomValue, useSetAtom } from 'jotai'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { dataSourceRefreshAtom, dataSourceSelectionAtom } from '@/atoms/data-sources'
import { requireSuccess } from '@/lib/require-success'

/**
 * The page works on the workspace's data source. One that is chosen beside it becomes that once the user confirms it:
 * new chats and automations then begin with it too.
 */
export function useChosenDataSource(workspaceId: string, boundId: string | undefined) {
  const selection = useAtomValue(dataSourceSelectionAtom)
  const refresh = useSetAtom(dataSourceRefreshAtom)
  const [error, setError] = useState<string>()
  const [askedFor, setAskedFor] = useState<string>()
  // An earlier choice is none for this page.
  const seen = useRef(selection)
  const isSwitching = useRef(false)

  const confirm = async (dataSourceId: string) => {
    setAskedFor(undefined)
    if (isSwitching.current) return
    isSwitching.current = true
    setError(undefined)
    try {
      await requireSuccess(window.desktopApi.bindTavrelDataSource(workspaceId, dataSourceId))
      refresh((count) => count + 1)
    } catch (failure) {
      setError(errorText(failure))
    } finally {
      isSwitching.current = false
    }
  }
  const ask = useEffectEvent((dataSourceId: string) => {
    if (workspaceId && dataSourceId !== boundId) setAskedFor(dataSourceId)
  })
  useEffect(() => {
    if (seen.current === selection) return
    seen.current = selection
    if (selection.mode === 'view' || selection.mode === 'edit') ask(selection.id)
  }, [selection])
  return {
    /** What went wrong. */
    error,
    askedFor,
    confirm: () => askedFor && void confirm(askedFor),
    cancel: () => setAskedFor(undefined),
  }
}
