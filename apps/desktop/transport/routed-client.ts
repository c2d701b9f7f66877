/*
 * Sends each call to one of two clients: local-only channels to the local one, the rest to the
 * client of the present workspace, which may be the same object. A successful answer to the switch
 * channel passes through `invoke` and causes the swap. Listeners, capabilities and watchers of the
 * connection are kept here, not just in the clients, so that a swap can put them on the new
 * client. While a mapping is set, workspace ids are translated on the way out and in events on the
 * way back.
 */
import type { RemoteServerConfig } from '@lumet/shared/config/workspaces/workspace-types'
import type { WorkspaceSwitchResult } from '@lumet/shared/protocol/app-requests'
import { WORKSPACES } from '@lumet/shared/protocol/contracts/workspaces'
import { isLocalOnly } from '@lumet/shared/protocol/all-contracts'
import type { CapabilityHandler } from '@lumet/shared/protocol/rpc-contracts'
import type { TransportConnectionState } from '@lumet/shared/protocol/connection-state'
import type { ConnectionClient, TransportClient } from './transport-client'
import { withOwnWorkspaceId, withWorkspaceId, type WorkspaceIdMapping } from './workspace-id-mapping'

/** Makes a client that has not begun to connect. */
export type WorkspaceClientFactory = (server: RemoteServerConfig) => ConnectionClient

type Callback = (...args: unknown[]) => void

interface ListenerEntry {
  /**
   * The wrapper that translates ids, not the function the page passed; a swap hands this same
   * wrapper to the next client.
   */
  callback: Callback
  /** Ends the subscription on whichever client holds it now. */
  unsub: () => void
}

/**
 * The one client that a page sees: what belongs to this machine goes to the local server, all else to the server
 * of the window's workspace, whose connection is exchanged when the window moves to another workspace.
 */
export class RoutedClient implements TransportClient {
  /**
   * By channel, and without the local-only ones: those stay on the local client and need no move.
   */
  private readonly remoteListeners = new Map<string, Set<ListenerEntry>>()
  private readonly capabilities = new Map<
    string,
    [handler: CapabilityHandler, forOthers?: CapabilityHandler]
  >()
  private readonly connectionStateListeners = new Set<(state: TransportConnectionState) => void>()
  private connectionStateUnsub: (() => void) | undefined
  private clientFactory: WorkspaceClientFactory | undefined
  /**
   * Undefined while the workspace's server knows it by the same id; arguments and events then pass
   * unchanged.
   */
  private workspaceIdMapping: WorkspaceIdMapping | undefined

  constructor(
    private readonly localClient: ConnectionClient,
    private workspaceClient: ConnectionClient,
  ) {
    this.bindConnectionState()
  }

  setClientFactory(factory: WorkspaceClientFactory): void {
    this.clientFactory = factory
  }

  setWorkspaceMapping(localId: string, remoteId: string): void {
    this.workspaceIdMapping = { localId, remoteId }
  }

  clearWorkspaceMapping(): void {
    this.workspaceIdMapping = undefined
  }

  async invoke(channel: string, ...args: unknown[]): Promise<unknown> {
    // Mapping and client are both read before the first await, so a switch that ends meanwhile
    // can't mix the ids of one server with the connection of another. The result is returned as it
    // came, without translation.
    const mapping = isLocalOnly(channel) ? undefined : this.workspaceIdMapping
    const sent = mapping ? args.map((arg) => withWorkspaceId(arg, mapping)) : args
    const result = await this.clientFor(channel).invoke(channel, ...sent)
    if (channel === WORKSPACES.switchWorkspace.channel) {
      // Done before the caller gets the answer, so its next call already goes to the new
      // workspace's server.
      this.handleWorkspaceSwitch(result as WorkspaceSwitchResult | null | undefined)
    }
    return result
  }

