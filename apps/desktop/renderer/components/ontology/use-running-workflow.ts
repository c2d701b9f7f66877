import { atom, useAtomValue } from 'jotai'
import { useMemo } from 'react'
import { sessionMetaMapAtom } from '@/atoms/sessions'

interface Place {
  workspaceId: string
  dataSourceId: string
  database: string
}

/** The session in which an agent works on a database now, also where another window began it, or this one before a restart. */
export function useRunningWorkflow(
  workflow: 'ontology-build' | 'ontology-generate-yaml',
  { workspaceId, dataSourceId, database }: Place,
): string | undefined {
  const running = useMemo(
    () =>
      atom((get) => {
        const found = [...get(sessionMetaMapAtom).values()].find(
          (session) =>
            session.isProcessing &&
            session.name === `Ontology: ${workflow}` &&
            session.workspaceId === workspaceId &&
            session.dataSourceId === dataSourceId &&
            session.database === database,
        )
        return found?.id
      }),
    [workflow, workspaceId, dataSourceId, database],
  )
  return useAtomValue(running)
}
