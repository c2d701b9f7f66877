import { errorTextWithCause } from '@lumet/core/error-text'
import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js'
import { randomInt } from 'node:crypto'
import { GreetingError, isUnanswered } from '../mcp-requests'
import { AnswerTooLargeError, lastWordsOf } from '../stdio-transport'

const CONNECT_TIMEOUT_MS = 60_000

export interface Greeting {
  /** As whom the server knows this program. */
  clientName: string
  /** Ends also a server that never answers. */
  signal: AbortSignal
  onError?: (error: Error) => void
  /** What else the server has to do before it counts as greeted. */
  check?: (client: Client) => Promise<void>
}

/** Those whose programs were ended since they said too much at once. */
const overflown = new WeakSet<Client>()

/** Else the agent would only hear that the connection was closed, and ask for as much again. */
export const explainEnd = (client: Client, error: unknown): unknown =>
  overflown.has(client) ? new AnswerTooLargeError() : error

export async function greetServer(transport: Transport, greeting: Greeting): Promise<Client> {
  const { clientName, signal, onError, check } = greeting
  const client = new Client({ name: clientName, version: '1.0.0' })
  // Some servers mix up the answers to requests of several connections that have the same number.
  Object.assign(client, { _requestMessageId: randomInt(2 ** 30) })
  client.onerror = (error) => {
    if (error instanceof AnswerTooLargeError) overflown.add(client)
    onError?.(error)
  }
  const leave = () => void client.close().catch(() => {})
  signal.addEventListener('abort', leave, { once: true })
  try {
    signal.throwIfAborted()
    await client.connect(transport, { timeout: CONNECT_TIMEOUT_MS })
    await check?.(client)
    return client
  } catch (error) {
    await client.close().catch(() => {})
    if (!isUnanswered(error)) throw error
    const reason = [errorTextWithCause(error), lastWordsOf(transport)].filter(Boolean).join(': ')
    throw new GreetingError(reason, { cause: error })
  } finally {
    signal.removeEventListener('abort', leave)
  }
}
