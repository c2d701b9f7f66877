import type { FetchLike } from '@modelcontextprotocol/sdk/shared/transport.js'
import { ReadableStream as NodeStream } from 'node:stream/web'
import { ErrorCode } from '@modelcontextprotocol/sdk/types.js'
import { errorText } from '@lumet/core/error-text'
import { fetchFollowing, type Send } from '../utils/fetch-following'

/** Those of the protocol; all others are the user's. */
const OWN_HEADERS = /^(accept|content-type|last-event-id|mcp-.*)$/

const MAX_MESSAGE_SIZE = 100 * 1024 * 1024

/** Ends an answer that grows without end: the client would keep all of it in memory. */
export function createBoundedFetch(maxSize = MAX_MESSAGE_SIZE, send?: Send): FetchLike {
  return async (url, init) => {
    const response = await fetchFollowing(url, init ?? {}, (name) => OWN_HEADERS.test(name), send)
    if (!response.body) return response
    const isEventStream = response.headers.get('content-type')?.startsWith('text/event-stream')
    let size = 0
    const body = response.body.pipeThrough(
      new TransformStream<Uint8Array, Uint8Array>({
        transform(chunk, controller) {
          // A stream of events may be endless; one event may not.
          size = isEventStream && endsEvent(chunk) ? 0 : size + chunk.length
          if (size > maxSize) controller.error(new Error('The answer of the MCP server is too large'))
          else controller.enqueue(chunk)
        },
      }),
    )
    const { status, statusText, headers } = response
    const isCall = isEventStream && init?.method === 'POST'
    const whole = isCall ? (NodeStream.from(answerWhenCut(body, init)) as ReadableStream) : body
    const bounded = new Response(whole, { status, statusText, headers })
    // The transports tell by it whether they were led elsewhere.
    Object.defineProperties(bounded, {
      url: { value: response.url },
      redirected: { value: response.url !== new URL(url).href },
      type: { value: response.type },
    })
    return bounded
  }
}

/** The library leaves the caller waiting when a stream ends before the answer, unless the server numbers its events. */
async function* answerWhenCut(stream: ReadableStream<Uint8Array>, { body, signal }: RequestInit) {
  const { id } = JSON.parse(body as string) as { id?: number }
  const answerId = new RegExp(`"id": ?${id}\\b`)
  let isNumbered = false
  let isAnswered = false
  let isWhole = false
  let reason = ''
  try {
    for await (const chunk of stream) {
      const text = Buffer.from(chunk).toString('latin1')
      isNumbered ||= /^id:/m.test(text)
      isAnswered ||= answerId.test(text)
      isWhole = /\n\r?\n$/.test(text)
      yield chunk
    }
  } catch (error) {
    if (isNumbered || signal?.aborted) throw error
    reason = `: ${errorText(error)}`
  }
  // Perhaps in the middle of the answer. Where it was whole, nobody waits for another.
  if (isNumbered || (isAnswered && isWhole)) return
  const error = { code: ErrorCode.ConnectionClosed, message: `Connection closed${reason}` }
  yield Buffer.from(`\n\ndata: ${JSON.stringify({ jsonrpc: '2.0', id, error })}\n\n`)
}

function endsEvent(chunk: Uint8Array): boolean {
  const text = Buffer.from(chunk.buffer, chunk.byteOffset, chunk.length)
  return text.includes('\n\n') || text.includes('\r\n\r\n')
}
