import type { RpcClient } from '@lumet/shared/protocol/rpc-contracts'

/** `method` is never there: it carries the type of the page method. */
export interface InvokeEntry<Method = unknown> {
  type: 'invoke'
  channel: string
  /** Makes the method's result from the channel's. */
  transform?: (result: unknown) => unknown
  method?: Method
}

/** `args` is never there either: it carries the types of what the callback gets. */
export interface ListenerEntry<Args extends unknown[] = unknown[]> {
  type: 'listener'
  channel: string
  args?: Args
}

export type UntypedMethod = <Result>(...args: unknown[]) => Promise<Result>

export type ChannelMapEntry = InvokeEntry | ListenerEntry

/** Page methods by name; "namespace.method" puts a method into a nested object. */
export type ChannelMap = Record<string, ChannelMapEntry>

type ClientApi = Record<string, unknown> & { isChannelAvailable: (channel: string) => boolean }

/** Makes the functions of the page API from their table. */
export function buildClientApi(
  client: Pick<RpcClient, 'invoke' | 'on'>,
  channelMap: ChannelMap,
  isChannelAvailable: (channel: string) => boolean = () => true,
): ClientApi {
  const methods: Record<string, unknown> = {}
  const namespaces: Record<string, Record<string, unknown>> = {}
  for (const [key, entry] of Object.entries(channelMap)) {
    const dot = key.indexOf('.')
    if (dot === -1) methods[key] = buildMethod(client, entry)
    else (namespaces[key.slice(0, dot)] ??= {})[key.slice(dot + 1)] = buildMethod(client, entry)
  }
  return { ...methods, ...namespaces, isChannelAvailable }
}

function buildMethod(client: Pick<RpcClient, 'invoke' | 'on'>, entry: ChannelMapEntry): unknown {
  const { channel } = entry
  if (entry.type === 'listener')
    return (callback: (...args: unknown[]) => void) => client.on(channel, callback)
  const { transform } = entry
  if (!transform) return (...args: unknown[]) => client.invoke(channel, ...args)
  return async (...args: unknown[]) => transform(await client.invoke(channel, ...args))
}
