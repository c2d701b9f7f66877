// Three ways not to wait for ever: stop the work, fail without it, or go on without it.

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

/** What the work gives. Fails when that takes too long; the work itself goes on, and its late end is ignored. */
export async function failAfter<Result>(
  work: Promise<Result>,
  ms: number,
  explain: () => Error,
): Promise<Result> {
  let timer: NodeJS.Timeout | undefined
  const late = new Promise<never>((_resolve, reject) => {
    timer = setTimeout(() => reject(explain()), ms)
  })
  try {
    return await Promise.race([work, late])
  } finally {
    clearTimeout(timer)
  }
}

/** What the work gives, or nothing when that takes too long. The wait keeps no process alive. */
export function waitAtMost<Result>(work: Promise<Result>, ms: number): Promise<Result | undefined> {
  return new Promise((resolve, reject) => {
    const timer: Partial<NodeJS.Timeout> = setTimeout(() => resolve(undefined), ms)
    // A page has numbers for its timers.
    timer.unref?.()
    work.then(resolve, reject).finally(() => clearTimeout(timer as NodeJS.Timeout))
  })
}
