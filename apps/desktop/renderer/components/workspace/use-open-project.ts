import type { SettingsSubpage } from '@lumet/shared/config/menus/settings-pages'
import { useStore } from 'jotai'
import { useMemo } from 'react'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { dispatchFocusInputEvent } from '@/lib/focus-input-events'
import { navigate, routes } from '@/navigation/navigate'

/** Goes to a chat or the settings of any workspace; the window switches to the workspace when it shows another. */
export function useOpenProject() {
  const store = useStore()
  const { onSelectWorkspace } = useAppShellContext()
  return useMemo(() => {
    const isShown = (workspaceId: string) => store.get(windowWorkspaceIdAtom) === workspaceId
    return {
      openSession: async (workspaceId: string, sessionId: string): Promise<void> => {
        const route = routes.view.allSessions(sessionId)
        if (isShown(workspaceId)) navigate(route)
        else await onSelectWorkspace(workspaceId, false, { route, suppressSessionListLoading: true })
        if (isShown(workspaceId)) requestAnimationFrame(() => dispatchFocusInputEvent({ sessionId }))
      },
      openSettings: async (workspaceId: string, page: SettingsSubpage): Promise<void> => {
        const route = routes.view.settings(page)
        if (isShown(workspaceId)) navigate(route)
        else await onSelectWorkspace(workspaceId, false, { route })
      },
      startSession: async (workspaceId: string): Promise<void> => {
        if (!isShown(workspaceId)) await onSelectWorkspace(workspaceId)
        if (!isShown(workspaceId)) return
        navigate(routes.action.newSession())
        requestAnimationFrame(() => dispatchFocusInputEvent())
      },
    }
  }, [store, onSelectWorkspace])
}
