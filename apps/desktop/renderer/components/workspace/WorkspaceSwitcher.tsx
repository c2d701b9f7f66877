/*
 * Shows the window's workspace on a button whose menu lists the known workspaces and leads to
 * adding or removing one. One function, whyAway, decides whether a workspace can be reached: its
 * text serves as tooltip, as the reason to dim a row, and as the switch between opening a
 * workspace and reconnecting it. The screen for adding and the question before a removal are
 * driven by state of their own, beside the menu, so both outlive its closing. Rows hold no state
 * and report presses through callbacks.
 */
import { isProtectedWorkspace } from '@lumet/shared/config/workspaces/protected-workspace'
import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import type { TransportConnectionState } from '@lumet/shared/protocol/connection-state'
import {
  DropdownMenu,
  DropdownMenuTrigger,
  StyledDropdownMenuContent,
  StyledDropdownMenuItem,
  StyledDropdownMenuSeparator,
} from '@lumet/ui/controls/StyledDropdown'
import { cn } from '@lumet/ui/lib/cn'
import { useAtomValue } from 'jotai'
import { Check, ChevronsUpDown, Cloud, CloudOff, ExternalLink, FolderPlus, Trash2 } from 'lucide-react'
import { useState, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { windowWorkspaceAtom, workspacesAtom } from '@/atoms/window-state'
import { ConfirmDialog } from '@/components/ui/ConfirmDialog'
import { FadingText } from '@/components/ui/FadingText'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { useTransportConnectionState } from '@/hooks/use-transport-connection-state'
import { AddWorkspaceScreen } from './AddWorkspaceScreen'
import type { RemoteWorkspace } from './AddWorkspaceStep_ConnectRemote'
import { useRemoveWorkspace } from './use-remove-workspace'
import { useServerHealth } from './use-server-health'
import { useWorkspaceIcons } from './use-workspace-icons'
import { getWorkspaceDisplayName } from './workspace-name'
import { WorkspaceAvatar } from './WorkspaceAvatar'

/** Says which workspace the window shows, and leads to the others, also to those whose server must be found again. */
export function WorkspaceSwitcher() {
  const { t } = useTranslation()
  const { onSelectWorkspace } = useAppShellContext()
  const workspaces = useAtomValue(workspacesAtom)
  const active = useAtomValue(windowWorkspaceAtom)
  const icons = useWorkspaceIcons(workspaces)
  const connection = useTransportConnectionState()
  const [isOpen, setOpen] = useState(false)
  // The window's own workspace is left out, since its state is read from the transport connection
  // instead. The hook is also told whether the menu is open.
  const health = useServerHealth(
    workspaces.filter(({ id }) => id !== active?.id),
    isOpen,
  )
  // Null means no screen, an empty object the screen for a new workspace, and one with
  // reconnecting the same screen for a workspace whose server was lost. An empty object is truthy,
  // so setScreen({}) is enough to open it.
  const [screen, setScreen] = useState<{ reconnecting?: RemoteWorkspace } | null>(null)
  // The workspace whose removal awaits an answer. Nothing is removed while it is merely set.
  const [removing, setRemoving] = useState<Workspace | null>(null)
  const remove = useRemoveWorkspace()

  // Gives a translated reason when the workspace can't be reached, otherwise undefined. Callers
  // test it for truth, so a reason must not be an empty text. For other workspaces nothing but the
  // health 'error' counts: one with no entry yet is treated as reachable.
  const whyAway = (workspace: Workspace): string | undefined => {
    if (workspace.id === active?.id) return isLost(connection) ? t(describeLoss(connection)) : undefined
    return health[workspace.id] === 'error' ? t('toast.disconnected') : undefined
  }
  // A reachable workspace is opened, here or in a new window. One that is away and has a
  // remoteServer leads to the reconnect screen, where inNewWindow no longer plays a part. One that
  // is away without a remoteServer just closes the menu.
  const pick = (workspace: Workspace, inNewWindow: boolean) => {
    setOpen(false)
    if (!whyAway(workspace)) return void onSelectWorkspace(workspace.id, inNewWindow)
    // The check proves that remoteServer is there, but TypeScript does not narrow the whole object
    // by it, hence the cast.
    if (workspace.remoteServer) setScreen({ reconnecting: workspace as RemoteWorkspace })
  }
  const activeName = active ? getWorkspaceDisplayName(t, active) : t('workspace.selectWorkspace')

  return (
    <div className="pb-2">
      <DropdownMenu open={isOpen} onOpenChange={setOpen}>
        <DropdownMenuTrigger
          aria-label={t('workspace.selectWorkspace')}
          className="flex w-full items-center gap-2 rounded-md px-2 py-1.5 text-left text-sm transition-colors hover:bg-foreground/5 data-[state=open]:bg-foreground/8"
        >
          <WorkspaceAvatar name={activeName} iconUrl={active ? icons[active.id] : undefined} />
          <FadingText className="flex-1" fadeWidth={36}>
            {activeName}
          </FadingText>
          {active && <ServerMark workspace={active} whyAway={whyAway(active)} />}
          <ChevronsUpDown className="size-3.5 shrink-0 text-muted-foreground" />
        </DropdownMenuTrigger>
        <StyledDropdownMenuContent align="start" sideOffset={4} minWidth="min-w-64">
          {workspaces.map((workspace) => (
            <WorkspaceRow
              key={workspace.id}
              workspace={workspace}
              iconUrl={icons[workspace.id]}
              isActive={workspace.id === active?.id}
              whyAway={whyAway(workspace)}
              onPick={(inNewWindow) => pick(workspace, inNewWindow)}
              onRemove={() => {
                // RowButton stops its click before it reaches the menu item, so the menu must be
                // closed by hand here.
                setOpen(false)
                setRemoving(workspace)
              }}
            />
          ))}
          <StyledDropdownMenuSeparator />
          <StyledDropdownMenuItem onClick={() => setScreen({})}>
            <FolderPlus /> {t('workspace.addWorkspace')}
          </StyledDropdownMenuItem>
        </StyledDropdownMenuContent>
      </DropdownMenu>
      {screen && <AddWorkspaceScreen {...screen} onClose={() => setScreen(null)} />}
      {removing && (
        <ConfirmDialog
          open
          question={t('workspace.removeQuestion', { name: removing.name })}
          action={t('common.remove')}
          onConfirm={() => {
            // The dialog goes away before the removal starts. The constant removing still holds
            // the workspace of this render, so clearing the state does not take it from the next
            // line.
            setRemoving(null)
            void remove(removing)
          }}
          onCancel={() => setRemoving(null)}
        />
      )}
    </div>
  )
}

/** Only another machine's server can be lost. */
function isLost(connection: TransportConnectionState | null): connection is TransportConnectionState {
  // With no connection the mode is undefined and the answer is false. A remote one that is
  // 'connecting' is not lost yet, and any status besides the three listed is. As a type guard it
  // also lets the caller pass the connection on without a null check.
  return connection?.mode === 'remote' && !['connected', 'connecting', 'idle'].includes(connection.status)
}

/**
 * Returns a translation key, not a text, so the caller has to translate it. A lost connection with
 * no recorded error, or one of another kind, falls through to 'toast.disconnected'.
 */
function describeLoss({ lastError }: TransportConnectionState): string {
  if (lastError?.kind === 'auth') return 'toast.authenticationFailed'
  const isUnreachable = lastError?.kind === 'timeout' || lastError?.kind === 'network'
  return isUnreachable ? 'toast.serverUnreachable' : 'toast.disconnected'
}

/**
 * A reason for being away wins over the plain cloud. A reachable workspace without a remoteServer
 * gets no mark.
 */
function ServerMark({ workspace, whyAway }: { workspace: Workspace; whyAway?: string }) {
  if (whyAway) {
    // The tooltip sits on a span because an svg element does not take a title attribute as one.
    return (
      <span title={whyAway}>
        <CloudOff aria-label={whyAway} className="size-3.5 text-destructive-text" />
      </span>
    )
  }
  return workspace.remoteServer ? <Cloud className="size-3.5 shrink-0 text-muted-foreground" /> : null
}

interface WorkspaceRowProps {
  workspace: Workspace
  iconUrl?: string
  isActive: boolean
  whyAway?: string
  /**
   * True asks for a new window, false for this one.
   */
  onPick: (inNewWindow: boolean) => void
  onRemove: () => void
}

/**
 * A row that is away stays pressable, as that press is the way to the reconnect screen. What it
 * loses is the button for a new window. The bin is missing on the active workspace, on protected
 * ones, and wherever isServerElsewhere says so.
 */
function WorkspaceRow({ workspace, iconUrl, isActive, whyAway, onPick, onRemove }: WorkspaceRowProps) {
  const { t } = useTranslation()
  const name = getWorkspaceDisplayName(t, workspace)
  // A false aria-current would still be written out as "false" and match the selector
  // [aria-current], so undefined is used to leave the attribute away.
  return (
    <StyledDropdownMenuItem
      aria-current={isActive || undefined}
      className={cn('group/row', isActive && 'bg-foreground/5', whyAway && 'opacity-60')}
      onClick={(event) => onPick(event.metaKey || event.ctrlKey)}
    >
      <WorkspaceAvatar name={name} iconUrl={iconUrl} className="size-5" />
      <span className="min-w-0 flex-1 truncate">{name}</span>
      {!isActive && !isProtectedWorkspace(workspace) && !window.desktopApi.isServerElsewhere() && (
        <RowButton label={t('workspace.removeWorkspace')} onClick={onRemove}>
          <Trash2 />
        </RowButton>
      )}
      {!isActive && !whyAway && (
        <RowButton label={t('sidebarMenu.openInNewWindow')} onClick={() => onPick(true)}>
          <ExternalLink />
        </RowButton>
      )}
      <ServerMark workspace={workspace} whyAway={whyAway} />
      {isActive && <Check />}
    </StyledDropdownMenuItem>
  )
}

/** A press on it is none on its row. */
function RowButton({
  label,
  onClick,
  children,
}: {
  label: string
  onClick: () => void
  children: ReactNode
}) {
  return (
    <button
      type="button"
      tabIndex={-1}
      title={label}
      onClick={(event) => {
        // Without this the row's own click handler would run too: the bin would also pick the
        // workspace, and the other button would call onPick twice.
        event.stopPropagation()
        onClick()
      }}
      className="grid size-5 place-items-center rounded-sm text-muted-foreground opacity-0 transition-colors group-hover/row:opacity-100 hover:bg-foreground/8 hover:text-foreground"
    >
      {children}
    </button>
  )
}
