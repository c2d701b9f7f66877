import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import { getConfigDir } from '@lumet/shared/config/user-folder'
import { buildTavrelMcpCommand } from '@lumet/server-core/warehouse/server-launch'

/** Runs a statement on a SQLite file that the warehouse's server keeps. */
export function changeStore(name: string, change: string): void {
  const code = 'import sqlite3, sys\nwith sqlite3.connect(sys.argv[1]) as store: store.execute(sys.argv[2])'
  execFileSync(buildTavrelMcpCommand().command, ['-c', code, join(getConfigDir(), name), change])
}
