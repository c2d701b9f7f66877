/*
 * Draws the items of one session's menu. SessionMenu first settles whether this window can act on
 * the session. If it cannot, the one thing offered is a new window; otherwise WholeMenu draws the
 * full list, with parts left out by the hide props, by atoms and by the state of the session. The
 * commands leave by different ways: status, label and unread changes through the app shell,
 * flagging, archiving and deleting through actions that show a toast, and sharing, titles, folders
 * and paths through session-commands. Renaming is handed to the host.
 */
import { VIEWER_URL } from '@lumet/shared/config/branding'
import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import { DEEP_LINK_SCHEME } from '@lumet/shared/utils/external-url'
import { useMenuComponents } from '@lumet/ui/controls/menu-components'
import {
  AppWindow,
  Archive,
  ArchiveRestore,
  CloudUpload,
  Columns2,
  Copy,
  Flag,
  FlagOff,
  FolderOpen,
  MailOpen,
  Pencil,
  RefreshCw,
  Send,
  Tag,
  Trash2,
} from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { useAtomValue, useSetAtom } from 'jotai'
import { sessionStatusesAtom } from '@/atoms/page-cells'
import {
  hasRemoteWorkspacesAtom,
  isBetweenServersAtom,
  isOnWindowServer,
  sendToWorkspaceAtom,
  windowWorkspaceAtom,
} from '@/atoms/window-state'
import type { SessionMeta } from '@/atoms/session-meta'
import { StatusIcon } from '@/components/icons/StatusIcon'
import { MessagingSessionMenuItem } from '@/components/messaging/MessagingSessionMenuItem'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { useShellSessionActions } from '@/hooks/use-shell-session-actions'
import { getFileManagerName } from '@/lib/file-manager-name'
import { getSessionStatus } from '@/navigation/session-filter'
import { getLabelIds, toggleLabel } from '@/lib/sessions/session-labels'
import { getSessionTitle } from '@/lib/sessions/session-title'
import { orSayWhyNot } from '@/operations/say-why-not'
import { routes } from '@/navigation/navigate'
import { LabelMenuItems } from './LabelMenuItems'
import { copySessionPath, refreshSessionTitle, shareSession, showSessionFolder } from './session-commands'
import { findStatus } from './SessionStatusIcon'
import { ShareMenuItems } from './ShareMenuItems'
import { StatusMenuItems } from './StatusMenuItems'
import { useAreLabelsShown } from './use-are-labels-shown'
import { showSessionBeside } from './use-show-session'

export interface SessionMenuProps {
  session: SessionMeta
  /** Of the session, when the window may show another one. */
  workspace?: Workspace
  /** The host shows the dialog, which outlives the menu. */
  onRename: () => void
  /** Leaves out what is shared, and the status. */
  hideMetadataActions?: boolean
  /**
   * These four each leave out one part. hideMetadataActions already covers sharing, status,
   * messaging and the labels, which have no switch of their own. It does not cover sending, for
   * which hideSendAction is needed.
   */
  hideShareAction?: boolean
  hideStatusAction?: boolean
  hideSendAction?: boolean
  hideMessagingAction?: boolean
}

/** The body of a session's menu, for a dropdown or a context menu. */
export function SessionMenu(props: SessionMenuProps) {
  // Null when the window shows no workspace, so the code below reads its id with a question mark.
  const shown = useAtomValue(windowWorkspaceAtom)
  const isBetweenServers = useAtomValue(isBetweenServersAtom)
  // Without a workspace prop the session counts as one of the window's own. If the window has no
  // workspace either, the test below fails at once and the whole menu is drawn. WholeMenu gets the
  // props as they came, so there a missing workspace is still undefined and not this fallback.
  const { session, workspace = shown } = props
  // No command of this window reaches another server, or one that it is leaving.
  return workspace && (isBetweenServers || !isOnWindowServer(shown, workspace)) ? (
    <NewWindowItem sessionId={session.id} workspace={workspace} />
  ) : (
    <WholeMenu {...props} />
  )
}

