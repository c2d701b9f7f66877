import type { PermissionMode } from '@lumet/shared/dadud/permission-mode'
import { DEFAULT_THINKING_LEVEL, type ThinkingLevel } from '@lumet/shared/dadud/thinking-level'

export interface SessionOptions {
  permissionMode: PermissionMode
  /** Grows with each change on the server: an older state never replaces a newer one. */
  permissionModeVersion?: number
  /** An automation started the session in a mode of its own, which holds until the user picks one there. */
  hasOwnPermissionMode?: boolean
  thinkingLevel: ThinkingLevel
}

export type SessionOptionUpdates = Partial<SessionOptions>

const defaultSessionOptions: SessionOptions = {
  permissionMode: 'allow-all',
  thinkingLevel: DEFAULT_THINKING_LEVEL,
}

export function mergeSessionOptions(
  current: SessionOptions | undefined,
  updates: SessionOptionUpdates,
): SessionOptions {
  return { ...defaultSessionOptions, ...current, ...updates }
}

/** What a session uses: the app has one permission mode for all. */
export function readSessionOptions(
  stored: SessionOptions | undefined,
  globalPermissionMode: PermissionMode,
): SessionOptions {
  const options = mergeSessionOptions(stored, {})
  return options.hasOwnPermissionMode ? options : { ...options, permissionMode: globalPermissionMode }
}
