interface Run {
  clientId: string
  workspaceId: string
  stop: () => void
}

const running = new Set<Run>()

/** Lets the client stop the run that it has begun for a workspace. */
export async function runStoppable<T>(
  clientId: string,
  workspaceId: string,
  work: (signal: AbortSignal) => Promise<T>,
): Promise<T> {
  const controller = new AbortController()
  const run: Run = { clientId, workspaceId, stop: () => controller.abort() }
  running.add(run)
  try {
    return await work(controller.signal)
  } finally {
    running.delete(run)
  }
}

/** Without a workspace, all that the client has begun: nobody waits for it once the client is gone. */
export function stopRuns(clientId: string, workspaceId?: string): void {
  for (const run of running) {
    if (run.clientId === clientId && (workspaceId ?? run.workspaceId) === run.workspaceId) run.stop()
  }
}