/**
 * As a component of its own it runs its many hooks only when the full menu is drawn. The rest
 * parameter gathers just the five hide switches, since the other props are all named before it.
 */
function WholeMenu({ session, workspace, onRename, ...hidden }: SessionMenuProps) {
  const { t } = useTranslation()
  const { MenuItem, Separator, Sub, SubTrigger, SubContent } = useMenuComponents()
  // Takes changes by session id. The labels item hands toggleLabel a list with this one session,
  // so entry 0 of the answer is the label list to store for it.
  const shell = useAppShellContext()
  const statuses = useAtomValue(sessionStatusesAtom)
  const shown = useAtomValue(windowWorkspaceAtom)
  // Takes a list of ids, so the item below wraps its single one.
  const sendToWorkspace = useSetAtom(sendToWorkspaceAtom)
  const actions = useShellSessionActions()
  // These choose between an action and its reverse. A sharedUrl replaces the share item with a
  // submenu for the existing link, and the two flags swap icon, text and handler together, so the
  // three must be changed as one.
  const { id, sharedUrl, isFlagged, isArchived } = session
  // findStatus gives a status even for an id that no list knows, so the icon and status.id below
  // need no check.
  const status = findStatus(statuses, getSessionStatus(session))
  // Covers both forms, the item that shares and the submenu of a shared session. The separator
  // under the first group depends on this too.
  const isShareShown = !hidden.hideMetadataActions && !hidden.hideShareAction
  const isStatusShown = !hidden.hideMetadataActions && !hidden.hideStatusAction
  // The server makes codes for the window's workspace only.
  const isMessagingShown =
    !hidden.hideMetadataActions && !hidden.hideMessagingAction && (!workspace || workspace.id === shown?.id)
  // The hook stands first on purpose. With the switch in front, && would skip the hook whenever
  // the switch is set, and React needs the same hooks in the same order on each render. The same
  // holds for the atom in the next line.
  const areLabelsShown = useAreLabelsShown() && !hidden.hideMetadataActions
  const isSendShown = useAtomValue(hasRemoteWorkspacesAtom) && !hidden.hideSendAction
  // Marking as unread is offered for a session that is read and has a lastFinalMessageId. The item
  // for a new panel appears under the same workspace rule as messaging. Its timer lets the click
  // finish first, so that the panel is shown after the menu has handled its own closing.
  return (
    <>
      {isShareShown && !sharedUrl && VIEWER_URL && (
        // A second copy would take the first one's place here, and nobody could take that back.
        <MenuItem disabled={session.isAsyncOperationOngoing} onClick={() => void shareSession(id)}>
          <CloudUpload /> {t('sessionMenu.share')}
        </MenuItem>
      )}
      {isShareShown && sharedUrl && (
        <Sub>
          <SubTrigger>
            <CloudUpload /> {t('sessionMenu.shared')}
          </SubTrigger>
          <SubContent>
            <ShareMenuItems sessionId={id} sharedUrl={sharedUrl} />
          </SubContent>
        </Sub>
      )}
      {isSendShown && (
        <MenuItem onClick={() => sendToWorkspace([id])}>
          <Send /> {t('sessionMenu.sendToWorkspace')}
        </MenuItem>
      )}
      {isMessagingShown && <MessagingSessionMenuItem sessionId={id} />}
      {(isShareShown || isSendShown || isMessagingShown) && <Separator />}
      {isStatusShown && (
        <Sub>
          <SubTrigger>
            <StatusIcon status={status} workspaceId={shown?.id ?? null} /> {t('sessionMenu.status')}
          </SubTrigger>
          <SubContent>
            <StatusMenuItems
              activeStatusId={status.id}
              onSelect={(statusId) => shell.onSessionStatusChange(id, statusId)}
            />
          </SubContent>
        </Sub>
      )}
      {areLabelsShown && (
        <Sub>
          <SubTrigger>
            <Tag /> {t('sessionMenu.labels')}
            {session.labels?.length ? (
              <span className="text-muted-foreground">{session.labels.length}</span>
            ) : null}
          </SubTrigger>
          <SubContent>
            <LabelMenuItems
              appliedLabelIds={getLabelIds(session)}
              onToggle={(labelId) => shell.onSessionLabelsChange(id, toggleLabel([session], labelId)[0]!)}
            />
          </SubContent>
        </Sub>
      )}
      <MenuItem
        onClick={() => void (isFlagged ? actions.handleUnflagWithToast : actions.handleFlagWithToast)(id)}
      >
        {isFlagged ? <FlagOff /> : <Flag className="text-info-text" />}
        {t(isFlagged ? 'sessionMenu.unflag' : 'sessionMenu.flag')}
      </MenuItem>
      <MenuItem
        onClick={() =>
          void (isArchived ? actions.handleUnarchiveWithToast : actions.handleArchiveWithToast)(id)
        }
      >
        {isArchived ? <ArchiveRestore /> : <Archive />}
        {t(isArchived ? 'sessionMenu.unarchive' : 'sessionMenu.archive')}
      </MenuItem>
      {!session.hasUnread && session.lastFinalMessageId && (
        <MenuItem onClick={() => shell.onMarkSessionUnread(id)}>
          <MailOpen /> {t('sessionMenu.markAsUnread')}
        </MenuItem>
      )}
      <Separator />
      <MenuItem onClick={onRename}>
        <Pencil /> {t('common.rename')}
      </MenuItem>
      <MenuItem onClick={() => void refreshSessionTitle(id)}>
        <RefreshCw /> {t('sessionMenu.regenerateTitle')}
      </MenuItem>
      <Separator />
      {(!workspace || workspace.id === shown?.id) && (
        // An open menu lets the focus go nowhere else.
        <MenuItem onClick={() => setTimeout(() => showSessionBeside(id))}>
          <Columns2 /> {t('sessionMenu.openInNewPanel')}
        </MenuItem>
      )}
      <NewWindowItem sessionId={id} workspace={workspace ?? shown} />
      <MenuItem onClick={() => void showSessionFolder(id)}>
        <FolderOpen /> {t('sessionMenu.showInFileManager', { fileManager: getFileManagerName() })}
      </MenuItem>
      <MenuItem onClick={() => void copySessionPath(id)}>
        <Copy /> {t('sessionMenu.copyPath')}
      </MenuItem>
      <Separator />
      <MenuItem
        variant="destructive"
        onClick={() => void actions.handleDeleteWithToast(id, false, getSessionTitle(session))}
      >
        <Trash2 /> {t('common.delete')}
      </MenuItem>
    </>
  )
}

/**
 * Opens the session by a deep link given to the desktop API, not by a command of this window. That
 * is why it can also serve sessions that the window itself cannot act on.
 */
function NewWindowItem({ sessionId, workspace }: { sessionId: string; workspace: Workspace | null }) {
  const { t } = useTranslation()
  const { MenuItem } = useMenuComponents()
  // The closing slash belongs to this part, so that without a workspace the route follows the
  // scheme directly. With the id w1 the link starts with the scheme, then workspace/w1/ and the
  // route.
  const place = workspace ? `workspace/${workspace.id}/` : ''
  // The query is simply appended, which relies on the route having none of its own.
  const link = `${DEEP_LINK_SCHEME}://${place}${routes.view.allSessions(sessionId)}?window=focused`
  // Nobody waits for the result in the click handler, so orSayWhyNot gets the message key for a
  // failure here.
  const open = () => orSayWhyNot(window.desktopApi.openUrl(link), 'toast.failedToOpenWindow')
  return (
    <MenuItem onClick={() => void open()}>
      <AppWindow /> {t('sessionMenu.openInNewWindow')}
    </MenuItem>
  )
}
