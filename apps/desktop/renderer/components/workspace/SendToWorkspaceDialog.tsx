/*
 * Offers the remote workspaces as targets for a set of sessions. useSendSessions gives both the
 * send call and its progress, and TargetDialog does the choosing and draws that progress.
 */
import { useAtomValue } from 'jotai'
import { useTranslation } from 'react-i18next'
import { windowWorkspaceIdAtom, workspacesAtom } from '@/atoms/window-state'
import { TargetDialog } from './TargetDialog'
import { useSendSessions } from './use-send-sessions'

export interface SendToWorkspaceDialogProps {
  sessionIds: string[]
  onClose: () => void
}

/** For sessions, which can go to the workspaces of other servers. */
export function SendToWorkspaceDialog({ sessionIds, onClose }: SendToWorkspaceDialogProps) {
  const { t } = useTranslation()
  const shownId = useAtomValue(windowWorkspaceIdAtom)
  // Both conditions must hold: a workspace without remoteServer is left out, and so is the shown
  // one, even if it is remote itself.
  const targets = useAtomValue(workspacesAtom).filter(
    ({ id, remoteServer }) => remoteServer && id !== shownId,
  )
  const { progress, send } = useSendSessions()
  return (
    <TargetDialog
      description={t('sendToWorkspace.description', { count: sessionIds.length })}
      targets={targets}
      noTargets={t('sendToWorkspace.noRemoteWorkspaces')}
      onSend={(target) => send(sessionIds, target)}
      progress={progress}
      onClose={onClose}
    />
  )
}
