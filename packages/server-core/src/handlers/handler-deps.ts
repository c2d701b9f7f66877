import type { MessagingRegistry } from '@lumet/messaging-gateway/registry/messaging-registry'
import type { RequestContext } from '@lumet/shared/protocol/rpc-contracts'
import type { PlatformServices } from '../runtime/platform-services'
import type { ModelRefreshService } from '../services/models/model-refresh-service'
import type { SessionOperations } from '../sessions/session-operations'

/** What handlers use of the windows; only a desktop host has any. */
export interface HandlerWindowManager {
  /** Whether a call comes from a window of this machine. Clients of other machines send window ids, too. */
  isOwnWindow(caller: RequestContext): boolean
  getWorkspaceForWindow(webContentsId: number): string | null | undefined
  getAllWindowsForWorkspace(workspaceId: string): unknown[]
  /** False for a window that it doesn't manage. */
  updateWindowWorkspace(webContentsId: number, workspaceId: string): boolean
}

/** What every handler family receives. */
export interface HandlerDeps {
  sessionManager: SessionOperations
  platform: PlatformServices
  models: ModelRefreshService
  messaging?: MessagingRegistry
  windowManager?: HandlerWindowManager
  /** Lets the app's pages use the microphone, or no longer. */
  allowMicrophone?: (on: boolean) => void
}

/** What only the server-info family receives. */
export interface ServerHandlerContext {
  getConnectedClientCount(): number
  serverId: string
  startedAt: number
}
