import { useStore } from 'jotai'
import { useBoundDataSource } from '@/hooks/use-bound-data-source'
import { useSessionField } from '@/hooks/use-session-field'
import { chooseDataSource } from '@/operations/choose-data-source'

/** The data source that a session's agent queries, and how to choose another one. */
export function useSessionDataSource(workspaceId: string, sessionId: string) {
  const store = useStore()
  const bound = useBoundDataSource(workspaceId)
  const effectiveId = useSessionField(sessionId, 'dataSourceId') ?? bound?.id
  return {
    effectiveId,
    /** A distant server has not said yet which one it is. */
    isAwaited: !effectiveId && bound === undefined,
    /** The workspace's, when the session has another one. */
    usual: bound && effectiveId && bound.id !== effectiveId ? bound : undefined,
    choose: (id: string) => chooseDataSource({ api: window.desktopApi, store }, workspaceId, sessionId, id),
  }
}
