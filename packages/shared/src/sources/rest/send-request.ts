import { isCutWhileInUse } from '../../mcp/mcp-requests'
import { isInLocalNetwork } from '../../oauth/safe-url'
import { formatByteSize } from '../../tool-results/result-files'
import { fetchFollowing } from '../../utils/fetch-following'

const MAX_DOWNLOAD_SIZE = 500 * 1024 * 1024

export interface ApiRequest {
  url: string
  method: string
  headers: Record<string, string>
  /** The names among `headers` that no other server may see. */
  secretHeaders: string[]
  body?: string
  signal?: AbortSignal
  /** How long the server may take until it begins to answer: a download may take its time. */
  responseTimeoutMs?: number
}

export class ResponseTooLargeError extends Error {
  constructor(size: number) {
    const limit = formatByteSize(MAX_DOWNLOAD_SIZE)
    super(
      `Response too large: ${formatByteSize(size)} exceeds ${limit} limit. Use a streaming download tool for large files.`,
    )
  }
}

export interface ApiAnswer {
  response: Response
  bytes: Buffer
  /** By a redirect, a POST became a GET: the answer says nothing of what was to be done. */
  isOfAnotherRequest: boolean
}

class NoAnswerError extends Error {}

/** The server may have got the request, and nobody knows what became of it. */
export function isUnanswered(error: unknown): boolean {
  return error instanceof NoAnswerError || isCutWhileInUse(error)
}

/** A key in a header stays with the server that it is for, also when that one redirects. */
export async function sendApiRequest(request: ApiRequest): Promise<ApiAnswer> {
  const { url, method, headers, body, signal, responseTimeoutMs } = request
  const secret = ['authorization', 'cookie', ...request.secretHeaders].map((name) => name.toLowerCase())
  const start = new URL(url).href
  let sentMethod: string | undefined
  const response = await fetchFollowing(
    start,
    { method, headers, body, signal },
    (name) => !secret.includes(name),
    async (target, init) => {
      if (target !== start) await checkLead(start, target)
      sentMethod = init.method
      return fetchResponse(target, init, responseTimeoutMs)
    },
  )
  return { response, bytes: await readBody(response), isOfAnotherRequest: sentMethod !== method }
}

/** What answers in the user's own network may trust whoever can ask there, and the agent would pass it on. */
async function checkLead(start: string, target: string): Promise<void> {
  if ((await isInLocalNetwork(target)) && !(await isInLocalNetwork(start)))
    throw new Error(`the server leads into your own network, to ${new URL(target).host}`)
}

async function fetchResponse(url: string, init: RequestInit, timeoutMs?: number): Promise<Response> {
  if (timeoutMs === undefined) return fetch(url, init)
  const patience = new AbortController()
  const seconds = timeoutMs / 1000
  const error = new NoAnswerError(`no answer within ${seconds} seconds. The API may be slow or unresponsive.`)
  const timer = setTimeout(() => patience.abort(error), timeoutMs)
  const signal = AbortSignal.any([patience.signal, ...(init.signal ? [init.signal] : [])])
  try {
    return await fetch(url, { ...init, signal })
  } finally {
    clearTimeout(timer)
  }
}

async function readBody(response: Response): Promise<Buffer> {
  const stated = Number.parseInt(response.headers.get('content-length') ?? '', 10)
  if (stated > MAX_DOWNLOAD_SIZE) {
    await response.body?.cancel()
    throw new ResponseTooLargeError(stated)
  }
  const chunks: Uint8Array[] = []
  let size = 0
  for await (const chunk of response.body ?? []) {
    size += chunk.length
    if (size > MAX_DOWNLOAD_SIZE) throw new ResponseTooLargeError(size)
    chunks.push(chunk)
  }
  return Buffer.concat(chunks)
}
