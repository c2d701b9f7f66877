import type { Session } from '@lumet/shared/sessions/session-projection'
import { sessionFromMeta } from '@/atoms/session-meta'
import { workspaceSessionsAtom } from '@/atoms/sessions'
import { isOnWindowServer, windowWorkspaceAtom, workspacesAtom } from '@/atoms/window-state'
import type { Store } from './root'

/** A session that is known by its list record only. Another server's may have the same id, and is not meant. */
export function findListedSession(store: Store, id: string): Session | undefined {
  const shown = store.get(windowWorkspaceAtom)
  const lists = store.get(workspaceSessionsAtom)
  for (const workspace of store.get(workspacesAtom)) {
    const meta = isOnWindowServer(shown, workspace) && lists.get(workspace.id)?.sessionMetaMap.get(id)
    if (meta) return sessionFromMeta(meta, workspace.name)
  }
  return undefined
}
