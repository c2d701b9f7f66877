import type { RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import type { HandlerDeps, ServerHandlerContext } from './handler-deps'
import { registerAuthHandlers } from './rpc/auth'
import { registerTavrelDataSourcesHandlers } from './rpc/data-sources'
import { registerFilesHandlers } from './rpc/files'
import { registerLabelsHandlers } from './rpc/labels'
import { registerLlmConnectionsHandlers } from './rpc/llm-connections'
import { registerOnboardingHandlers } from './rpc/onboarding'
import { registerResourcesHandlers } from './rpc/resources'
import { registerServerHandlers } from './rpc/server-info'
import { registerSessionsHandlers } from './rpc/sessions'
import { registerSettingsHandlers } from './rpc/settings'
import { registerStatusesHandlers } from './rpc/statuses'
import { registerSystemCoreHandlers } from './rpc/system'
import { registerThemesHandlers } from './rpc/themes'
import { registerTransferHandlers } from './rpc/transfer'
import { registerWorkspaceCoreHandlers } from './rpc/workspaces'

/** Every family that all hosts serve. Called once, when the server has just begun to listen. */
export function registerCoreRpcHandlers(
  server: RpcServer,
  deps: HandlerDeps,
  serverContext?: ServerHandlerContext,
): void {
  registerAuthHandlers(server, deps)
  registerFilesHandlers(server, deps)
  registerTavrelDataSourcesHandlers(server, deps)
  registerLabelsHandlers(server, deps)
  registerLlmConnectionsHandlers(server, deps)
  registerOnboardingHandlers(server, deps)
  registerResourcesHandlers(server, deps)
  registerSessionsHandlers(server, deps)
  if (serverContext) registerServerHandlers(server, deps, serverContext)
  registerSettingsHandlers(server, deps)
  registerStatusesHandlers(server)
  registerSystemCoreHandlers(server, deps)
  registerThemesHandlers(server)
  registerTransferHandlers(server)
  registerWorkspaceCoreHandlers(server, deps)
}
