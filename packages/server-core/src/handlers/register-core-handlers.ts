import type { RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import type { HandlerDeps, ServerHandlerContext } from './handler-deps'
import { registerLlmConnectionsHandlers } from './rpc/llm-connections'
import { registerOnboardingHandlers } from './rpc/onboarding'
import { registerServerHandlers } from './rpc/server-info'
import { registerSessionsHandlers } from './rpc/sessions'
import { registerTransferHandlers } from './rpc/transfer'

/** Every family that all hosts serve. Called once, when the server has just begun to listen. */
export function registerCoreRpcHandlers(
  server: RpcServer,
  deps: HandlerDeps,
  serverContext?: ServerHandlerContext,
): void {
  registerLlmConnectionsHandlers(server, deps)
  registerOnboardingHandlers(server, deps)
  registerSessionsHandlers(server, deps)
  if (serverContext) registerServerHandlers(server, deps, serverContext)
  registerTransferHandlers(server)
}
