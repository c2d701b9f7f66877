import { lazy, Suspense, useState } from 'react'
import { useAtomValue } from 'jotai'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import type { SqlEditorDialogProps } from '@/components/warehouse/SqlEditorDialog'
import { useSessionDataSource } from '@/components/warehouse/use-session-data-source'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { usePageEvent } from '@/hooks/use-page-event'
import { useSessionField } from '@/hooks/use-session-field'

const SqlEditorDialog = lazy(async () => ({
  default: (await import('@/components/warehouse/SqlEditorDialog')).SqlEditorDialog,
}))

interface SqlConsoleProps {
  /** Its chat's, or the draft's. */
  sessionId: string
  /** In place of the chat's own. */
  dataSourceId?: string
  database?: string
}

/** Opens when the composer asks for it: of several chats side by side, in the focused one. Asks what the chat asks. */
export function SqlConsole({ sessionId, dataSourceId, database }: SqlConsoleProps) {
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
  const dialog = { open: isOpen, onClose: () => setIsOpen(false), workspaceId: openFor }
  return (
    <Suspense>
      {dataSourceId ? (
        <SqlEditorDialog {...dialog} dataSourceId={dataSourceId} database={database} />
      ) : (
        <SessionSqlEditor {...dialog} sessionId={sessionId} />
      )}
    </Suspense>
  )
}

/** On the data source and database that the session's agent queries; without any, on the workspace's. */
function SessionSqlEditor({ sessionId, ...dialog }: SqlEditorDialogProps & { sessionId: string }) {
  const database = useSessionField(sessionId, 'database')
  const { effectiveId } = useSessionDataSource(dialog.workspaceId, sessionId)
  return <SqlEditorDialog {...dialog} dataSourceId={effectiveId} database={database} />
}
