import { i18n } from '@lumet/shared/i18n/setup'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { toast } from 'sonner'
import { windowWorkspaceAtom } from '@/atoms/window-state'
import type { Root } from './root'

const NOTICE_ID = 'not-on-server'

/** A server that runs without its data lists no sessions, which would look as if all chats were lost. */
export async function sayIfNotOnServer({ api, store }: Root, sessions: Session[]): Promise<void> {
  const { name, remoteServer } = store.get(windowWorkspaceAtom) ?? {}
  if (!remoteServer) return
  if (sessions.length > 0) return void toast.dismiss(NOTICE_ID)
  const { url, token, remoteWorkspaceId } = remoteServer
  const { ok, remoteWorkspaces = [] } = await api.testRemoteConnection(url, token)
  if (!ok || remoteWorkspaces.some(({ id }) => id === remoteWorkspaceId)) return
  toast.error(i18n.t('workspace.notOnServer', { name }), { id: NOTICE_ID, duration: 30_000 })
}
