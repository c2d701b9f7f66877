import { IconButton } from '@lumet/ui/controls/IconButton'
import { cn } from '@lumet/ui/lib/cn'
import { SquareTerminal } from 'lucide-react'
import { useAtomValue } from 'jotai'
import { memo } from 'react'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import { CompactPermissionModeSelector } from '@/components/permission-mode/CompactPermissionModeSelector'
import { PermissionModeDropdown } from '@/components/permission-mode/PermissionModeDropdown'
import { DataSourceIndicator } from '@/components/warehouse/DataSourceIndicator'
import { useOptionalAppShellContext } from '@/contexts/app-shell-context'
import { useChat } from '@/contexts/chat-context'
import { useSessionField } from '@/hooks/use-session-field'
import { dispatchPageEvent } from '@/lib/page-events'
import { KbCitationButton } from '../citations/KbCitationButton'
import { ContextUsageIndicator } from '../context-usage/ContextUsageIndicator'
import { WorkingDirectoryBadge } from '../working-folder/WorkingDirectoryBadge'
import { AttachButton } from './AttachButton'
import { DictationButton } from './DictationButton'
import { ModelMenu } from './ModelMenu'
import { SendButton, StopButton } from './SendButton'
import { ToolbarStatusSlot } from './ToolbarStatusSlot'

export interface ComposerToolbarProps {
  attachmentCount: number
  onFiles: (files: File[]) => void
  canSend: boolean
  /** Hears whether something is said that is not in the field yet. */
  onDictating: (isDictating: boolean) => void
}

/**
 * The controls of a chat, each of which reads for itself what it shows. The names of things give way first, so that all
 * stay in reach in a narrow panel. Typing doesn't draw any of it again.
 */
export const ComposerToolbar = memo(function ComposerToolbar({
  attachmentCount,
  onFiles,
  canSend,
  onDictating,
}: ComposerToolbarProps) {
  const { sessionId, isCompact } = useChat()
  // A chat in a popover is compact, too, and its window may have room for a menu.
  const isNarrowWindow = useOptionalAppShellContext()?.isCompactMode
  const isProcessing = useSessionField(sessionId, 'isProcessing')
  return (
    <div
      className={cn(
        '@container relative flex items-center gap-0.5 rounded-b-[inherit] px-2 py-1.5',
        !isCompact && 'border-t border-border/60',
      )}
    >
      {isCompact && (isNarrowWindow ? <CompactPermissionModeSelector /> : <PermissionModeDropdown />)}
      <AttachButton count={attachmentCount} onFiles={onFiles} />
      <WorkingDirectoryBadge />
      <div className="flex-1" />
      {!isCompact && (
        <>
          <DataSourceIndicator />
          <SqlEditorButton />
          <KbCitationButton />
          <ContextUsageIndicator />
          <ModelMenu />
        </>
      )}
      <DictationButton onDictating={onDictating} />
      <div className="ml-1 shrink-0">
        {isProcessing ? <StopButton /> : <SendButton disabled={!canSend} />}
      </div>
      <ToolbarStatusSlot />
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
