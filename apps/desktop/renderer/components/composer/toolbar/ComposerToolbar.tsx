import { IconButton } from '@lumet/ui/controls/IconButton'
import { cn } from '@lumet/ui/lib/cn'
import { SquareTerminal } from 'lucide-react'
import { memo } from 'react'
import { PermissionModeDropdown } from '@/components/permission-mode/PermissionModeDropdown'
import { dispatchPageEvent } from '@/lib/page-events'
import type { FreeFormInputProps } from '../composer-props'
import { AttachButton } from './AttachButton'
import { EscapeHint } from './EscapeHint'
import { ModelMenu } from './ModelMenu'
import { SendButton, StopButton } from './SendButton'

export interface ComposerToolbarProps extends Pick<
  FreeFormInputProps,
  | 'compactMode'
  | 'connectionUnavailable'
  | 'currentConnection'
  | 'currentModel'
  | 'dataSourceControl'
  | 'disabled'
  | 'isEmptySession'
  | 'isProcessing'
  | 'onModelChange'
  | 'onPermissionModeChange'
  | 'permissionMode'
  | 'sessionId'
  | 'workspaceId'
> {
  attachmentCount: number
  onFiles: (files: File[]) => void
  canSend: boolean
  onStop: () => void
}

/** Typing doesn't draw it again. */
export const ComposerToolbar = memo(function ComposerToolbar({
  compactMode,
  connectionUnavailable,
  currentConnection,
  currentModel,
  dataSourceControl,
  disabled,
  isEmptySession,
  isProcessing,
  onModelChange,
  onPermissionModeChange,
  permissionMode,
  sessionId,
  workspaceId,
  attachmentCount,
  onFiles,
  canSend,
  onStop,
}: ComposerToolbarProps) {
  return (
    <div
      className={cn(
        'relative flex items-center gap-1 px-2 py-1.5',
        !compactMode && 'border-t border-border/60',
      )}
    >
      <div className="flex min-w-0 items-center gap-0.5 overflow-hidden">
        {compactMode && permissionMode && onPermissionModeChange && (
          <PermissionModeDropdown
            permissionMode={permissionMode}
            onPermissionModeChange={onPermissionModeChange}
            sessionId={sessionId}
          />
        )}
        <AttachButton
          count={attachmentCount}
          onFiles={onFiles}
          disabled={disabled}
          compact={compactMode}
          isExpanded={isEmptySession && !compactMode}
        />
      </div>
      <div className="flex-1" />
      <div className="flex shrink-0 items-center gap-0.5">
        {!compactMode && workspaceId && (
          <>
            {dataSourceControl}
            <IconButton
              icon={SquareTerminal}
              label="SQL Editor"
              onClick={() => dispatchPageEvent('open-sql-editor', { workspaceId })}
            />
          </>
        )}
        {!compactMode && (
          <ModelMenu
            currentModel={currentModel}
            onModelChange={onModelChange}
            connectionSlug={currentConnection}
            connectionUnavailable={connectionUnavailable}
          />
        )}
        <div className="ml-1">
          {isProcessing ? <StopButton onStop={onStop} /> : <SendButton disabled={!canSend} />}
        </div>
      </div>
      {isProcessing && <EscapeHint />}
    </div>
  )
})
