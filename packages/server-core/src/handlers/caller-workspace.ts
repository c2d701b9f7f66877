import type { RequestContext } from '@lumet/shared/protocol/rpc-contracts'
import type { HandlerDeps } from './handler-deps'

/**
 * The workspace of the calling window. The connection's own comes first: a window of another machine also sends a
 * window id, which means nothing here.
 */
export function getCallerWorkspaceId(
  { workspaceId, webContentsId }: RequestContext,
  { windowManager }: HandlerDeps,
): string | undefined {
  if (workspaceId) return workspaceId
  if (webContentsId === null) return undefined
  return windowManager?.getWorkspaceForWindow(webContentsId) ?? undefined
}
