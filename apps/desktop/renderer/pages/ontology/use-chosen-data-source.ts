import { errorText } from '@lumet/core/error-text'
import { useAtomValue, useSetAtom } from 'jotai'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { dataSourceRefreshAtom, dataSourceSelectionAtom } from '@/atoms/data-sources'
import { requireSuccess } from '@/lib/require-success'

/** Binds the data source that is chosen while the page is shown. Gives what went wrong. */
export function useChosenDataSource(workspaceId: string, boundId: string | undefined): string | undefined {
  const selection = useAtomValue(dataSourceSelectionAtom)
  const refresh = useSetAtom(dataSourceRefreshAtom)
  const [error, setError] = useState<string>()
  // An earlier choice would switch all chats of the workspace as soon as the page opens.
  const seen = useRef(selection)
  const isSwitching = useRef(false)

  const bind = useEffectEvent(async (dataSourceId: string) => {
    if (!workspaceId || dataSourceId === boundId || isSwitching.current) return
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
  })
  useEffect(() => {
    if (seen.current === selection) return
    seen.current = selection
    if (selection.mode === 'view' || selection.mode === 'edit') void bind(selection.id)
  }, [selection])
  return error
}
