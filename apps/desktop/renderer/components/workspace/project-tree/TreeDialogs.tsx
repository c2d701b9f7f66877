/*
 * Turns a request from the tree into the dialog that fits it. The owner holds the TreeDialog
 * value, and each dialog ends by calling onClose, upon which the owner is to clear it. Renaming
 * and removing a workspace have small components here that join a general dialog to the call
 * behind it; the other kinds go to dialogs from elsewhere.
 */
import { errorText } from '@lumet/core/error-text'
import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import type { SessionMeta } from '@/atoms/session-meta'
import { RenameSessionDialog } from '@/components/session-list/RenameSessionDialog'
import { ConfirmDialog } from '@/components/ui/ConfirmDialog'
import { RenameDialog } from '@/components/ui/RenameDialog'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { announceSettingsChange } from '@/lib/settings-changes'
import { AddWorkspaceScreen } from '../AddWorkspaceScreen'
import { useRemoveWorkspace } from '../use-remove-workspace'
import { CreateWorktreeDialog } from './CreateWorktreeDialog'

/** What was asked for in the tree, and of which workspace or session. */
export type TreeDialog =
  | { kind: 'add' }
  | { kind: 'rename' | 'worktree' | 'remove'; workspace: Workspace }
  | { kind: 'renameSession'; session: SessionMeta }

export function TreeDialogs({ dialog, onClose }: { dialog: TreeDialog; onClose: () => void }) {
  const { onRefreshWorkspaces, onSelectWorkspace } = useAppShellContext()
  // The kind narrows the union, so dialog.session can be read under 'renameSession' alone and
  // dialog.workspace under the three kinds that carry it. A new kind needs a case here.
  switch (dialog.kind) {
    case 'add':
      return <AddWorkspaceScreen onClose={onClose} />
    case 'rename':
      return <RenameWorkspace workspace={dialog.workspace} onClose={onClose} />
    case 'remove':
      return <RemoveWorkspace workspace={dialog.workspace} onClose={onClose} />
    case 'renameSession':
      return <RenameSessionDialog session={dialog.session} onClose={onClose} />
    case 'worktree':
      return (
        <CreateWorktreeDialog
          source={dialog.workspace}
          onClose={onClose}
          onCreated={({ id }) => {
            // CreateWorktreeDialog leaves its closing to this callback. The list is then
            // refreshed, as the new workspace is not in it yet, and the window is sent to the new
            // one without waiting for that refresh.
            onClose()
            onRefreshWorkspaces?.()
            void onSelectWorkspace(id)
          }}
        />
      )
  }
}

function RenameWorkspace({ workspace, onClose }: { workspace: Workspace; onClose: () => void }) {
  const { t } = useTranslation()
  const { onRefreshWorkspaces } = useAppShellContext()
  // Catches its own errors, which is why the caller can drop the promise. The refresh and the
  // announcement come after the await, so a failed save triggers neither.
  async function rename(name: string): Promise<void> {
    try {
      await window.desktopApi.updateWorkspaceSetting(workspace.id, 'name', name)
      onRefreshWorkspaces?.()
      announceSettingsChange('page')
    } catch (error) {
      toast.error(t('toast.failedToSaveSetting', { setting: t('common.rename') }), {
        description: errorText(error),
      })
    }
  }
  return (
    <RenameDialog
      title={t('settings.workspace.renameWorkspace')}
      placeholder={t('settings.workspace.enterWorkspaceName')}
      value={workspace.name}
      onSubmit={(name) => void rename(name)}
      onClose={onClose}
    />
  )
}

/**
 * Asks first and removes on confirmation.
 */
function RemoveWorkspace({ workspace, onClose }: { workspace: Workspace; onClose: () => void }) {
  const { t } = useTranslation()
  const remove = useRemoveWorkspace()
  return (
    <ConfirmDialog
      open
      question={t('workspace.removeQuestion', { name: workspace.name })}
      action={t('common.remove')}
      onConfirm={() => {
        // Closing takes this component away while the removal is still running, so nothing that
        // follows may count on its state.
        onClose()
        void remove(workspace)
      }}
      onCancel={onClose}
    />
  )
}
