/*
 * Declares the typed calls for windows and for testing a remote connection, with one push among
 * them. A close request arrives as that push and names its source. The answer goes back in one of
 * two separate calls, confirm or cancel, neither of which takes an argument.
 */
import type { RemoteConnectionTestResult } from '../app-requests'
import { localCall, localPush } from '../contract'

export const WORKSPACE_GUI = {
  testRemoteConnection:
    localCall<(url: string, token: string) => Promise<RemoteConnectionTestResult>>('remote:testConnection'),
  openWorkspace: localCall<(workspaceId: string) => Promise<void>>('window:openWorkspace'),
  openSessionInNewWindow: localCall<(workspaceId: string, sessionId: string) => Promise<void>>(
    'window:openSessionInNewWindow',
  ),
  closeWindow: localCall<() => Promise<void>>('window:close'),
  onCloseRequested: localPush<[request: { source: string }]>('window:closeRequested'),
  confirmCloseWindow: localCall<() => Promise<void>>('window:confirmClose'),
  cancelCloseWindow: localCall<() => Promise<void>>('window:cancelClose'),
  setTrafficLightsVisible: localCall<(visible: boolean) => Promise<void>>('window:setTrafficLights'),
}
