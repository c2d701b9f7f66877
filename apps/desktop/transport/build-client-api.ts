/*
 * Turns a table of contracts into an object of functions that hand their arguments to the client;
 * the kind of a contract decides between subscribing and invoking.
 */
import type { AnyContract, ContractFamily } from '@lumet/shared/protocol/contract'
import type { RpcClient } from '@lumet/shared/protocol/rpc-contracts'

type ClientApi = Record<string, unknown> & { isChannelAvailable: (channel: string) => boolean }

/** Makes the functions of the page API from the contracts of the channels. */
export function buildClientApi(
  client: Pick<RpcClient, 'invoke' | 'on'>,
  contracts: ContractFamily,
  isChannelAvailable: (channel: string) => boolean = () => true,
): ClientApi {
  const methods: Record<string, unknown> = {}
  const namespaces: Record<string, Record<string, unknown>> = {}
  for (const [key, contract] of Object.entries(contracts)) {
    // Only the first dot splits: a.b.c becomes the method b.c in the namespace a.
    const dot = key.indexOf('.')
    if (dot === -1) methods[key] = buildMethod(client, contract)
    else (namespaces[key.slice(0, dot)] ??= {})[key.slice(dot + 1)] = buildMethod(client, contract)
  }
  // Later entries win, so a namespace replaces a plain method of the same name.
  return { ...methods, ...namespaces, isChannelAvailable }
}

function buildMethod(client: Pick<RpcClient, 'invoke' | 'on'>, { kind, channel }: AnyContract): unknown {
  return kind === 'push'
    ? (callback: (...args: unknown[]) => void) => client.on(channel, callback)
    : (...args: unknown[]) => client.invoke(channel, ...args)
}
