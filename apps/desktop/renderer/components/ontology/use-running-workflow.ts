/*
 * Finds the sessions in which an agent runs an ontology workflow on one database.
 * createWorkflowSessionsAtom filters the session map by name, workspace, data source and database;
 * the running and the last workflow are both derived from that list. The hooks subscribe to the
 * derived atoms, so a component follows the sessions as they change.
 */
import { atom, useAtomValue, useStore, type Atom } from 'jotai'
import { useMemo } from 'react'
import { getSessionOrderTime, type SessionMeta } from '@/atoms/session-meta'
import { sessionMetaMapAtom } from '@/atoms/sessions'
import type { Store } from '@/operations/root'
import { getWorkspaceIds } from '@/operations/session-list'

/**
 * These words are part of the session names that the filter compares, so a change here must match
 * the names given to new sessions.
 */
type Workflow = 'ontology-build' | 'ontology-generate-yaml'

interface Place {
  workspaceId: string
  dataSourceId: string
  database: string
}

/** The session in which an agent works on a database now, also where another window began it, or this one before a restart. */
export function useRunningWorkflow(
  workflow: Workflow,
  { workspaceId, dataSourceId, database }: Place,
): string | undefined {
  const store = useStore()
  // Jotai tells atoms apart by identity, so a new one on each render would mean a new subscription
  // each time. The dependencies are the single strings because callers may pass a fresh object.
  const running = useMemo(
    () => createRunningWorkflowAtom(store, workflow, { workspaceId, dataSourceId, database }),
    [store, workflow, workspaceId, dataSourceId, database],
  )
  return useAtomValue(running)
}

/** The session in which an agent worked on a database last; undefined while one is at work. */
export function useLastWorkflow(
  workflow: Workflow,
  { workspaceId, dataSourceId, database }: Place,
): string | undefined {
  const store = useStore()
  const last = useMemo(() => {
    const sessions = createWorkflowSessionsAtom(store, workflow, { workspaceId, dataSourceId, database })
    return atom((get) => {
      // Copied first, since sort would reorder the array that the atom holds.
      const found = [...get(sessions)].sort((a, b) => getSessionOrderTime(b) - getSessionOrderTime(a))
      return found.some(({ isProcessing }) => isProcessing) ? undefined : found[0]?.id
    })
  }, [store, workflow, workspaceId, dataSourceId, database])
  return useAtomValue(last)
}

export function createRunningWorkflowAtom(
  store: Store,
  workflow: Workflow,
  place: Place,
): Atom<string | undefined> {
  const sessions = createWorkflowSessionsAtom(store, workflow, place)
  // If several are at work, the first in the order of the map counts.
  return atom((get) => get(sessions).find(({ isProcessing }) => isProcessing)?.id)
}

function createWorkflowSessionsAtom(
  store: Store,
  workflow: Workflow,
  { workspaceId, dataSourceId, database }: Place,
): Atom<SessionMeta[]> {
  return atom((get) => {
    const workspaceIds = getWorkspaceIds(store, workspaceId)
    // The name must match exactly. A session without a database counts as one with an empty name.
    return [...get(sessionMetaMapAtom).values()].filter(
      (session) =>
        session.name === `Ontology: ${workflow}` &&
        workspaceIds.includes(session.workspaceId) &&
        session.dataSourceId === dataSourceId &&
        (session.database ?? '') === database,
    )
  })
}
