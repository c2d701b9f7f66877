/*
 * Puts a single context menu around the whole tree and works out from the pressed element what it
 * is about. A right click climbs to the nearest row, reads the ids in its data attributes, looks
 * them up in the store and keeps the result as the target. The target then selects the menu of a
 * session or that of a workspace. The row is marked directly in the DOM while the menu is open, so
 * the tree need not be redrawn for it.
 */
import { isProtectedWorkspace } from '@lumet/shared/config/workspaces/protected-workspace'
import type { SettingsSubpage } from '@lumet/shared/config/menus/settings-pages'
import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import { ContextMenuProvider, useMenuComponents } from '@lumet/ui/controls/menu-components'
import {
  ContextMenu,
  ContextMenuTrigger,
  StyledContextMenuContent,
} from '@lumet/ui/controls/StyledContextMenu'
import { useAtomValue, useStore } from 'jotai'
import { CircleUser, ExternalLink, GitBranchPlus, Pencil, Pin, PinOff, Settings, Trash2 } from 'lucide-react'
import { useRef, useState, type MouseEvent, type ReactElement } from 'react'
import { useTranslation } from 'react-i18next'
import type { SessionMeta } from '@/atoms/session-meta'
import { workspaceSessionsAtom } from '@/atoms/sessions'
import { isOnWindowServer, windowWorkspaceAtom, workspacesAtom } from '@/atoms/window-state'
import { SessionMenu } from '@/components/session-list/SessionMenu'

/** The settings pages that no other menu has. */
const SETTINGS = [
  ['workspace', 'sidebar.settings', Settings],
  ['preferences', 'settings.preferences.title', CircleUser],
] as const

export interface WorkspaceMenuActions {
  onOpenInNewWindow: (workspaceId: string) => void
  onOpenSettings: (workspaceId: string, page: SettingsSubpage) => void
  onRename: (workspace: Workspace) => void
  onTogglePinned: (workspace: Workspace) => void
  onCreateWorktree: (workspace: Workspace) => void
  onRemove: (workspace: Workspace) => void
}

interface TreeMenuProps extends WorkspaceMenuActions {
  onRenameSession: (session: SessionMeta) => void
  /**
   * Must be one element that takes the trigger's handlers, since asChild adds no element around
   * it.
   */
  children: ReactElement
}

/**
 * Without a session the target is the workspace itself.
 */
interface Target {
  workspace: Workspace
  session?: SessionMeta
}

/** One context menu for all rows of the tree: one for each would cost as much as the rows. */
export function TreeMenu({ children, onRenameSession, ...actions }: TreeMenuProps) {
  // The store is read at the moment of the click. Subscribing to the atoms instead would redraw
  // this component with each change to them.
  const store = useStore()
  // Stays set after the menu closes; the next right click on a row replaces it.
  const [target, setTarget] = useState<Target>()
  const row = useRef<HTMLElement>(null)

  // A workspace row carries data-workspace, a session row data-session and data-session-workspace.
  // An unknown workspace gives undefined. A session that is no longer in the list gives a target
  // without one, and so the menu of its workspace.
  const findTarget = (element: HTMLElement): Target | undefined => {
    const { session: sessionId, sessionWorkspace, workspace: ownId } = element.dataset
    const workspace = store.get(workspacesAtom).find(({ id }) => id === (ownId ?? sessionWorkspace))
    const list = workspace && store.get(workspaceSessionsAtom).get(workspace.id)
    const session = sessionId ? list?.sessionMetaMap.get(sessionId) : undefined
    return workspace && { workspace, session }
  }
  const open = (event: MouseEvent<HTMLElement>) => {
    // The click may land on an icon or a text inside the row, so the search goes upwards from
    // there.
    const element = (event.target as Element).closest<HTMLElement>('[data-session], [data-workspace]')
    const found = element && findTarget(element)
    // Beside the rows, or on one whose workspace is gone, this keeps the browser's own menu away
    // and leaves target and mark as they were.
    if (!found) return event.preventDefault()
    setTarget(found)
    // Has to come before row.current is replaced. On a right click from one row to the next, the
    // first would otherwise keep its mark.
    unmark()
    row.current = element
    element.dataset.menuOpen = 'true'
  }
  const unmark = () => {
    // Deleting the entry removes the attribute data-menu-open. The rows' styles ask for its
    // presence alone, so setting it to 'false' would leave the row highlighted.
    if (row.current) delete row.current.dataset.menuOpen
  }

  return (
    <ContextMenu onOpenChange={(isOpen) => !isOpen && unmark()}>
      <ContextMenuTrigger asChild onContextMenu={open}>
        {children}
      </ContextMenuTrigger>
      <StyledContextMenuContent>
        <ContextMenuProvider>
          {target?.session ? (
            <SessionMenu
              session={target.session}
              workspace={target.workspace}
              onRename={() => onRenameSession(target.session!)}
              hideMetadataActions
            />
          ) : (
            target && <WorkspaceMenu workspace={target.workspace} {...actions} />
          )}
        </ContextMenuProvider>
      </StyledContextMenuContent>
    </ContextMenu>
  )
}

/**
 * Draws the entries a workspace allows. A protected one keeps just the new window and the settings
 * pages. An unprotected one with a remoteServer can be pinned, but is offered neither a new name
 * nor a worktree.
 */
function WorkspaceMenu({ workspace, ...actions }: WorkspaceMenuActions & { workspace: Workspace }) {
  const { t } = useTranslation()
  // The parts come from the ContextMenuProvider around this component, so it has to be drawn
  // inside one.
  const { MenuItem, Separator } = useMenuComponents()
  const shown = useAtomValue(windowWorkspaceAtom)
  const isChangeable = !isProtectedWorkspace(workspace)
  // A name is changed on the server of the window, in the workspace's own folder.
  const canRename = !workspace.remoteServer && isOnWindowServer(shown, workspace)
  return (
    <>
      {isChangeable && (
        <>
          {canRename && (
            <MenuItem onClick={() => actions.onRename(workspace)}>
              <Pencil /> {t('common.rename')}
            </MenuItem>
          )}
          <MenuItem onClick={() => actions.onTogglePinned(workspace)}>
            {workspace.pinned ? <PinOff /> : <Pin />}
            {t(workspace.pinned ? 'workspace.unpinWorkspace' : 'workspace.pinWorkspace')}
          </MenuItem>
          {!workspace.remoteServer && (
            <MenuItem onClick={() => actions.onCreateWorktree(workspace)}>
              <GitBranchPlus /> {t('workspace.createPermanentWorktree')}
            </MenuItem>
          )}
          <Separator />
        </>
      )}
      <MenuItem onClick={() => actions.onOpenInNewWindow(workspace.id)}>
        <ExternalLink /> {t('sidebarMenu.openInNewWindow')}
      </MenuItem>
      <Separator />
      {SETTINGS.map(([page, title, Icon]) => (
        <MenuItem key={page} onClick={() => actions.onOpenSettings(workspace.id, page)}>
          <Icon /> {t(title)}
        </MenuItem>
      ))}
      {isChangeable && !window.desktopApi.isServerElsewhere() && (
        <>
          <Separator />
          <MenuItem variant="destructive" onClick={() => actions.onRemove(workspace)}>
            <Trash2 /> {t('workspace.removeWorkspace')}
          </MenuItem>
        </>
      )}
    </>
  )
}
