import type { SessionEvent } from '@lumet/shared/protocol/session-events'
import type { RpcClient } from '@lumet/shared/protocol/rpc-contracts'

/** What a stop has given back, by chat. As a window does, they store it at once, and again when the line is back. */
export class Composers {
  private readonly texts = new Map<string, string[]>()

  has(text: string): boolean {
    return [...this.texts.values()].some((texts) => texts.includes(text))
  }

  hear(client: Pick<RpcClient, 'invoke'>, event: SessionEvent): void {
    if (event.type === 'session_id_changed') {
      const texts = this.texts.get(event.previousId)
      if (texts) this.texts.set(event.sessionId, texts)
      this.texts.delete(event.previousId)
    } else if (event.type === 'interrupted' && event.queuedMessages) {
      const { sessionId, queuedMessages } = event
      this.texts.set(sessionId, [...(this.texts.get(sessionId) ?? []), ...queuedMessages])
      this.save(client, sessionId)
    }
  }

  saveAll(client: Pick<RpcClient, 'invoke'>): void {
    for (const sessionId of this.texts.keys()) this.save(client, sessionId)
  }

  private save(client: Pick<RpcClient, 'invoke'>, sessionId: string): void {
    const text = this.texts.get(sessionId)!.join('\n\n')
    client.invoke('drafts:set', sessionId, { text }).catch(() => {})
  }
}
