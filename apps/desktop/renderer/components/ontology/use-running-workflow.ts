import { atom, useAtomValue, useStore, type Atom } from 'jotai'
import { useMemo } from 'react'
import { sessionMetaMapAtom } from '@/atoms/sessions'
import type { Store } from '@/operations/root'
import { getWorkspaceIds } from '@/operations/session-list'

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
  const running = useMemo(
    () => createRunningWorkflowAtom(store, workflow, { workspaceId, dataSourceId, database }),
    [store, workflow, workspaceId, dataSourceId, database],
  )
  return useAtomValue(running)
}

export function createRunningWorkflowAtom(
  store: Store,
  workflow: Workflow,
  { workspaceId, dataSourceId, database }: Place,
): Atom<string | undefined> {
  return atom((get) => {
    const workspaceIds = getWorkspaceIds(store, workspaceId)
    const found = [...get(sessionMetaMapAtom).values()].find(
      (session) =>
        session.isProcessing &&
        session.name === `Ontology: ${workflow}` &&
        workspaceIds.includes(session.workspaceId) &&
        session.dataSourceId === dataSourceId &&
        (session.database ?? '') === database,
    )
    return found?.id
  })
}
