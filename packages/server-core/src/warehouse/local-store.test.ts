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

function run(script: string, file: string): string {
  process.env.LUMET_RESOURCES_BASE = join(import.meta.dirname, '../../../..')
  const env = { ...process.env, ...buildTestEnv('') }
  const { command } = buildTavrelMcpCommand()
  return execFileSync(command, ['-c', script, join(homedir(), file)], { encoding: 'utf8', env })
}

test('a call that waits for a store leaves it locked for the one that writes', () => {
  expect(run(SCRIPT, 'notes.sqlite')).toContain('database is locked')
})

const DAMAGE = `
import sys
from pathlib import Path
from tavrel_mcp_server.local_store import open_store
from tavrel_mcp_server.tool_registry import ToolError

def notes(new=None):
    with open_store(path, "CREATE TABLE IF NOT EXISTS notes (text)") as store:
        if new:
            store.execute("INSERT INTO notes VALUES (?)", (new,))
        return store.execute("SELECT text FROM notes").fetchall()[0][0]

for name, damage in {
    "empty": lambda content: b"",
    "zeros": lambda content: bytes(len(content)),
    "half": lambda content: content[: len(content) // 2],
}.items():
    path = Path(f"{sys.argv[1]}-{name}")
    notes("x" * 9000)
    path.write_bytes(damage(path.read_bytes()))
    Path(f"{path}-journal").write_bytes(b"left by a killed server")
    try:
        notes()
        print("nothing was said")
    except ToolError as error:
        print("its copy of" in str(error), len(notes()), len(notes("new")))
path.unlink()
print(notes("begun anew"))
`

test('a damaged store is set aside for its copy, which is said, and one that was moved away begins anew', () => {
  expect(run(DAMAGE, 'damaged.sqlite').split('\n')).toEqual([
    ...Array<string>(3).fill('True 9000 9000'),
    'begun anew',
    '',
  ])
})
