import { IconButton } from '@lumet/ui/controls/IconButton'
import { cn } from '@lumet/ui/lib/cn'
import { SquareTerminal } from 'lucide-react'
import { useAtomValue } from 'jotai'
import { memo } from 'react'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import { PermissionModeDropdown } from '@/components/permission-mode/PermissionModeDropdown'
import { DataSourceIndicator } from '@/components/warehouse/DataSourceIndicator'
import { useChat } from '@/contexts/chat-context'
import { useSessionField } from '@/hooks/use-session-field'
import { dispatchPageEvent } from '@/lib/page-events'
import { AttachButton } from './AttachButton'
import { EscapeHint } from './EscapeHint'
import { ModelMenu } from './ModelMenu'
import { SendButton, StopButton } from './SendButton'

export interface ComposerToolbarProps {
  attachmentCount: number
  onFiles: (files: File[]) => void
  canSend: boolean
}

/** Typing doesn't draw it again. */
export const ComposerToolbar = memo(function ComposerToolbar({
  attachmentCount,
  onFiles,
  canSend,
}: ComposerToolbarProps) {
  const { sessionId, isCompact } = useChat()
  const isProcessing = useSessionField(sessionId, 'isProcessing')
  return (
    <div
      className={cn(
        'relative flex items-center gap-1 px-2 py-1.5',
        !isCompact && 'border-t border-border/60',
      )}
    >
      <div className="flex min-w-0 items-center gap-0.5 overflow-hidden">
        {isCompact && <PermissionModeDropdown />}
        <AttachButton count={attachmentCount} onFiles={onFiles} />
      </div>
      <div className="flex-1" />
      <div className="flex shrink-0 items-center gap-0.5">
        {!isCompact && (
          <>
            <DataSourceIndicator />
            <SqlEditorButton />
            <ModelMenu />
          </>
        )}
        <div className="ml-1">{isProcessing ? <StopButton /> : <SendButton disabled={!canSend} />}</div>
      </div>
      {isProcessing && <EscapeHint />}
    </div>
  )
})

function SqlEditorButton() {
  const workspaceId = useAtomValue(windowWorkspaceIdAtom)
  if (!workspaceId) return null
  return (
    <IconButton
      icon={SquareTerminal}
      label="SQL Editor"
      onClick={() => dispatchPageEvent('open-sql-editor', { workspaceId })}
    />
  )
}
