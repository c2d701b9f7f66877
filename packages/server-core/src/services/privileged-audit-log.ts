import { appendFile, mkdir } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { Logger } from '@lumet/core/scoped-logger'
import { getHomeConfigDir } from '@lumet/shared/config/user-folder'

/** One file for the user, whichever configuration folder the server works with. */
export function getPrivilegedAuditLogPath(): string {
  return join(getHomeConfigDir(), 'logs', 'privileged-actions.jsonl')
}

/** Never fails and keeps nobody waiting: a full disk must not decide about an approval. */
export function appendPrivilegedAudit(
  log: Pick<Logger, 'warn'>,
  event: string,
  fields: Record<string, unknown>,
): void {
  const line = `${JSON.stringify({ timestamp: new Date().toISOString(), event, ...fields })}\n`
  void writeLine(line).catch((error: unknown) =>
    log.warn('[PrivilegedExecutionBroker] Failed to write audit log:', error),
  )
}

async function writeLine(line: string): Promise<void> {
  const path = getPrivilegedAuditLogPath()
  await mkdir(dirname(path), { recursive: true })
  await appendFile(path, line, 'utf8')
}
