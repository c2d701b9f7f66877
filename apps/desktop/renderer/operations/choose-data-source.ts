import type { Session } from '@lumet/shared/sessions/session-projection'
import { toast } from 'sonner'
import { isUnsentChat, unsentChatAtomFamily } from '@/atoms/page-cells'
import { updateSessionAtom } from '@/atoms/session-writes'
import { sessionAtomFamily } from '@/atoms/sessions'
import { canChangeSetting, watchServer } from './leave-server'
import type { Root } from './root'

/** From its next message on, a chat's agent queries this one. */
export async function chooseDataSource(
  { api, store }: Pick<Root, 'api' | 'store'>,
  workspaceId: string,
  sessionId: string,
  id: string,
): Promise<void> {
  if (isUnsentChat(sessionId)) {
    store.set(unsentChatAtomFamily(sessionId), (old) => ({
      ...old,
      createOptions: { ...old.createOptions, dataSourceId: id },
    }))
    return
  }
  const former = store.get(sessionAtomFamily(sessionId))
  if (id === former?.dataSourceId) return
  if (!canChangeSetting({ store })) return
  const isHere = watchServer({ store })
  const show = (place: Pick<Session, 'dataSourceId' | 'database'>) =>
    store.set(updateSessionAtom, sessionId, (session) => session && { ...session, ...place })
  // The other one may have no such database.
  show({ dataSourceId: id, database: undefined })
  try {
    await api.setSessionDataSource(workspaceId, sessionId, id)
  } catch (error) {
    // The engine may take it only with the next turn, and another choice may hold by now: the record tells.
    const getRecorded = api.getSessionDataSource(sessionId)
    const now = (await getRecorded.catch(() => former?.dataSourceId)) ?? undefined
    if (now === id || !isHere()) return
    toast.error((error as Error).message)
    show({ dataSourceId: now, database: now === former?.dataSourceId ? former?.database : undefined })
  }
}
