/*
 * Subscribes to the navigation channels at once and passes their messages on to whatever listeners
 * the page adds later; other channels go straight to the client.
 */
import { SYSTEM } from '@lumet/shared/protocol/contracts/system'
import { SYSTEM_GUI } from '@lumet/shared/protocol/contracts/system-gui'
import type { RpcClient } from '@lumet/shared/protocol/rpc-contracts'

const HELD = [SYSTEM.onDeepLinkNavigate, SYSTEM_GUI.onNotificationNavigate]

type Callback = (...args: unknown[]) => void

/** A new window is told where to go before its page's scripts listen: the last such word waits for them. */
export function holdNavigation(client: Pick<RpcClient, 'on'>): RpcClient['on'] {
  const held = new Map<string, { listeners: Set<Callback>; waiting?: unknown[] }>()
  for (const { channel } of HELD) {
    const state: { listeners: Set<Callback>; waiting?: unknown[] } = { listeners: new Set() }
    held.set(channel, state)
    client.on(channel, (...args) => {
      if (state.listeners.size === 0) state.waiting = args
      for (const listener of state.listeners) listener(...args)
    })
  }
  return (channel, callback) => {
    const state = held.get(channel)
    if (!state) return client.on(channel, callback)
    state.listeners.add(callback)
    // Taken and cleared before use, so only the first listener gets the waiting word.
    const { waiting } = state
    state.waiting = undefined
    // Deferred so that the caller already holds its undo function when the callback runs.
    if (waiting) queueMicrotask(() => callback(...waiting))
    return () => state.listeners.delete(callback)
  }
}
