import { readLimited } from '@lumet/shared/utils/read-limited'

const MAX_ANSWER_BYTES = 20 * 1024 * 1024

/**
 * Node's own `fetch`, which goes through the app's proxy, for the Bot API's client: with a signal that Node knows, and
 * with answers that end. Its errors don't hold the address, in which the bot's token stands.
 */
export async function botApiFetch(url: string, { signal, ...options }: RequestInit = {}): Promise<Response> {
  const abort = new AbortController()
  signal?.addEventListener('abort', () => abort.abort())
  // A poll that was stopped in the pause after a failure must not begin.
  if (signal?.aborted) abort.abort()
  // Uploads are streams, which Node sends only when told that the answer comes after them.
  const request = { ...options, signal: abort.signal, duplex: 'half' } as RequestInit
  const response = await fetch(url, request)
  const { status, statusText } = response
  return new Response(new Uint8Array(await readLimited(response, MAX_ANSWER_BYTES)), { status, statusText })
}
