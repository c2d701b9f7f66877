/*
 * Draws the project list: pinned and unpinned workspaces in sortable lists, then the conversation
 * workspaces, which stay outside any sortable list. Atoms supply the workspaces and the one the
 * window shows; useWorkspaceOrder splits them into groups and stores a new order after a drop.
 * Presses inside a section come back through shared handlers to useOpenProject or
 * onSelectWorkspace, while TreeMenu either acts at once or sets the dialog state that TreeDialogs
 * draws. A ref remembers the last workspace shown, so that a switch scrolls the current one into
 * view.
 */
import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import { IconButton } from '@lumet/ui/controls/IconButton'
import { useStableCallbacks } from '@lumet/ui/lib/use-stable-callbacks'
import { useAtomValue } from 'jotai'
import { FolderPlus } from 'lucide-react'
import { memo, useEffect, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { isOnWindowServer, windowWorkspaceAtom, workspacesAtom } from '@/atoms/window-state'
import { LazySortableList } from '@/components/ui/LazySortableList'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { bringIntoView } from '@/lib/bring-into-view'
import { useOpenProject } from '../use-open-project'
import { getWorkspaceDisplayName } from '../workspace-name'
import { useWorkspaceIcons } from '../use-workspace-icons'
import { TreeDialogs, type TreeDialog } from './TreeDialogs'
import { TreeMenu } from './TreeMenu'
import { usePinWorkspace } from './use-pin-workspace'
import { useWorkspaceOrder } from './use-workspace-order'
import { WorkspaceDragOverlay } from './WorkspaceDragOverlay'
import { WorkspaceSection } from './WorkspaceSection'

interface WorkspaceProjectTreeProps {
  /** Called once the window shows what was chosen. */
  onChosen?: () => void
}

/** All workspaces with their sessions: any chat is one press away, whatever the window shows. */
export const WorkspaceProjectTree = memo(function WorkspaceProjectTree({
  onChosen,
}: WorkspaceProjectTreeProps) {
  const { t } = useTranslation()
  const { onSelectWorkspace } = useAppShellContext()
  const shown = useAtomValue(windowWorkspaceAtom)
  const workspaces = useAtomValue(workspacesAtom)
  const icons = useWorkspaceIcons(workspaces)
  const { groups, reorder } = useWorkspaceOrder()
  const { openSession, openSettings, startSession } = useOpenProject()
  // One state holds whichever dialog is open, so two can't stand at once; its kind picks the form,
  // and null closes it.
  const [dialog, setDialog] = useState<TreeDialog | null>(null)
  const togglePinned = usePinWorkspace()

  // Who goes to another workspace, or makes one, sees where they are now.
  const tree = useRef<HTMLDivElement>(null)
  // Starts with the id of the first render, so opening the tree doesn't scroll.
  const last = useRef(shown?.id)
  useEffect(() => {
    // Both ids must be known to differ: when the window had no workspace before, the first one to
    // arrive doesn't scroll either. The effect runs after the rows are committed, so the query
    // finds the row marked for the new id.
    if (last.current && last.current !== shown?.id) {
      bringIntoView(tree.current!.querySelector('[data-workspace][aria-current]'))
    }
    // Set after the comparison; set earlier, it would equal the new id and no switch would be
    // noticed.
    last.current = shown?.id
  }, [shown?.id])

  // WorkspaceSection is memoised, and handlers made anew on each render would make every section
  // draw again.
  const actions = useStableCallbacks({
    onSelectSession: (workspaceId: string, sessionId: string) => {
      void openSession(workspaceId, sessionId)
      onChosen?.()
    },
    onNewSession: (workspaceId: string) => {
      void startSession(workspaceId)
      onChosen?.()
    },
    // True asks for another window, where useOpenProject passes false to switch this one. As this
    // window keeps what it shows, onChosen isn't called.
    onOpenInNewWindow: (workspaceId: string) => void onSelectWorkspace(workspaceId, true),
  })
  // Serves the sortable lists and the conversations alike. The latter leave isSorting at false, so
  // their sessions stay open while a project is dragged. They are mapped through a lambda, since a
  // bare map would pass the index as isSorting.
  const draw = (workspace: Workspace, isSorting = false) => (
    <WorkspaceSection
      key={workspace.id}
      workspace={workspace}
      isActive={workspace.id === shown?.id}
      iconUrl={icons[workspace.id]}
      hasDataSource={isOnWindowServer(shown, workspace)}
      isSorting={isSorting}
      {...actions}
    />
  )
  // The count takes in conversation workspaces too: with one project and one conversation
  // workspace, the project may still go to the dialog. The last workspace of all gets a message
  // instead.
  const askBeforeRemoval = (workspace: Workspace) => {
    if (workspaces.length > 1) setDialog({ kind: 'remove', workspace })
    else toast.error(t('toast.cannotRemoveOnlyWorkspace'))
  }
  // Only decides whether the conversations need a gap above them.
  const hasProjects = groups.pinned.length + groups.unpinned.length > 0

  // Each non-empty sortable group has a list of its own, so a drop reports one group in its new
  // order and reorder fits the other group around it.
  return (
    <div ref={tree} className="mt-5">
      <header className="mb-1 flex items-center justify-between pl-2.5">
        <h2 className="text-xs font-medium text-muted-foreground">{t('sidebar.projects')}</h2>
        <IconButton
          icon={FolderPlus}
          label={t('workspace.addWorkspace')}
          className="size-6"
          onClick={() => setDialog({ kind: 'add' })}
        />
      </header>
      <TreeMenu
        onOpenInNewWindow={actions.onOpenInNewWindow}
        onOpenSettings={(workspaceId, page) => {
          void openSettings(workspaceId, page)
          onChosen?.()
        }}
        onTogglePinned={(workspace) => void togglePinned(workspace)}
        onRename={(workspace) => setDialog({ kind: 'rename', workspace })}
        onCreateWorktree={(workspace) => setDialog({ kind: 'worktree', workspace })}
        onRemove={askBeforeRemoval}
        onRenameSession={(session) => setDialog({ kind: 'renameSession', session })}
      >
        <div className="flex flex-col gap-px">
          {(['pinned', 'unpinned'] as const).map(
            (group) =>
              groups[group].length > 0 && (
                <LazySortableList
                  key={group}
                  items={groups[group]}
                  getName={(workspace) => getWorkspaceDisplayName(t, workspace)}
                  onReorder={(sorted) => void reorder(group, sorted)}
                  renderItem={(workspace, _isDragging, isSorting) => draw(workspace, isSorting)}
                  renderOverlay={(workspace) => (
                    <WorkspaceDragOverlay
                      workspace={workspace}
                      isActive={workspace.id === shown?.id}
                      iconUrl={icons[workspace.id]}
                    />
                  )}
                  className="flex flex-col gap-px"
                />
              ),
          )}
          {groups.conversations.length > 0 && (
            <div className={hasProjects ? 'mt-3' : undefined}>
              {groups.conversations.map((workspace) => draw(workspace))}
            </div>
          )}
        </div>
      </TreeMenu>
      {dialog && <TreeDialogs dialog={dialog} onClose={() => setDialog(null)} />}
    </div>
  )
})
