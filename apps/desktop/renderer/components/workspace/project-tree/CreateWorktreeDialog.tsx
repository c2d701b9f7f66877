/*
 * Asks for a branch name and has the desktop API create a permanent worktree of the source
 * workspace. A submit runs through create, which locks the form, reports the result as a toast and
 * hands the new workspace to onCreated. The dialog never closes itself after a success: its owner
 * has to take it away in onCreated.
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
import { Input } from '@lumet/ui/controls/Input'
import { useState, type FormEvent } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { sayWhyNot } from '@/operations/say-why-not'

interface CreateWorktreeDialogProps {
  source: Workspace
  onCreated: (workspace: Workspace) => void
  onClose: () => void
}

/** Makes a workspace of a branch of its own. The dialog stays when that fails. */
export function CreateWorktreeDialog({ source, onCreated, onClose }: CreateWorktreeDialogProps) {
  const { t } = useTranslation()
  // Just the first proposal: a source named 'Sales' gives 'Sales_2', and a blank name gives
  // 'worktree_2'. Later changes to source do not reach the field.
  const [text, setText] = useState(`${source.name.trim() || 'worktree'}_2`)
  const [isCreating, setCreating] = useState(false)
  // Blanks alone come out as an empty text, which disables the button and stops create.
  const branch = text.trim()

  async function create(event: FormEvent): Promise<void> {
    // Otherwise the browser would submit the form itself and load the page anew.
    event.preventDefault()
    if (!branch || isCreating) return
    setCreating(true)
    try {
      const workspace = await window.desktopApi.createPermanentWorktree(source.id, branch)
      toast.success(t('toast.createdWorktreeWorkspace', { name: workspace.name }))
      onCreated(workspace)
    } catch (error) {
      sayWhyNot(error, 'toast.failedToCreateWorktreeWorkspace')
      // Unlocked after a failure alone, so the typed name can be corrected. After a success the
      // form stays locked until the owner removes it, which rules out a second worktree from
      // another press.
      setCreating(false)
    }
  }

  // While the request runs, closing by other means than the disabled cancel button is ignored too.
  // The last button has no type, which makes it the form's submit button.
  return (
    <Dialog open onOpenChange={(isOpen) => !isOpen && !isCreating && onClose()}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>{t('workspace.createWorktreeDialogTitle')}</DialogTitle>
          <DialogDescription>{t('workspace.createWorktreeDialogDescription')}</DialogDescription>
        </DialogHeader>
        <form className="flex flex-col gap-4" onSubmit={(event) => void create(event)}>
          <Input
            autoFocus
            disabled={isCreating}
            aria-label={t('workspace.branchNameLabel')}
            placeholder={t('workspace.branchNamePlaceholder')}
            value={text}
            onChange={(event) => setText(event.target.value)}
          />
          <DialogFooter>
            <Button type="button" variant="secondary" disabled={isCreating} onClick={onClose}>
              {t('common.cancel')}
            </Button>
            <Button disabled={!branch || isCreating}>
              {t(isCreating ? 'workspace.creating' : 'common.create')}
            </Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  )
}
