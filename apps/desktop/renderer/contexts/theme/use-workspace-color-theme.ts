/*
 * Tracks the colour theme of one workspace: asked for when the id changes, then updated by change
 * events or by the returned setter. Null stands for no theme of its own, and without a workspace
 * the value is reset and the setter does nothing.
 */
import { useCallback, useEffect, useState } from 'react'

/** The colour theme that the workspace has in place of the app's. */
export function useWorkspaceColorTheme(workspaceId: string | null) {
  const [colorTheme, setColorTheme] = useState<string | null>(null)

  useEffect(() => {
    const api: Partial<typeof window.desktopApi> = window.desktopApi ?? {}
    if (workspaceId === null) {
      setColorTheme(null)
      return
    }
    // An answer that arrives after the workspace was switched belongs to the old one and is
    // dropped.
    let isActive = true
    const answer = (themeId: string | null) => {
      if (isActive) setColorTheme(themeId || null)
    }
    api.getWorkspaceColorTheme?.(workspaceId).then(answer, () => answer(null))
    const unsubscribe = api.onWorkspaceThemeChange?.((change) => {
      // Events for other workspaces come through the same channel.
      if (change.workspaceId === workspaceId) setColorTheme(change.themeId)
    })
    return () => {
      isActive = false
      unsubscribe?.()
    }
  }, [workspaceId])

  const change = useCallback(
    (themeId: string | null) => {
      if (workspaceId === null) return
      const api: Partial<typeof window.desktopApi> = window.desktopApi ?? {}
      // Shown at once, without waiting for the bridge to save it.
      setColorTheme(themeId)
      void api.setWorkspaceColorTheme?.(workspaceId, themeId)
      void api.broadcastWorkspaceThemeChange?.(workspaceId, themeId)
    },
    [workspaceId],
  )

  return [colorTheme, change] as const
}
