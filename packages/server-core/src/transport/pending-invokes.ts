import { CLIENT_CONFIRM_DIALOG, CLIENT_OPEN_FILE_DIALOG } from '@lumet/shared/protocol/client-capabilities'
import type { MessageEnvelope } from '@lumet/shared/protocol/envelope'
import { CodedError } from '@lumet/shared/protocol/rpc-contracts'

const ANSWER_TIMEOUT_MS = 30_000
/** These wait for a person, however long that takes: they end with the answer or with the connection. */
const ASKS_A_PERSON = new Set<string>([CLIENT_CONFIRM_DIALOG, CLIENT_OPEN_FILE_DIALOG])

interface PendingInvoke {
  clientId: string
  resolve: (result: unknown) => void
  reject: (error: Error) => void
  /** None while a person is asked. */
  timeout?: NodeJS.Timeout
}

/** The server's own requests to clients that wait for an answer. Each ends exactly once. */
export class PendingInvokes {
  private readonly pending = new Map<string, PendingInvoke>()

  wait(id: string, clientId: string, channel: string): Promise<unknown> {
    return new Promise((resolve, reject) => {
      const giveUp = () => {
        this.pending.delete(id)
        const message = `Client request timeout: ${channel} (${ANSWER_TIMEOUT_MS}ms)`
        reject(new CodedError('CLIENT_REQUEST_TIMEOUT', message))
      }
      const timeout = ASKS_A_PERSON.has(channel) ? undefined : setTimeout(giveUp, ANSWER_TIMEOUT_MS)
      this.pending.set(id, { clientId, resolve, reject, timeout })
    })
  }

  isAskingPersonAt(clientId: string): boolean {
    return [...this.pending.values()].some((invoke) => invoke.clientId === clientId && !invoke.timeout)
  }

  /** Takes a client's response; only the client that was asked can answer. */
  settle(clientId: string, { id, result, error }: MessageEnvelope): void {
    const invoke = this.pending.get(id)
    if (invoke?.clientId !== clientId) return
    this.remove(id, invoke)
    if (error) invoke.reject(new CodedError(error.code, error.message, error.data))
    else invoke.resolve(result)
  }

  failClient(clientId: string): void {
    for (const [id, invoke] of [...this.pending]) {
      if (invoke.clientId === clientId) this.fail(id, invoke, `Client disconnected: ${clientId}`)
    }
  }

  failAll(message: string): void {
    for (const [id, invoke] of [...this.pending]) this.fail(id, invoke, message)
  }

  private fail(id: string, invoke: PendingInvoke, message: string): void {
    this.remove(id, invoke)
    invoke.reject(new CodedError('CLIENT_DISCONNECTED', message))
  }

  private remove(id: string, invoke: PendingInvoke): void {
    clearTimeout(invoke.timeout)
    this.pending.delete(id)
  }
}
