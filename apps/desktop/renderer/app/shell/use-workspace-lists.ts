/*
 * Loads a workspace's sources, statuses, labels and settings side by side, and keeps them current
 * while that workspace is shown. A change of workspace empties everything first, then starts the
 * requests and subscribes to changes. Pushed sources are stored as they come, whereas a change of
 * statuses or labels only triggers a new request.
 */
import type { LabelConfig } from '@lumet/shared/labels/label-types'
import type { PermissionMode } from '@lumet/shared/dadud/permission-mode'
import type { StatusConfig } from '@lumet/shared/statuses/status-types'
import { useSetAtom } from 'jotai'
import { useEffect, useState } from 'react'
import { sourcesAtom } from '@/atoms/page-cells'

interface WorkspaceLists {
  statuses: StatusConfig[]
  labels: LabelConfig[]
  /** The permission modes through which Shift+Tab goes. */
  enabledModes?: PermissionMode[]
}

/**
 * Being one shared object, it lets React skip the redraw when the lists are already empty.
 */
const NOTHING: WorkspaceLists = { statuses: [], labels: [] }

/** Keeps what the workspace has beside its sessions: sources in their atom, the rest as the result. */
export function useWorkspaceLists(workspaceId: string | null) {
  const setSources = useSetAtom(sourcesAtom)
  const [lists, setLists] = useState(NOTHING)

  useEffect(() => {
    setSources([])
    setLists(NOTHING)
    if (!workspaceId) return
    const api = window.desktopApi
    // Each run of the effect has its own flag. Once the cleanup clears it, an answer that arrives
    // late for the previous workspace is dropped instead of overwriting the new one's lists.
    let isShown = true
    // A failed request is logged and leaves its list as it was; the other requests carry on, and
    // the returned promise doesn't reject.
    const load = <Value>(what: string, request: Promise<Value>, show: (value: Value) => void) =>
      request.then(
        (value) => isShown && show(value),
        (error: unknown) => console.error(`[AppShell] Failed to load ${what}:`, error),
      )
    const loadStatuses = () =>
      load('statuses', api.listStatuses(workspaceId), (statuses) => setLists((all) => ({ ...all, statuses })))
    const loadLabels = () =>
      load('labels', api.listLabels(workspaceId), (labels) => setLists((all) => ({ ...all, labels })))
    // Change events carry a workspace id first. This wrapper lets through only those for the shown
    // workspace and strips the id, so `setSources` can be passed directly.
    const ofThis =
      <Args extends unknown[]>(change: (...args: Args) => void) =>
      (id: string, ...args: Args) => {
        if (id === workspaceId) change(...args)
      }

    void load('sources', api.getSources(workspaceId), setSources)
    void load('settings', api.getWorkspaceSettings(workspaceId), (settings) =>
      setLists((all) => ({ ...all, enabledModes: settings?.cyclablePermissionModes })),
    )
    void loadStatuses()
    void loadLabels()
    const undos = [
      api.onSourcesChanged(ofThis(setSources)),
      api.onStatusesChanged(ofThis(() => void loadStatuses())),
      api.onLabelsChanged(ofThis(() => void loadLabels())),
    ]
    return () => {
      isShown = false
      undos.forEach((undo) => undo())
    }
  }, [workspaceId, setSources])
  return lists
}
