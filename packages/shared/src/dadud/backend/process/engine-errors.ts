import { isRecord } from '@lumet/core/is-record'
import { failAfter } from '@lumet/core/time-limit'

export const DEFAULT_REQUEST_TIMEOUT_MS = 30_000

/** The readable part of what an ACP error carries besides its message. */
export function getAcpErrorDetail(data: unknown): string | undefined {
  if (data === undefined || data === null) return undefined
  if (typeof data === 'string') return data.trim() || undefined
  if (typeof data !== 'object') return JSON.stringify(data)
  if (isRecord(data)) {
    const texts = [data.details, data.message, data.error_description]
    const text = texts.find((value) => typeof value === 'string' && value.trim() !== '')
    if (typeof text === 'string') return text.trim()
    const inner = getAcpErrorDetail(data.error)
    if (inner !== undefined) return inner
  }
  try {
    const json = JSON.stringify(data)
    return json === '{}' ? undefined : json
  } catch {
    return undefined
  }
}

/** The text under which a failure of the engine is shown to the user. */
export function formatOrvanAcpErrorMessage(error: unknown): string {
  const { message, data } = isRecord(error) ? error : { message: error, data: undefined }
  const text = typeof message === 'string' ? message.trim() : ''
  const detail = getAcpErrorDetail(data)
  // "Internal error" only says that there is a detail.
  if (detail && (text === '' || text === 'Internal error')) return detail
  if (detail && !text.includes(detail)) return `${text}: ${detail}`
  if (/^Orvan ACP process exited \(.*\)$/.test(text))
    return `${text}. It starts again with your next message.`
  return text || 'The agent engine failed without a message'
}

export class AcpTimeoutError extends Error {
  constructor(readonly method: string) {
    super(`Orvan ACP request timed out: ${method}`)
    this.name = 'AcpTimeoutError'
  }
}

/** Fails once the limit has passed; 0 sets none. The request itself goes on, its late answer is ignored. */
export async function orvanAcpWithTimeout<Result>(
  operation: Promise<Result>,
  method: string,
  limitMs: number,
): Promise<Result> {
  return limitMs > 0 ? failAfter(operation, limitMs, () => new AcpTimeoutError(method)) : operation
}
