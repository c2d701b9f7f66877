import { formatByteSize } from '../../tool-results/result-files'

const MAX_DOWNLOAD_SIZE = 500 * 1024 * 1024
const MAX_REDIRECTS = 10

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

/** Follows redirects itself: the HTTP client would take a key in a header of its own along to another server. */
export async function sendApiRequest(request: ApiRequest): Promise<{ response: Response; bytes: Buffer }> {
  let { url, method, body } = request
  const headers = new Headers(request.headers)
  for (let redirects = 0; ; redirects++) {
    const response = await fetchResponse(
      url,
      { method, headers, body, signal: request.signal },
      request.responseTimeoutMs,
    )
    const location = response.headers.get('location')
    const isRedirect = location !== null && [301, 302, 303, 307, 308].includes(response.status)
    if (!isRedirect || redirects === MAX_REDIRECTS) return { response, bytes: await readBody(response) }
    await response.body?.cancel()
    const target = new URL(location, url)
    if (target.origin !== new URL(url).origin) {
      for (const name of ['authorization', 'cookie', ...request.secretHeaders]) headers.delete(name)
    }
    if (response.status === 303 || (response.status < 303 && method === 'POST')) {
      method = 'GET'
      body = undefined
      headers.delete('content-type')
    }
    url = target.href
  }
}

async function fetchResponse(url: string, init: RequestInit, timeoutMs?: number): Promise<Response> {
  if (timeoutMs === undefined) return fetch(url, { ...init, redirect: 'manual' })
  const patience = new AbortController()
  const seconds = timeoutMs / 1000
  const error = new Error(`no answer within ${seconds} seconds. The API may be slow or unresponsive.`)
  const timer = setTimeout(() => patience.abort(error), timeoutMs)
  const signal = AbortSignal.any([patience.signal, ...(init.signal ? [init.signal] : [])])
  try {
    return await fetch(url, { ...init, redirect: 'manual', signal })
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
