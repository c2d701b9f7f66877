/*
 * Flips the pinned flag of a workspace and tells the outcome in a toast. The way to store it
 * depends on where the server runs; an answer of false and a thrown error both end in the same
 * failure message. No local state changes, so the list is refreshed after a success.
 */
import { errorText } from '@lumet/core/error-text'
import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { useAppShellContext } from '@/contexts/app-shell-context'

/** Moves a workspace to the pinned ones, or back. */
export function usePinWorkspace(): (workspace: Workspace) => Promise<void> {
  const { t } = useTranslation()
  const { onRefreshWorkspaces } = useAppShellContext()
  return async ({ id, name, pinned }) => {
    const fail = (description?: string) => {
      const setting = t(pinned ? 'workspace.unpinWorkspace' : 'workspace.pinWorkspace')
      toast.error(t('toast.failedToSaveSetting', { setting }), { description })
    }
    const api = window.desktopApi
    try {
      // An app that runs no server has no workspaces of its own.
      if (api.isServerElsewhere()) await api.updateWorkspaceSetting(id, 'pinned', !pinned)
      else if (!(await api.setWorkspacePinned(id, !pinned))) return fail()
      // The flag is the one from before the change: true means the workspace was just unpinned.
      toast.success(t(pinned ? 'toast.unpinnedWorkspace' : 'toast.pinnedWorkspace', { name }))
      onRefreshWorkspaces?.()
    } catch (error) {
      fail(errorText(error))
    }
  }
}
