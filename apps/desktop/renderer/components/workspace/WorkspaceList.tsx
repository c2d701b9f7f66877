/*
 * A section that lists the workspaces as buttons, with one more button that opens
 * WorkspaceCreationScreen. The workspaces and the active id come from shared atoms, and choosing
 * goes through the app shell context, so the only state kept here is whether the screen for adding
 * is open. A workspace that was just created is selected in the same way as one that is clicked.
 */
import { isProtectedWorkspace } from '@lumet/shared/config/workspaces/protected-workspace'
import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import { Button } from '@lumet/ui/controls/Button'
import { Tooltip, TooltipContent, TooltipTrigger } from '@lumet/ui/controls/Tooltip'
import { cn } from '@lumet/ui/lib/cn'
import { Folder, FolderPlus, MessagesSquare } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { useAtomValue } from 'jotai'
import { windowWorkspaceIdAtom, workspacesAtom } from '@/atoms/window-state'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { useWorkspaceIcons } from './use-workspace-icons'
import { WorkspaceCreationScreen } from './WorkspaceCreationScreen'
import { getWorkspaceDisplayName } from './workspace-name'

/** The workspaces that the window can show. The one for chats without a project comes last. */
export function WorkspaceList({ onChosen }: { onChosen?: () => void }) {
  const { t } = useTranslation()
  const { onSelectWorkspace, onRefreshWorkspaces } = useAppShellContext()
  const workspaces = useAtomValue(workspacesAtom)
  const activeWorkspaceId = useAtomValue(windowWorkspaceIdAtom)
  const [isAdding, setIsAdding] = useState(false)
  // Looked up by workspace id. A workspace without an entry gets an icon for its kind instead.
  const icons = useWorkspaceIcons(workspaces)
  const isOwn = (workspace: Workspace) => !isProtectedWorkspace(workspace)
  // Two filters keep the given order within each group: own A, protected P, own B become A, B, P.
  // A workspace passes exactly one of them, so none is lost or shown twice.
  const shown = [...workspaces.filter(isOwn), ...workspaces.filter(isProtectedWorkspace)]

  // Runs once the creation screen has made a workspace. That screen doesn't close itself after a
  // creation, so this has to do it.
  async function open({ id, name }: Workspace): Promise<void> {
    setIsAdding(false)
    toast.success(t('toast.createdWorkspace', { name }))
    // Not awaited, so the selection below can begin before the list contains the new workspace.
    // The context may come without this function, in which case the step is skipped.
    onRefreshWorkspaces?.()
    // onChosen is not called on this path; it belongs to clicks on a row.
    await onSelectWorkspace(id)
  }

  return (
    <section className="mt-5 flex flex-col gap-px">
      <header className="flex items-center justify-between pl-2.5">
        <h2 className="text-xs font-medium text-muted-foreground">{t('sidebar.projects')}</h2>
        <Tooltip>
          <TooltipTrigger asChild>
            <Button
              variant="ghost"
              size="icon-sm"
              aria-label={t('workspace.addWorkspace')}
              className="text-muted-foreground"
              onClick={() => setIsAdding(true)}
            >
              <FolderPlus />
            </Button>
          </TooltipTrigger>
          <TooltipContent side="right">{t('workspace.addWorkspace')}</TooltipContent>
        </Tooltip>
      </header>
      {shown.map((workspace) => {
        // Rows that aren't active get undefined for aria-current, not false, which leaves the
        // attribute out altogether.
        const isActive = workspace.id === activeWorkspaceId
        const Icon = isOwn(workspace) ? Folder : MessagesSquare
        return (
          <button
            key={workspace.id}
            type="button"
            aria-current={isActive || undefined}
            onClick={(event) => {
              // Whether Cmd or Ctrl was held goes along as the second argument; both keys count on
              // every platform. The promise is not awaited, so onChosen runs right after the click
              // and doesn't wait for the switch to finish.
              void onSelectWorkspace(workspace.id, event.metaKey || event.ctrlKey)
              onChosen?.()
            }}
            className={cn(
              'flex items-center gap-2.5 rounded-md px-2.5 py-[5px] text-left text-sm transition-colors hover:bg-foreground/5 active:bg-foreground/9',
              isActive ? 'font-medium' : 'text-foreground/80',
            )}
          >
            {icons[workspace.id] ? (
              <img src={icons[workspace.id]} alt="" className="size-3.5 shrink-0 rounded-sm object-cover" />
            ) : (
              <Icon
                className={cn('size-3.5 shrink-0', isActive ? 'text-accent-text' : 'text-foreground/60')}
              />
            )}
            <span className="truncate">{getWorkspaceDisplayName(t, workspace)}</span>
          </button>
        )
      })}
      {isAdding && (
        <WorkspaceCreationScreen
          onCreated={(workspace) => void open(workspace)}
          onClose={() => setIsAdding(false)}
        />
      )}
    </section>
  )
}
