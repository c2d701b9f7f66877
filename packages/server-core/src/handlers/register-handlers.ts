import type { Call, ContractFamily, Handlers } from '@lumet/shared/protocol/contract'
import type { HandlerFn, RpcServer } from '@lumet/shared/protocol/rpc-contracts'

/** Serves a family's calls; the compiler holds the handlers to its contract. */
export function registerHandlers<Family extends ContractFamily>(
  server: RpcServer,
  family: Family,
  handlers: Handlers<Family>,
): void {
  for (const [name, handler] of Object.entries<HandlerFn>(handlers)) {
    server.handle((family[name] as Call).channel, handler)
  }
}