  on(channel: string, callback: Callback): () => void {
    if (isLocalOnly(channel)) return this.localClient.on(channel, callback)
    const receive: Callback = (...args) => {
      // Read at each event, not at subscription, since the mapping changes with the workspace
      // while the listener stays.
      const mapping = this.workspaceIdMapping
      callback(...(mapping ? withOwnWorkspaceId(args, mapping) : args))
    }
    const entry: ListenerEntry = { callback: receive, unsub: this.workspaceClient.on(channel, receive) }
    const entries = this.remoteListeners.get(channel) ?? new Set()
    this.remoteListeners.set(channel, entries.add(entry))
    return () => {
      // A second call finds the entry gone and does nothing. The line below reads `unsub` from the
      // entry because a swap replaces it.
      if (!entries.delete(entry)) return
      entry.unsub()
      if (entries.size === 0) this.remoteListeners.delete(channel)
    }
  }

  handleCapability(channel: string, ...handlers: [CapabilityHandler, CapabilityHandler?]): void {
    this.capabilities.set(channel, handlers)
    this.localClient.handleCapability(channel, ...handlers)
    // In a local workspace both are one client, which has the handlers from the line above.
    if (this.workspaceClient !== this.localClient) {
      this.workspaceClient.handleCapability(channel, ...handlers)
    }
  }

  isChannelAvailable(channel: string): boolean {
    return this.clientFor(channel).isChannelAvailable(channel)
  }

  getConnectionState(): TransportConnectionState {
    return this.workspaceClient.getConnectionState()
  }

  onConnectionStateChanged(callback: (state: TransportConnectionState) => void): () => void {
    this.connectionStateListeners.add(callback)
    // Tells the present state at once, so a watcher needn't wait for the next change.
    callback(this.getConnectionState())
    return () => void this.connectionStateListeners.delete(callback)
  }

  reconnectNow(): void {
    this.workspaceClient.reconnectNow()
  }

  private clientFor(channel: string): ConnectionClient {
    return isLocalOnly(channel) ? this.localClient : this.workspaceClient
  }

  private handleWorkspaceSwitch(answer: WorkspaceSwitchResult | null | undefined): void {
    if (!answer) return
    const { workspaceId, remoteServer } = answer
    if (remoteServer) {
      // Without a factory the client stays where it was, mapping included.
      if (!this.clientFactory) return
      this.setWorkspaceMapping(workspaceId, remoteServer.remoteWorkspaceId)
      const client = this.clientFactory(remoteServer)
      // Before the swap, so that watchers first see the new client connecting rather than idle.
      client.connect()
      this.swapWorkspaceClient(client)
    } else if (this.workspaceClient !== this.localClient) {
      this.clearWorkspaceMapping()
      this.swapWorkspaceClient(this.localClient)
    }
  }

  private swapWorkspaceClient(client: ConnectionClient): void {
    const old = this.workspaceClient
    this.workspaceClient = client
    for (const [channel, handlers] of this.capabilities) client.handleCapability(channel, ...handlers)
    for (const [channel, entries] of this.remoteListeners) {
      for (const entry of entries) {
        // The new subscription first, so that a listener is at no moment without one.
        const endOld = entry.unsub
        entry.unsub = client.on(channel, entry.callback)
        endOld()
      }
    }
    // Before the old client is destroyed, so that watchers don't take its end for a loss of the
    // new connection.
    this.bindConnectionState()
    // The local client is never destroyed here: local-only channels go on using it.
    if (old !== this.localClient && old !== client) old.destroy()
    tellStaleOnceConnected(client)
  }

  private bindConnectionState(): void {
    this.connectionStateUnsub?.()
    this.connectionStateUnsub = this.workspaceClient.onConnectionStateChanged((state) => {
      const copy = { ...state }
      // Over a copy, so that listeners may come or go during the round without changing who is
      // told in it.
      for (const listener of [...this.connectionStateListeners]) {
        try {
          listener(copy)
        } catch (error) {
          // The others still want to know.
          console.error('A listener to the connection failed:', error)
        }
      }
    })
  }
}

/** The page heard nothing of this server until now, also when the window is back on its own: it has to load anew. */
function tellStaleOnceConnected(client: ConnectionClient): void {
  // Only the first connection counts: `told` bars a repeat until the subscription has ended.
  let told = false
  const stop = client.onConnectionStateChanged(({ status }) => {
    if (told || status !== 'connected') return
    told = true
    // A client reports its state while it subscribes, before there is anything to stop.
    queueMicrotask(() => stop())
    client.emitReconnected(true)
  })
}
