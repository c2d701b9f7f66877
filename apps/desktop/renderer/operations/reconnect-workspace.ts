/*
 * Moves a workspace to a changed remote server and waits for the connection. The new address is
 * saved and the workspaces refreshed before any switch, and the sessions are loaded only once the
 * transport reports that it is connected.
 */
import type { RemoteServerConfig } from '@lumet/shared/config/workspaces/workspace-types'
import type { TransportConnectionState } from '@lumet/shared/protocol/connection-state'
import { windowWorkspaceIdAtom } from '@/atoms/window-state'
import type { DesktopApi } from '../../transport/desktop-api'
import type { Root } from './root'
import { loadSessionsFromServer } from './session-list'
import { handleRefreshWorkspaces } from './start-up'
import { handleSelectWorkspace } from './switch-workspace'

/** Gives a workspace of another server that server's new address and token, and shows it once it is connected. */
export async function reconnectWorkspace(
  root: Root,
  workspaceId: string,
  server: RemoteServerConfig,
): Promise<void> {
  const { api, store } = root
  await api.updateWorkspaceRemoteServer(workspaceId, server)
  await handleRefreshWorkspaces(root)
  // Noted before the switch, because the step after the wait depends on what was shown until now.
  const isShown = store.get(windowWorkspaceIdAtom) === workspaceId
  // The present connection would keep the old address and token: a switch to the same workspace makes a new one.
  if (isShown) await api.switchWorkspace(workspaceId)
  else await handleSelectWorkspace(root, workspaceId)
  await waitForTransportConnected(api)
  // Not awaited: the caller goes on as soon as the connection stands, while the list still loads.
  if (isShown) void loadSessionsFromServer(root)
}

type Connection = Pick<DesktopApi, 'getTransportConnectionState' | 'onTransportConnectionStateChanged'>

/**
 * Resolves at once if already connected; otherwise rejects on a reported failure or after
 * `timeoutMs`.
 */
export async function waitForTransportConnected(api: Connection, timeoutMs = 12_000): Promise<void> {
  if ((await api.getTransportConnectionState()).status === 'connected') return
  // Does nothing until the subscription replaces it, so `finally` can call it in any case.
  let stop = () => {}
  let timer: ReturnType<typeof setTimeout> | undefined
  try {
    await new Promise<void>((resolve, reject) => {
      timer = setTimeout(
        () => reject(new Error(`Timed out waiting for workspace connection after ${timeoutMs}ms`)),
        timeoutMs,
      )
      // Other states, such as a connection still being made, leave the promise open until the
      // timeout.
      stop = api.onTransportConnectionStateChanged((state) => {
        if (state.status === 'connected') resolve()
        if (state.status === 'failed') reject(new Error(describeFailure(state)))
      })
    })
  } finally {
    clearTimeout(timer)
    stop()
  }
}

/**
 * An error message wins over a close code: code 1006 with reason 'gone' gives "Connection closed
 * (1006) (gone)" only without one.
 */
function describeFailure({ lastError, lastClose }: TransportConnectionState): string {
  if (lastError?.message) return lastError.message
  if (lastClose?.code === undefined) return 'Connection failed'
  return `Connection closed (${lastClose.code})${lastClose.reason ? ` (${lastClose.reason})` : ''}`
}
