/*
 * Two small pieces for showing a workspace in a list: its icon, and the signs for what is special
 * about it. Both draw only from their props and check nothing themselves, so whoever uses them has
 * to find out whether a server can be reached.
 */
import { isProtectedWorkspace } from '@lumet/shared/config/workspaces/protected-workspace'
import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import { Cloud, CloudOff, Folder, MessagesSquare, Pin } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { CrossfadeAvatar } from '@/components/icons/CrossfadeAvatar'

/** The workspace's own icon, or one for its kind. */
export function WorkspaceIcon({ workspace, iconUrl }: { workspace: Workspace; iconUrl?: string }) {
  // Only the fallback, which CrossfadeAvatar gets beside the icon's address.
  const Icon = isProtectedWorkspace(workspace) ? MessagesSquare : Folder
  return (
    <CrossfadeAvatar
      src={iconUrl}
      className="size-3.5 rounded-xs"
      fallback={<Icon className="size-full text-foreground/60" />}
    />
  )
}

/** Whether it is pinned, and whether it lives on another server that can or can't be reached. */
export function WorkspaceMarks({
  workspace,
  isOutOfReach,
}: {
  workspace: Workspace
  /**
   * Undefined counts as reachable, so the plain cloud is shown until the caller knows otherwise.
   * It has no effect on a workspace without remoteServer.
   */
  isOutOfReach?: boolean
}) {
  const { t } = useTranslation()
  // The two signs don't depend on each other, and a pinned remote workspace shows both. A
  // protected workspace gets no pin, even if it is marked as pinned.
  return (
    <>
      {workspace.pinned && !isProtectedWorkspace(workspace) && (
        <Pin className="size-3 shrink-0 text-muted-foreground" />
      )}
      {workspace.remoteServer &&
        (isOutOfReach ? (
          <CloudOff
            aria-label={t('toast.disconnected')}
            className="size-3.5 shrink-0 text-destructive-text"
          />
        ) : (
          <Cloud className="size-3.5 shrink-0 text-muted-foreground" />
        ))}
    </>
  )
}
