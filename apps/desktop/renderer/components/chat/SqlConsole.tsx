import { lazy, Suspense, useState } from 'react'
import { useAtomValue } from 'jotai'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { usePageEvent } from '@/hooks/use-page-event'

const SqlEditorDialog = lazy(async () => ({
  default: (await import('@/components/warehouse/SqlEditorDialog')).SqlEditorDialog,
}))

/**
 * Opens when the composer asks for it: of several chats side by side, in the focused one. Reads the workspace's data
 * source where no other is given.
 */
export function SqlConsole({ dataSourceId }: { dataSourceId?: string }) {
  const { isFocusedPanel } = useAppShellContext()
  const activeWorkspaceId = useAtomValue(windowWorkspaceIdAtom)
  const [openFor, setOpenFor] = useState<string>()
  const [isOpen, setIsOpen] = useState(false)
  usePageEvent('open-sql-editor', ({ workspaceId }) => {
    if (workspaceId !== activeWorkspaceId || isFocusedPanel === false) return
    setOpenFor(workspaceId)
    setIsOpen(true)
  })
  if (!openFor) return null
  // It stays when it is closed: what was typed is there again the next time.
  return (
    <Suspense>
      <SqlEditorDialog
        open={isOpen}
        onClose={() => setIsOpen(false)}
        workspaceId={openFor}
        dataSourceId={dataSourceId}
      />
    </Suspense>
  )
}
