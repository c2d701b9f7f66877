import type { SettingsSubpage } from '@lumet/shared/config/menus/settings-pages'
import { useStore } from 'jotai'
import { useMemo } from 'react'
import { collapseSessionNavigatorForProjectDraftAtom } from '@/atoms/project-tree'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { dispatchFocusInputEvent } from '@/lib/focus/focus-input-events'
import type { ViewRoute } from '@/navigation/compound-route'
import { navigate, routes } from '@/navigation/navigate'
import { focusedPanelRouteAtom } from '@/navigation/panel-stack'

/** Goes to a chat or the settings of any workspace; the window switches to the workspace when it shows another. */
export function useOpenProject() {
  const store = useStore()
  const { onSelectWorkspace } = useAppShellContext()
  return useMemo(() => {
    const isShown = (workspaceId: string) => store.get(windowWorkspaceIdAtom) === workspaceId
    const open = async (workspaceId: string, route: ViewRoute, options: object = {}): Promise<void> => {
      const isHere = isShown(workspaceId)
      store.set(collapseSessionNavigatorForProjectDraftAtom, false)
      if (isHere) navigate(route)
      // Also when it is shown: the window may be on its way elsewhere, and the latest click counts.
      await onSelectWorkspace(workspaceId, false, isHere ? options : { route, ...options })
    }
    return {
      openSession: async (workspaceId: string, sessionId: string): Promise<void> => {
        const options = { suppressSessionListLoading: true }
        await open(workspaceId, routes.view.allSessions(sessionId), options)
        if (isShown(workspaceId)) requestAnimationFrame(() => dispatchFocusInputEvent({ sessionId }))
      },
      openSettings: (workspaceId: string, page: SettingsSubpage) =>
        open(workspaceId, routes.view.settings(page)),
      startSession: async (workspaceId: string): Promise<void> => {
        const route = routes.view.allSessions()
        const isHere = isShown(workspaceId)
        await onSelectWorkspace(workspaceId, false, isHere ? {} : { route })
        // On the way, the user may have asked for something else, as by a click on a notification.
        const isNewest = isHere || store.get(focusedPanelRouteAtom) === route
        if (!isShown(workspaceId) || !isNewest) return
        store.set(collapseSessionNavigatorForProjectDraftAtom, true)
        navigate(routes.action.newSession())
        requestAnimationFrame(() => dispatchFocusInputEvent())
      },
    }
  }, [store, onSelectWorkspace])
}
