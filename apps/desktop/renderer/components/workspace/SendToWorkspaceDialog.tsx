import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import { Button } from '@lumet/ui/controls/Button'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@lumet/ui/controls/Dialog'
import { cn } from '@lumet/ui/lib/cn'
import { useAtomValue } from 'jotai'
import { Cloud, CloudOff, Send } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { windowWorkspaceIdAtom, workspacesAtom } from '@/atoms/window-state'
import { TransferButton } from './TransferButton'
import { useSendSessions } from './use-send-sessions'
import { useServerHealth, type ServerHealth } from './use-server-health'
import { useWorkspaceIcons } from './use-workspace-icons'
import { getWorkspaceDisplayName } from './workspace-name'
import { WorkspaceAvatar } from './WorkspaceAvatar'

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

interface TargetRowProps {
  workspace: Workspace
  iconUrl?: string
  health?: ServerHealth
  isChosen: boolean
  isDisabled: boolean
  onChoose: () => void
}

function TargetRow({ workspace, iconUrl, health, isChosen, isDisabled, onChoose }: TargetRowProps) {
  const { t } = useTranslation()
  const name = getWorkspaceDisplayName(t, workspace)
  return (
    <button
      type="button"
      aria-pressed={isChosen}
      disabled={isDisabled || health === 'error'}
      onClick={onChoose}
      className={cn(
        'flex items-center gap-2.5 rounded-md px-2.5 py-2 text-left transition-colors hover:bg-foreground/5 active:bg-foreground/9 disabled:pointer-events-none disabled:opacity-50',
        isChosen && 'bg-foreground/8 hover:bg-foreground/8',
      )}
    >
      <WorkspaceAvatar name={name} iconUrl={iconUrl} className="size-5" />
      <span className="min-w-0 flex-1 truncate">{name}</span>
      {health === 'error' ? (
        <CloudOff aria-label={t('toast.disconnected')} className="size-4 text-destructive-text" />
      ) : (
        <Cloud
          className={cn('size-4 text-muted-foreground', health === 'checking' && 'animate-pulse opacity-50')}
        />
      )}
    </button>
  )
}
