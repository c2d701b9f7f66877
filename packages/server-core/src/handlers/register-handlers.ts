import type { HandlerFn, RpcServer } from '@lumet/shared/protocol/rpc-contracts'

/** Registers a family's handlers; the compiler holds them to the family's list of channels. */
export function registerHandlers<Channel extends string>(
  server: RpcServer,
  channels: readonly Channel[],
  handlers: Record<Channel, HandlerFn>,
): void {
  for (const channel of channels) server.handle(channel, handlers[channel])
}
