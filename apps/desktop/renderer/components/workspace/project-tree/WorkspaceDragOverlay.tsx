/*
 * Draws the likeness of a workspace row that is shown during a drag: arrow, icon, name and marks.
 * It has no handlers and no data attributes, so it can't be pressed or taken for a row by the
 * context menu.
 */
import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import { cn } from '@lumet/ui/lib/cn'
import { ChevronRight } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { FadingText } from '@/components/ui/FadingText'
import { getWorkspaceDisplayName } from '../workspace-name'
import { WorkspaceIcon, WorkspaceMarks } from '../WorkspaceMarks'

interface WorkspaceDragOverlayProps {
  workspace: Workspace
  isActive: boolean
  iconUrl?: string
}

/** Follows the pointer while a workspace is moved. */
export function WorkspaceDragOverlay({ workspace, isActive, iconUrl }: WorkspaceDragOverlayProps) {
  const { t } = useTranslation()
  // The width is fixed, as the likeness does not get it from the tree's column.
  return (
    <div
      className={cn(
        'flex w-[260px] items-center gap-1.5 px-1.5 py-[5px] text-sm',
        isActive ? 'font-medium' : 'text-foreground/80',
      )}
    >
      <ChevronRight className="size-3.5 shrink-0 text-muted-foreground" />
      <WorkspaceIcon workspace={workspace} iconUrl={iconUrl} />
      <FadingText fadeWidth={32}>{getWorkspaceDisplayName(t, workspace)}</FadingText>
      <WorkspaceMarks workspace={workspace} />
    </div>
  )
}
