/*
 * Holds disconnected clients by id, each until it is removed, its timer runs out or newer ones
 * crowd it out.
 */
import { DISCONNECTED_CLIENT_TTL_MS } from '@lumet/shared/protocol/envelope'
import type { ClientConnection } from './client-connection'

const MAX_RETAINED = 50

/** Clients whose socket closed a moment ago, kept so that they can resume. */
export class RetainedClients {
  private readonly entries = new Map<string, { client: ClientConnection; timer: NodeJS.Timeout }>()

  add(client: ClientConnection): void {
    const timer = setTimeout(() => this.entries.delete(client.id), DISCONNECTED_CLIENT_TTL_MS)
    this.entries.set(client.id, { client, timer })
    // A Map iterates in insertion order, so the first key is the one added earliest. An `add`
    // grows the map by one at most, so one removal suffices.
    if (this.entries.size > MAX_RETAINED) this.remove(this.entries.keys().next().value!)
  }

  get(clientId: string): ClientConnection | undefined {
    return this.entries.get(clientId)?.client
  }

  remove(clientId: string): void {
    // For an unknown id both steps do nothing.
    clearTimeout(this.entries.get(clientId)?.timer)
    this.entries.delete(clientId)
  }

  clear(): void {
    for (const clientId of [...this.entries.keys()]) this.remove(clientId)
  }

  *[Symbol.iterator](): Iterator<ClientConnection> {
    for (const { client } of this.entries.values()) yield client
  }
}
