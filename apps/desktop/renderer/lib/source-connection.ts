/*
 * Derives a source's status from its config alone; the first rule that applies wins, so a disabled
 * stdio server hides its stored status.
 */
import type { LoadedSource, SourceConnectionStatus as StoredStatus } from '@lumet/shared/sources/source-types'

export type SourceConnectionStatus = StoredStatus | 'local_disabled'

/** What is known of a source without asking it. */
export function deriveConnectionStatus(
  { config }: Pick<LoadedSource, 'config'>,
  localMcpEnabled = true,
): SourceConnectionStatus {
  const { mcp, api, connectionStatus, isAuthenticated } = config
  if (mcp?.transport === 'stdio' && !localMcpEnabled) return 'local_disabled'
  if (connectionStatus) return connectionStatus
  // Without any auth type, a source counts as connected.
  const needsSignIn = (mcp?.authType ?? api?.authType ?? 'none') !== 'none'
  return needsSignIn && isAuthenticated !== true ? 'needs_auth' : 'connected'
}
