import { isRecord } from '@lumet/core/is-record'

const TIMEOUT_MS = 10_000

export interface ProviderEndpoint {
  baseUrl: string
  apiKey: string
}

export type EndpointCheck = { success: true; modelIds: string[] } | { success: false; error: string }

/**
 * Asks an OpenAI-compatible endpoint for its models. The server does it since such endpoints refuse requests from
 * pages. Never fails; the error is a code, which the page words.
 */
export async function checkProviderEndpoint(
  { baseUrl, apiKey }: ProviderEndpoint,
  timeoutMs = TIMEOUT_MS,
): Promise<EndpointCheck> {
  // More than the key was copied, its Chinese name for instance, and no header takes that.
  if (/[^\x20-\x7E]/.test(apiKey)) return { success: false, error: 'invalidApiKey' }
  const signal = AbortSignal.timeout(timeoutMs)
  try {
    const response = await fetch(`${baseUrl}/models`, {
      headers: { Authorization: `Bearer ${apiKey}` },
      signal,
    })
    // A request that is forwarded to another host or protocol loses its key, and often its text.
    if (new URL(response.url).origin !== new URL(baseUrl).origin)
      return { success: false, error: `moved:${response.url.replace(/\/models\/?$/, '')}` }
    if (response.status === 401 || response.status === 403) return { success: false, error: 'invalidApiKey' }
    if (!response.ok) return { success: false, error: `unreachable:${response.status}` }
    const modelIds = parseModelsResponse(await response.text())
    return modelIds.length > 0 ? { success: true, modelIds } : { success: false, error: 'noModels' }
  } catch (error) {
    if (signal.aborted) return { success: false, error: 'timeout' }
    return { success: false, error: isAboutCertificate(error) ? 'unreachable:certificate' : 'networkError' }
  }
}

/** Such as that of a company's proxy, which Node does not know. */
function isAboutCertificate(error: unknown): boolean {
  const { code } = ((error as Error).cause ?? {}) as NodeJS.ErrnoException
  return /CERT|LEAF_SIGNATURE/.test(String(code))
}

/** Each id once, in the order given; none when the text is no list of models. */
function parseModelsResponse(body: string): string[] {
  let answer: unknown
  try {
    answer = JSON.parse(body)
  } catch {
    return []
  }
  // Some endpoints give the list alone.
  const list = isRecord(answer) ? answer.data : answer
  if (!Array.isArray(list)) return []
  const ids = list.map((entry: unknown) => (isRecord(entry) ? entry.id : entry))
  return [...new Set(ids.filter((id): id is string => typeof id === 'string' && id.trim() !== ''))]
}
