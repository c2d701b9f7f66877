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
import { windowWorkspaceAtom, workspacesAtom, type ResourcesToSend } from '@/atoms/window-state'
import { sendResources } from './send-resources'
import { TargetRow } from './TargetRow'
import { useServerHealth } from './use-server-health'
import { useWorkspaceIcons } from './use-workspace-icons'

export interface SendResourceToWorkspaceDialogProps {
  resources: ResourcesToSend
  onClose: () => void
}

/** Asks to which workspace sources, skills or automations shall be copied. It stays until they are there. */
export function SendResourceToWorkspaceDialog({ resources, onClose }: SendResourceToWorkspaceDialogProps) {
  const { t } = useTranslation()
  const shown = useAtomValue(windowWorkspaceAtom)
  const targets = useAtomValue(workspacesAtom).filter(({ id }) => id !== shown?.id)
  const icons = useWorkspaceIcons(targets)
  const health = useServerHealth(targets, true)
  const [targetId, setTargetId] = useState<string>()
  const [isSending, setSending] = useState(false)
  const target = targets.find(({ id }) => id === targetId)
  const send = async () => {
    if (!target || !shown) return
    setSending(true)
    const isDone = await sendResources(resources, shown, target)
    setSending(false)
    if (isDone) onClose()
  }

  return (
    <Dialog open onOpenChange={(isOpen) => !isOpen && !isSending && onClose()}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle className="flex items-center gap-2">
            <Send className="size-4.5 shrink-0" /> {t('sendToWorkspace.title')}
          </DialogTitle>
          <DialogDescription>{t('sendResources.description', { what: resources.label })}</DialogDescription>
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
            <p className="py-6 text-center text-muted-foreground">{t('sendResources.noTargets')}</p>
          )}
        </div>
        <DialogFooter>
          <Button variant="secondary" disabled={isSending} onClick={onClose}>
            {t('common.cancel')}
          </Button>
          <Button
            disabled={!target || isSending || health[target.id] === 'error'}
            onClick={() => void send()}
          >
            {t(isSending ? 'sendToWorkspace.sendingNow' : 'sendToWorkspace.send')}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
