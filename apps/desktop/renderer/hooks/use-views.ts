/*
 * Loads the views of a workspace, again whenever its labels change, and compiles them once per
 * loaded list, so that testing many sessions does not compile anew.
 */
import { buildViewContext, compileAllViews, evaluateViews } from '@lumet/shared/views/view-evaluation'
import type { ViewConfig } from '@lumet/shared/views/view-types'
import { useEffect, useMemo, useState } from 'react'
import type { SessionMeta } from '@/atoms/session-meta'

const NONE: ViewConfig[] = []

/** The saved views of a workspace, and to which of them a session belongs. */
export function useViews(workspaceId: string | null) {
  const [loaded, setLoaded] = useState({ workspaceId, views: NONE })
  useEffect(() => {
    if (!workspaceId) return
    let request = 0
    const load = async () => {
      // Numbers the loads: if the second starts before the first has answered, the first's answer
      // no longer matches and is dropped.
      const current = ++request
      try {
        const views = await window.desktopApi.listViews(workspaceId)
        if (current === request) setLoaded({ workspaceId, views })
      } catch (error) {
        console.error('Failed to load the views:', error)
      }
    }
    void load()
    // It also tells of changed views.
    const undo = window.desktopApi.onLabelsChanged((id) => {
      if (id === workspaceId) void load()
    })
    return () => {
      // No load ever has this number, so one still under way cannot write after the cleanup.
      request = -1
      undo()
    }
  }, [workspaceId])

  // Right after a switch the state still holds the former workspace's views, which must not show
  // under the new one.
  const viewConfigs = loaded.workspaceId === workspaceId ? loaded.views : NONE
  return useMemo(() => {
    const compiled = compileAllViews(viewConfigs)
    const evaluateSession = (session: SessionMeta) => evaluateViews(buildViewContext(session), compiled)
    return { viewConfigs, evaluateSession }
  }, [viewConfigs])
}
