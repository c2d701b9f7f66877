import { Button } from '@lumet/ui/controls/Button'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@lumet/ui/controls/Dialog'
import { useAtomValue } from 'jotai'
import { Send } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { windowWorkspaceIdAtom, workspacesAtom } from '@/atoms/window-state'
import { TargetRow } from './TargetRow'
import { TransferButton } from './TransferButton'
import { useSendSessions } from './use-send-sessions'
import { useServerHealth } from './use-server-health'
import { useWorkspaceIcons } from './use-workspace-icons'

export interface SendToWorkspaceDialogProps {
  sessionIds: string[]
  onClose: () => void
}

/** Asks to which workspace of another server the sessions shall be copied. It stays until they are there. */
export function SendToWorkspaceDialog({ sessionIds, onClose }: SendToWorkspaceDialogProps) {
  const { t } = useTranslation()
  const shownId = useAtomValue(windowWorkspaceIdAtom)
  const targets = useAtomValue(workspacesAtom).filter(
    ({ id, remoteServer }) => remoteServer && id !== shownId,
  )
  const icons = useWorkspaceIcons(targets)
  const health = useServerHealth(targets, true)
  const [targetId, setTargetId] = useState<string>()
  const target = targets.find(({ id }) => id === targetId)
  const { isSending, progress, send } = useSendSessions()

  return (
    <Dialog open onOpenChange={(isOpen) => !isOpen && !isSending && onClose()}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle className="flex items-center gap-2">
            <Send className="size-4.5 shrink-0" /> {t('sendToWorkspace.title')}
          </DialogTitle>
          <DialogDescription>
            {t('sendToWorkspace.description', { count: sessionIds.length })}
          </DialogDescription>
        </DialogHeader>
        <div className="flex max-h-72 flex-col gap-px overflow-y-auto">
          {targets.map((workspace) => (
            <TargetRow
              key={workspace.id}
              workspace={workspace}
              iconUrl={icons[workspace.id]}
              health={health[workspace.id]}
              isChosen={workspace === target}
              isDisabled={isSending}
              onChoose={() => setTargetId(workspace.id)}
            />
          ))}
          {targets.length === 0 && (
            <p className="py-6 text-center text-muted-foreground">
              {t('sendToWorkspace.noRemoteWorkspaces')}
            </p>
          )}
        </div>
        <DialogFooter>
          <Button variant="secondary" disabled={isSending} onClick={onClose}>
            {t('common.cancel')}
          </Button>
          <TransferButton
            isSending={isSending}
            progress={progress}
            disabled={!target || health[target.id] === 'error'}
            onClick={() => target && void send(sessionIds, target).then((isSent) => isSent && onClose())}
          />
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
