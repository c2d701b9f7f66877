import { unregisterSessionScopedToolCallbacks } from '@lumet/session-tools-core/session-tool-callbacks'
import type { ManagedSession } from '../managed-session'
import type { SessionContext } from '../session-context'

/** The next one who needs the session's agent gets a new one. */
export async function closeAgent({ log }: SessionContext, managed: ManagedSession): Promise<void> {
  const { dadud, poolServer } = managed
  managed.dadud = null
  managed.mcpPool = undefined
  managed.poolServer = undefined
  managed.availableSkillDetails = undefined
  // They hold the agent in memory.
  unregisterSessionScopedToolCallbacks(managed.id)
  try {
    dadud?.destroy()
    await poolServer?.stop()
  } catch (error) {
    log.warn(`Failed to close the agent of session ${managed.id}:`, error)
  }
}
