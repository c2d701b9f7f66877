import type { LoadedSource } from '@lumet/shared/sources/source-types'
import { automationsToDeleteAtom } from '@/atoms/automations'
import { labelsAtom, sessionStatusesAtom, sourcesAtom, workspaceSettingsAtom } from '@/atoms/page-cells'
import { resourcesToSendAtom, sendToWorkspaceAtom } from '@/atoms/window-state'
import { reloadEntityIcons } from '@/lib/icons/entity-icon-cache'
import { announceSettingsChange, onSettingsChange } from '@/lib/settings-changes'
import type { Store } from './root'

/** Keeps what the workspace has beside its sessions, in the atoms of its lists. Gives back its undo. */
export function followWorkspaceLists(store: Store, workspaceId: string | null): () => void {
  store.set(sourcesAtom, [])
  store.set(sessionStatusesAtom, [])
  store.set(labelsAtom, [])
  store.set(workspaceSettingsAtom, null)
  // A dialog about them must not go on with what the next workspace has under the same name.
  store.set(sendToWorkspaceAtom, [])
  store.set(resourcesToSendAtom, null)
  store.set(automationsToDeleteAtom, [])
  if (!workspaceId) return () => {}
  const api = window.desktopApi
  let isShown = true
  let hasFailed = false
  const load = <Value>(what: string, request: Promise<Value>, show: (value: Value) => void) =>
    request.then(
      (value) => isShown && show(value),
      (error: unknown) => {
        hasFailed = true
        console.error(`[AppShell] Failed to load ${what}:`, error)
      },
    )
  const showSources = (sources: LoadedSource[]) => store.set(sourcesAtom, sources)
  const loadStatuses = () =>
    load('statuses', api.listStatuses(workspaceId), (statuses) => store.set(sessionStatusesAtom, statuses))
  const loadLabels = () =>
    load('labels', api.listLabels(workspaceId), (labels) => store.set(labelsAtom, labels))
  const ofThis =
    <Args extends unknown[]>(change: (...args: Args) => void) =>
    (id: string, ...args: Args) => {
      if (id === workspaceId) change(...args)
    }

  const loadSources = () => load('sources', api.getSources(workspaceId), showSources)
  const loadSettings = () =>
    load('settings', api.getWorkspaceSettings(workspaceId), (settings) =>
      store.set(workspaceSettingsAtom, settings),
    )
  const loadAll = () => {
    hasFailed = false
    void Promise.all([loadSources(), loadSettings(), loadStatuses(), loadLabels()])
  }
  loadAll()
  const undos = [
    // Changes may have been missed, or the line was cut while the window came here.
    api.onReconnected((isStale) => (isStale || hasFailed) && loadAll()),
    onSettingsChange('workspace', () => void loadSettings()),
    // A colleague on another machine, whose lists of modes and sources an open page would else undo.
    api.onWorkspaceSettingsChanged(
      ofThis(() => {
        void loadSettings()
        announceSettingsChange('page')
      }),
    ),
    api.onSourcesChanged(
      ofThis((sources) => {
        showSources(sources)
        reloadEntityIcons('source')
      }),
    ),
    api.onStatusesChanged(ofThis(() => void loadStatuses())),
    api.onLabelsChanged(ofThis(() => void loadLabels())),
  ]
  return () => {
    isShown = false
    undos.forEach((undo) => undo())
  }
}
