/*
 * Asks the desktop API to remove a workspace, shows the outcome in a toast, and moves the window
 * on when it was showing that very workspace. The list is fetched only after the removal, so the
 * choice of the next workspace rests on what is left then.
 */
import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import { useStore } from 'jotai'
import { useCallback } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { sayWhyNot } from '@/operations/say-why-not'

/** Takes a workspace out of the app. A window that showed it goes on with the first that is left. */
export function useRemoveWorkspace(): (workspace: Workspace) => Promise<void> {
  const { t } = useTranslation()
  const store = useStore()
  const { onSelectWorkspace, onRefreshWorkspaces } = useAppShellContext()
  return useCallback(
    async ({ id, name }) => {
      const api = window.desktopApi
      try {
        if (!(await api.removeWorkspace(id))) return void toast.error(t('toast.failedToRemoveWorkspace'))
        toast.success(t('toast.removedWorkspace', { name }), { id: `removed:${id}` })
        if (store.get(windowWorkspaceIdAtom) === id) {
          const [first] = await api.getWorkspaces()
          // With an empty list nothing is selected, yet the refresh below still runs. The
          // selection is awaited, so a rejection from it lands in the catch.
          if (first) await onSelectWorkspace(first.id)
        }
        onRefreshWorkspaces?.()
      } catch (error) {
        sayWhyNot(error, 'toast.failedToRemoveWorkspace')
      }
    },
    [t, store, onSelectWorkspace, onRefreshWorkspaces],
  )
}
