import type { PlatformLogger } from '../../runtime/platform-services'

/** An engine that runs takes a moment only. Whoever asked hears of what a slow one brings later. */
const SESSION_LIST_EXTERNAL_REFRESH_WAIT_MS = 5000

/** Waits until the engine's own session list is mirrored, but not for one that hangs. Never fails. */
export async function waitForSessionListExternalRefresh(
  refresh: Promise<void> | void,
  options: { log: Pick<PlatformLogger, 'warn'>; workspaceId?: string; timeoutMs?: number },
): Promise<void> {
  if (!refresh) return
  const { log, workspaceId = '(all)', timeoutMs = SESSION_LIST_EXTERNAL_REFRESH_WAIT_MS } = options
  let timer: NodeJS.Timeout | undefined
  const timeout = new Promise<void>((resolve) => {
    timer = setTimeout(() => {
      log.warn(
        `Session list external refresh for workspace ${workspaceId} is still running after ${timeoutMs}ms; returning cached sessions`,
      )
      resolve()
    }, timeoutMs)
  })
  const finished = refresh.catch((error: unknown) => log.warn('Session list external refresh failed:', error))
  await Promise.race([finished, timeout])
  clearTimeout(timer)
}
