/*
 * The common dialog for sending something to another workspace. The caller supplies the targets,
 * the texts and onSend; this keeps the chosen id and whether a send is running, and joins in icons
 * and server health by workspace id. During a send the rows, the cancel button and dismissal are
 * all blocked. A send that resolves to true closes the dialog, while false leaves it open with the
 * same target still chosen.
 */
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
import { Send } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { TargetRow } from './TargetRow'
import { TransferButton } from './TransferButton'
import { useServerHealth } from './use-server-health'
import { useWorkspaceIcons } from './use-workspace-icons'

interface TargetDialogProps {
  description: string
  targets: Workspace[]
  /** Shown in their place when there are none. */
  noTargets: string
  /** True once all has arrived. */
  onSend: (target: Workspace) => Promise<boolean>
  /** From 0 to 1, where it can be told. */
  progress?: number
  /**
   * Called on cancel, on dismissal and after a successful send, so onSend doesn't need to close
   * anything itself.
   */
  onClose: () => void
}

/** Asks to which workspace something shall be copied. It stays until that is there. */
export function TargetDialog(props: TargetDialogProps) {
  const { description, targets, noTargets, onSend, progress, onClose } = props
  const { t } = useTranslation()
  const icons = useWorkspaceIcons(targets)
  const health = useServerHealth(targets, true)
  const [targetId, setTargetId] = useState<string>()
  const [isSending, setSending] = useState(false)
  // Looked up on each render and not stored. If the chosen workspace drops out of the targets,
  // this becomes undefined and the send button is disabled, so nothing goes to a workspace that is
  // no longer listed.
  const target = targets.find(({ id }) => id === targetId)
  const send = async () => {
    if (!target) return
    setSending(true)
    // The caller has to report a failure by resolving to false, not by rejecting: the lines below,
    // which unlock the dialog, run only once this has resolved.
    const isDone = await onSend(target)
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
          <DialogDescription>{description}</DialogDescription>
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
          {targets.length === 0 && <p className="py-6 text-center text-muted-foreground">{noTargets}</p>}
        </div>
        <DialogFooter>
          <Button variant="secondary" disabled={isSending} onClick={onClose}>
            {t('common.cancel')}
          </Button>
          <TransferButton
            isSending={isSending}
            progress={progress}
            disabled={!target || health[target.id] === 'error'}
            onClick={() => void send()}
          />
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
