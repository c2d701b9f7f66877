/*
 * One row in a list of targets, with an icon that tells a local workspace from a remote one and
 * shows whether the remote one can be reached. The parent holds the choice: the row reports a
 * click and shows isChosen as it is given.
 */
import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import { cn } from '@lumet/ui/lib/cn'
import { Cloud, CloudOff, Monitor } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import type { ServerHealth } from './use-server-health'
import { getWorkspaceDisplayName } from './workspace-name'
import { WorkspaceAvatar } from './WorkspaceAvatar'

interface TargetRowProps {
  workspace: Workspace
  iconUrl?: string
  /**
   * Only 'error' keeps the row from being chosen. While it is 'checking' the cloud is dimmed and
   * pulses, but the row can be clicked; if it is undefined, a remote row looks just like a
   * reachable one.
   */
  health?: ServerHealth
  isChosen: boolean
  /**
   * Comes on top of the health: either of them is enough to disable the row.
   */
  isDisabled: boolean
  onChoose: () => void
}

/** A workspace to which something can be sent. */
export function TargetRow({ workspace, iconUrl, health, isChosen, isDisabled, onChoose }: TargetRowProps) {
  const { t } = useTranslation()
  // Used for the label and for the avatar, so the letter in the avatar fits the name beside it.
  const name = getWorkspaceDisplayName(t, workspace)
  return (
    <button
      type="button"
      aria-pressed={isChosen}
      disabled={isDisabled || health === 'error'}
      onClick={onChoose}
      className={cn(
        'flex items-center gap-2.5 rounded-md px-2.5 py-2 text-left -outline-offset-2 transition-colors hover:bg-foreground/5 active:bg-foreground/9 disabled:pointer-events-none disabled:opacity-50',
        isChosen && 'bg-foreground/8 hover:bg-foreground/8',
      )}
    >
      <WorkspaceAvatar name={name} iconUrl={iconUrl} className="size-5" />
      <span className="min-w-0 flex-1 truncate">{name}</span>
      {!workspace.remoteServer ? (
        <Monitor className="size-4 text-muted-foreground" />
      ) : health === 'error' ? (
        <CloudOff aria-label={t('toast.disconnected')} className="size-4 text-destructive-text" />
      ) : (
        <Cloud
          className={cn('size-4 text-muted-foreground', health === 'checking' && 'animate-pulse opacity-50')}
        />
      )}
    </button>
  )
}
