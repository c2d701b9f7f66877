import { killPrograms } from '@lumet/shared/mcp/stdio-transport'
import type { AcpServer } from './acp-server'
import { killAllGroups } from './process-groups'

const STOP_TIMEOUT_MS = 1500

/** Nobody else ends what the tools started, so nothing may be left when this process is gone. */
export async function endEngine(server: AcpServer): Promise<void> {
  const timeout = new Promise((resolve) => setTimeout(resolve, STOP_TIMEOUT_MS))
  await Promise.race([server.endAllSessions(), timeout])
  killAllGroups()
  // Elsewhere they end with this process, and with them what they have started. It could not be found any more, once they
  // are gone: behind `npx`, the server itself.
  if (process.platform === 'win32') killPrograms()
}
