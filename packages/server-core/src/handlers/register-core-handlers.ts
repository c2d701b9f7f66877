import type { RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import type { HandlerDeps, ServerHandlerContext } from './handler-deps'

/** Every family that all hosts serve. Called once, when the server has just begun to listen. */
export function registerCoreRpcHandlers(
  _server: RpcServer,
  _deps: HandlerDeps,
  _serverContext?: ServerHandlerContext,
): void {}
