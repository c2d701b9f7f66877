import type { RequestContext } from '@lumet/shared/protocol/rpc-contracts'
import type { HandlerDeps } from '../handler-deps'

type Deps = Pick<HandlerDeps, 'sessionManager' | 'windowManager'>

/** The windows of other machines that show a session, by client; nobody else tells when they are gone. */
const viewers = new Map<string, Deps & { workspaceId: string }>()

export function noteRemoteViewer(deps: Deps, caller: RequestContext, workspaceId: string): void {
  if (deps.windowManager?.isOwnWindow(caller)) return
  if (viewers.get(caller.clientId)?.workspaceId !== workspaceId) endRemoteViewing(caller.clientId)
  viewers.set(caller.clientId, { ...deps, workspaceId })
}

/** From now on the workspace's answers are unread, unless another window shows them. */
export function endRemoteViewing(clientId: string): void {
  const viewer = viewers.get(clientId)
  if (!viewer) return
  viewers.delete(clientId)
  const { sessionManager, windowManager, workspaceId } = viewer
  const isShown =
    [...viewers.values()].some((other) => other.workspaceId === workspaceId) ||
    !!windowManager?.getAllWindowsForWorkspace(workspaceId).length
  if (!isShown) sessionManager.clearActiveViewingSession(workspaceId)
}
