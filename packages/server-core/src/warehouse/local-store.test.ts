import { execFileSync } from 'node:child_process'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { buildTavrelMcpCommand, buildTestEnv } from './server-launch'

const SCRIPT = `
import os, subprocess, sys, threading, time
from pathlib import Path
from tavrel_mcp_server.local_store import open_store

path = Path(sys.argv[1])
OTHER = "import sqlite3, sys; sqlite3.connect(sys.argv[1], timeout=0).execute('BEGIN IMMEDIATE')"

def wait_for_the_store():
    with open_store(path, "CREATE TABLE IF NOT EXISTS notes (text)"):
        pass

with open_store(path, "CREATE TABLE IF NOT EXISTS notes (text)"):
    threading.Thread(target=wait_for_the_store, daemon=True).start()
    time.sleep(0.3)
    other = subprocess.run([sys.executable, "-c", OTHER, str(path)], capture_output=True, text=True)
print(other.stderr, flush=True)
os._exit(0)
`

test('a call that waits for a store leaves it locked for the one that writes', () => {
  process.env.LUMET_RESOURCES_BASE = join(import.meta.dirname, '../../../..')
  const env = { ...process.env, ...buildTestEnv('') }
  const said = execFileSync(
    buildTavrelMcpCommand().command,
    ['-c', SCRIPT, join(homedir(), 'notes.sqlite')],
    {
      encoding: 'utf8',
      env,
    },
  )
  expect(said).toContain('database is locked')
})
