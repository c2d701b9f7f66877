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
  Trash2,
} from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { useAtomValue } from 'jotai'
import { sessionStatusesAtom } from '@/atoms/page-cells'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import type { SessionMeta } from '@/atoms/session-meta'
import { StatusIcon } from '@/components/icons/StatusIcon'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { useShellSessionActions } from '@/hooks/use-shell-session-actions'
import { getFileManagerName } from '@/lib/platform'
import { getSessionStatus } from '@/navigation/session-filter'
import { getSessionTitle } from '@/lib/session-title'
import { navigate, routes } from '@/navigation/navigate'
import { copySessionPath, refreshSessionTitle, shareSession } from './session-commands'
import { findStatus } from './SessionStatusIcon'
import { ShareMenuItems } from './ShareMenuItems'
import { StatusMenuItems } from './StatusMenuItems'

export interface SessionMenuProps {
  session: SessionMeta
  /** The host shows the dialog, which outlives the menu. */
  onRename: () => void
  /** Leaves out what is shared, and the status. */
  hideMetadataActions?: boolean
  hideShareAction?: boolean
  hideStatusAction?: boolean
}

/** The body of a session's menu, for a dropdown or a context menu. */
export function SessionMenu({ session, onRename, ...hidden }: SessionMenuProps) {
  const { t } = useTranslation()
  const { MenuItem, Separator, Sub, SubTrigger, SubContent } = useMenuComponents()
  const shell = useAppShellContext()
  const statuses = useAtomValue(sessionStatusesAtom)
  const workspaceId = useAtomValue(windowWorkspaceIdAtom)
  const actions = useShellSessionActions()
  const { id, sharedUrl, isFlagged, isArchived } = session
  const status = findStatus(statuses, getSessionStatus(session))
  const isShareShown = !hidden.hideMetadataActions && !hidden.hideShareAction
  const isStatusShown = !hidden.hideMetadataActions && !hidden.hideStatusAction
  return (
    <>
      {isShareShown && !sharedUrl && (
        <MenuItem onClick={() => void shareSession(id)}>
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
      {isShareShown && <Separator />}
      {isStatusShown && (
        <Sub>
          <SubTrigger>
            <StatusIcon status={status} workspaceId={workspaceId} /> {t('sessionMenu.status')}
          </SubTrigger>
          <SubContent>
            <StatusMenuItems
              activeStatusId={status.id}
              onSelect={(statusId) => shell.onSessionStatusChange(id, statusId)}
            />
          </SubContent>
        </Sub>
      )}
      <MenuItem onClick={() => (isFlagged ? actions.handleUnflagWithToast : actions.handleFlagWithToast)(id)}>
        {isFlagged ? <FlagOff /> : <Flag className="text-info-text" />}
        {t(isFlagged ? 'sessionMenu.unflag' : 'sessionMenu.flag')}
      </MenuItem>
      <MenuItem
        onClick={() => (isArchived ? actions.handleUnarchiveWithToast : actions.handleArchiveWithToast)(id)}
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
      <MenuItem onClick={() => navigate(routes.view.allSessions(id), { newPanel: true })}>
        <Columns2 /> {t('sessionMenu.openInNewPanel')}
      </MenuItem>
      <MenuItem onClick={() => openInNewWindow(id)}>
        <AppWindow /> {t('sessionMenu.openInNewWindow')}
      </MenuItem>
      <MenuItem onClick={() => void window.desktopApi.sessionCommand(id, { type: 'showInFinder' })}>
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

function openInNewWindow(sessionId: string): void {
  void window.desktopApi.openUrl(`${DEEP_LINK_SCHEME}://${routes.view.allSessions(sessionId)}?window=focused`)
}
