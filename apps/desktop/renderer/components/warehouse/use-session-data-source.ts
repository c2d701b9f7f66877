import type { Session } from '@lumet/shared/sessions/session-projection'
import { useSetAtom, useStore } from 'jotai'
import { toast } from 'sonner'
import { isUnsentChat, unsentChatAtomFamily } from '@/atoms/page-cells'
import { updateSessionAtom } from '@/atoms/session-writes'
import { sessionAtomFamily } from '@/atoms/sessions'
import { useBoundDataSource } from '@/hooks/use-bound-data-source'
import { useSessionField } from '@/hooks/use-session-field'

/** The data source that a session's agent queries, and how to choose another one. */
export function useSessionDataSource(workspaceId: string, sessionId: string) {
  const store = useStore()
  const setDraft = useSetAtom(unsentChatAtomFamily(sessionId))
  const bound = useBoundDataSource(workspaceId)
  const effectiveId = useSessionField(sessionId, 'dataSourceId') ?? bound?.id

  async function choose(id: string): Promise<void> {
    if (isUnsentChat(sessionId)) {
      setDraft((old) => ({ ...old, createOptions: { ...old.createOptions, dataSourceId: id } }))
      return
    }
    const former = store.get(sessionAtomFamily(sessionId))
    if (id === former?.dataSourceId) return
    const show = (place: Pick<Session, 'dataSourceId' | 'database'>) =>
      store.set(updateSessionAtom, sessionId, (session) => session && { ...session, ...place })
    // The other one may have no such database.
    show({ dataSourceId: id, database: undefined })
    try {
      await window.desktopApi.setSessionDataSource(workspaceId, sessionId, id)
    } catch (error) {
      // The engine may take it only with the next turn, and another choice may hold by now: the record tells.
      const getRecorded = window.desktopApi.getSessionDataSource(sessionId)
      const now = (await getRecorded.catch(() => former?.dataSourceId)) ?? undefined
      if (now === id) return
      toast.error((error as Error).message)
      show({ dataSourceId: now, database: now === former?.dataSourceId ? former?.database : undefined })
    }
  }

  return {
    effectiveId,
    /** A distant server has not said yet which one it is. */
    isAwaited: !effectiveId && bound === undefined,
    /** The workspace's, when the session has another one. */
    usual: bound && effectiveId && bound.id !== effectiveId ? bound : undefined,
    choose,
  }
}
