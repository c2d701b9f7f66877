import type { RequestContext, RpcClient } from './rpc-contracts'

/**
 * What both sides agree on for one channel. The page's method, the handler and the pushes take their types from it;
 * `type` is never there, it only carries them.
 */
interface Contract<Kind extends string, Type> {
  kind: Kind
  /** As it travels: changing it breaks older peers. */
  channel: string
  /** Belongs to this machine, whatever workspace a window shows. The others go to the workspace's server. */
  isLocal: boolean
  type?: Type
}

export type Call<Method = unknown> = Contract<'call', Method>

/** Known to pages, but no program serves it: asking fails. */
export type UnservedCall<Method = unknown> = Contract<'unserved', Method>

export type Push<Args extends unknown[] = unknown[]> = Contract<'push', Args>

export type AnyContract = Call | UnservedCall | Push

/** Page methods by name; "namespace.method" puts a method into a nested object. */
export type ContractFamily = Record<string, AnyContract>

export function call<Method>(channel: string): Call<Method> {
  return { kind: 'call', channel, isLocal: false }
}

export function localCall<Method>(channel: string): Call<Method> {
  return { kind: 'call', channel, isLocal: true }
}

export function unserved<Method>({ channel, isLocal }: Call<Method>): UnservedCall<Method> {
  return { kind: 'unserved', channel, isLocal }
}

export function push<Args extends unknown[]>(channel: string): Push<Args> {
  return { kind: 'push', channel, isLocal: false }
}

export function localPush<Args extends unknown[]>(channel: string): Push<Args> {
  return { kind: 'push', channel, isLocal: true }
}

type Handler<Method> = Method extends (...args: infer Args) => Promise<infer Result>
  ? (ctx: RequestContext, ...args: Args) => Result | Promise<Result>
  : never

/** One handler for each call of the family, under the name of its method. */
export type Handlers<Family extends ContractFamily> = {
  [Name in keyof Family as Family[Name] extends Call ? Name : never]: Family[Name] extends Call<infer Method>
    ? Handler<Method>
    : never
}

/** Calls a server as a program; pages have a method for each channel. */
export function invoke<Method extends (...args: never[]) => Promise<unknown>>(
  client: Pick<RpcClient, 'invoke'>,
  { channel }: Call<Method>,
  ...args: Parameters<Method>
): ReturnType<Method> {
  return client.invoke(channel, ...args) as ReturnType<Method>
}
