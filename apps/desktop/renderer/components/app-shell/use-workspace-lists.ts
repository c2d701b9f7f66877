/*
 * Loads four lists of a workspace side by side and keeps them current through change events. A
 * change of workspace clears them all, starts new requests and subscriptions, and shuts out late
 * answers for the former one.
 */
import type { LabelConfig } from '@lumet/shared/labels/label-types'
import type { StatusConfig } from '@lumet/shared/statuses/status-types'
import { useSetAtom } from 'jotai'
import { useEffect, useState } from 'react'
import { skillsAtom, sourcesAtom } from '@/atoms/page-cells'

/**
 * A single shared object, so resetting an already empty state gives React the same reference.
 */
const NOTHING = { statuses: [] as StatusConfig[], labels: [] as LabelConfig[] }

/** Keeps what the workspace has beside its sessions: sources and skills in their atoms, the rest as the result. */
export function useWorkspaceLists(workspaceId: string | null) {
  const setSources = useSetAtom(sourcesAtom)
  const setSkills = useSetAtom(skillsAtom)
  const [lists, setLists] = useState(NOTHING)

  useEffect(() => {
    // Emptied before the null check, so that nothing of the former workspace stays when there is
    // no next one.
    setSources([])
    setSkills([])
    setLists(NOTHING)
    if (!workspaceId) return
    const api = window.desktopApi
    let isShown = true
    // A failure is only logged, so the other lists still arrive.
    const load = <Value>(what: string, request: Promise<Value>, show: (value: Value) => void) =>
      request.then(
        (value) => isShown && show(value),
        (error: unknown) => console.error(`[AppShell] Failed to load ${what}:`, error),
      )
    // Statuses and labels arrive in either order, so each updates the latest state and keeps the
    // other's part.
    const loadStatuses = () =>
      load('statuses', api.listStatuses(workspaceId), (statuses) => setLists((all) => ({ ...all, statuses })))
    const loadLabels = () =>
      load('labels', api.listLabels(workspaceId), (labels) => setLists((all) => ({ ...all, labels })))
    // Drops events of other workspaces and strips the id from the rest. Sources and skills come
    // with the event; statuses and labels are requested again.
    const ofThis =
      <Args extends unknown[]>(change: (...args: Args) => void) =>
      (id: string, ...args: Args) => {
        if (id === workspaceId) change(...args)
      }

    void load('sources', api.getSources(workspaceId), setSources)
    void load('skills', api.getSkills(workspaceId), setSkills)
    void loadStatuses()
    void loadLabels()
    const undos = [
      api.onSourcesChanged(ofThis(setSources)),
      api.onSkillsChanged(ofThis(setSkills)),
      api.onStatusesChanged(ofThis(() => void loadStatuses())),
      api.onLabelsChanged(ofThis(() => void loadLabels())),
    ]
    return () => {
      // Requests under way can't be called back, so their answers are ignored from here on.
      isShown = false
      undos.forEach((undo) => undo())
    }
  }, [workspaceId, setSources, setSkills])
  return lists
}
