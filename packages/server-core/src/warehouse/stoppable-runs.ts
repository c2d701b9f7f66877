const running = new Map<string, Set<AbortController>>()

/** Lets the run be stopped by its owner's name, which several runs may share. */
export async function runStoppable<T>(owner: string, run: (signal: AbortSignal) => Promise<T>): Promise<T> {
  const controller = new AbortController()
  const known = running.get(owner) ?? new Set()
  running.set(owner, known.add(controller))
  try {
    return await run(controller.signal)
  } finally {
    known.delete(controller)
    if (known.size === 0 && running.get(owner) === known) running.delete(owner)
  }
}

export function stopRuns(owner: string): void {
  running.get(owner)?.forEach((controller) => controller.abort())
}
