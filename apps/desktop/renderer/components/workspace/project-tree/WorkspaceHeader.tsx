/*
 * Draws the row that names a workspace and folds its sessions in and out. The large button toggles
 * the sessions, and beside it stand those for a new session, a new window and, where there is one,
 * the data source. Whether it is collapsed is decided by the owner, which is told of presses
 * through the callbacks. The context menu of the tree finds the workspace by the data-workspace
 * attribute on the large button.
 */
import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import { Button } from '@lumet/ui/controls/Button'
import { cn } from '@lumet/ui/lib/cn'
import { ChevronRight, ExternalLink, SquarePen } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { FadingText } from '@/components/ui/FadingText'
import { WorkspaceDataSourceMenu } from '@/components/warehouse/WorkspaceDataSourceMenu'
import { getWorkspaceDisplayName } from '../workspace-name'
import { WorkspaceIcon, WorkspaceMarks } from '../WorkspaceMarks'

export interface WorkspaceHeaderProps {
  workspace: Workspace
  /** The window shows it. */
  isActive: boolean
  iconUrl?: string
  /**
   * Turns the arrow and sets aria-expanded. The sessions themselves are not drawn here.
   */
  isCollapsed: boolean
  /** Its server can't be asked for its sessions. */
  isOutOfReach: boolean
  /** Its data source can be chosen from this window. */
  hasDataSource: boolean
  onToggleCollapsed: () => void
  onNewSession: () => void
  onOpenInNewWindow: () => void
}

/** There while the pointer is on the row, or the focus on the button. Otherwise the name has the room. */
const ON_HOVER =
  'w-0 opacity-0 group-hover/row:w-6 group-hover/row:opacity-100 focus-visible:w-6 focus-visible:opacity-100 data-[state=open]:w-6 data-[state=open]:opacity-100'

/** The row over a workspace's sessions. */
export function WorkspaceHeader(props: WorkspaceHeaderProps) {
  const { workspace, isActive, iconUrl, isCollapsed, isOutOfReach } = props
  const { t } = useTranslation()
  // The small buttons are siblings of the large one, because HTML allows no button within a
  // button. The menu's mark is set on the large button, so the row around it has to look for it
  // with has-data-menu-open to be coloured as a whole.
  return (
    <div className="group/row relative flex items-center rounded-md transition-colors hover:bg-foreground/5 has-data-menu-open:bg-foreground/5">
      <button
        type="button"
        data-workspace={workspace.id}
        aria-expanded={!isCollapsed}
        aria-current={isActive || undefined}
        onClick={props.onToggleCollapsed}
        className={cn(
          'flex min-w-0 flex-1 items-center gap-1.5 rounded-md py-[5px] pr-1.5 pl-1.5 text-left text-sm',
          isActive ? 'font-medium' : 'text-muted-foreground',
        )}
      >
        <ChevronRight
          className={cn(
            'size-3.5 shrink-0 text-muted-foreground transition-transform',
            !isCollapsed && 'rotate-90',
          )}
        />
        <WorkspaceIcon workspace={workspace} iconUrl={iconUrl} />
        <FadingText fadeWidth={32}>{getWorkspaceDisplayName(t, workspace)}</FadingText>
        <WorkspaceMarks workspace={workspace} isOutOfReach={isOutOfReach} />
      </button>
      <div data-no-dnd="true" className="flex shrink-0 items-center pr-0.5">
        <RowButton icon={<SquarePen />} label={t('session.newSession')} onClick={props.onNewSession} />
        <RowButton
          icon={<ExternalLink />}
          label={t('sidebarMenu.openInNewWindow')}
          onClick={props.onOpenInNewWindow}
        />
        {/* It shows without the others, too, and must not move away under the mouse. */}
        {props.hasDataSource && (
          <WorkspaceDataSourceMenu workspaceId={workspace.id} unboundClassName={ON_HOVER} />
        )}
      </div>
    </div>
  )
}

interface RowButtonProps {
  icon: React.ReactNode
  label: string
  onClick: () => void
}

/**
 * The button is narrowed to no width rather than taken out of the page, so the Tab key still
 * reaches it and the focus widens it again. Its label is the tooltip and, beside a mere icon, also
 * its accessible name.
 */
function RowButton({ icon, label, onClick }: RowButtonProps) {
  return (
    <Button
      type="button"
      variant="ghost"
      size="icon-sm"
      title={label}
      onClick={onClick}
      className={cn('size-6 text-muted-foreground', ON_HOVER)}
    >
      {icon}
    </Button>
  )
}
