/**
 * Gives the work a signal that stops it after so long, or when the caller's own does. Not by `AbortSignal.any` with
 * `AbortSignal.timeout`: nothing holds such a timer, and once it is collected the work goes on for ever.
 */
export async function withTimeLimit<Result>(
  timeoutMs: number,
  caller: AbortSignal | undefined,
  work: (signal: AbortSignal) => Promise<Result>,
): Promise<Result> {
  const controller = new AbortController()
  const stop = () => controller.abort(caller?.reason)
  const timer = setTimeout(
    () => controller.abort(new DOMException('The operation was aborted due to timeout', 'TimeoutError')),
    timeoutMs,
  )
  if (caller?.aborted) stop()
  else caller?.addEventListener('abort', stop, { once: true })
  try {
    return await work(controller.signal)
  } finally {
    clearTimeout(timer)
    caller?.removeEventListener('abort', stop)
  }
}
