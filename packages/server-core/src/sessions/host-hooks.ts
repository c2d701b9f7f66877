import { createLogger, type Logger } from '@lumet/core/scoped-logger'
import type { BackendHostRuntimeContext } from '@lumet/shared/dadud/backend/process/engine-runtime'

/** What the session manager uses of its host's platform services. */
export interface SessionPlatform {
  appRootPath: string
  resourcesPath: string
  isPackaged: boolean
  isDebugMode: boolean
  logger: Record<keyof Logger, (...values: unknown[]) => void>
  getLogFilePath?(): string | undefined
  captureError?(error: Error): void
}

/** Through these the host learns of the unread badge, of working sessions and of failures. */
export interface SessionRuntimeHooks {
  updateBadgeCount(count: number): void
  onSessionStarted(): void
  onSessionStopped(): void
  captureException(error: unknown, context?: { errorSource?: string; sessionId?: string }): void
}

let platform: SessionPlatform | undefined

/** Called by the host before it makes the session manager. */
export function setSessionPlatform(services: SessionPlatform): void {
  platform = services
}

export function getSessionPlatform(): SessionPlatform | undefined {
  return platform
}

export function buildBackendHostRuntimeContext(): BackendHostRuntimeContext {
  if (!platform) throw new Error('setSessionPlatform() must be called before session creation')
  const { appRootPath, resourcesPath, isPackaged } = platform
  return { appRootPath, resourcesPath, isPackaged }
}

const ownLogger = createLogger('session')

function logAt(level: keyof Logger): Logger[keyof Logger] {
  return (message, ...values) =>
    platform
      ? platform.logger[level](`[session] ${message}`, ...values)
      : ownLogger[level](message, ...values)
}

/** Writes to the host's log as soon as there is a host. */
export const sessionLog: Logger = {
  debug: logAt('debug'),
  info: logAt('info'),
  warn: logAt('warn'),
  error: logAt('error'),
}

export const sessionRuntimeHooks: SessionRuntimeHooks = {
  updateBadgeCount: () => {},
  onSessionStarted: () => {},
  onSessionStopped: () => {},
  captureException(value, { errorSource, sessionId } = {}) {
    const error = value instanceof Error ? value : new Error(String(value))
    if (platform?.captureError) return platform.captureError(error)
    const { message, stack } = error
    sessionLog.error('[runtime-hooks] captureException fallback:', { errorSource, sessionId, message, stack })
  },
}

/** Hooks that are not given stay as they are. */
export function setSessionRuntimeHooks(hooks: Partial<SessionRuntimeHooks>): void {
  Object.assign(sessionRuntimeHooks, hooks)
}

export function captureException(
  error: unknown,
  context?: { errorSource?: string; sessionId?: string },
): void {
  sessionRuntimeHooks.captureException(error, context)
}
