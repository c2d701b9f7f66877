/*
 * Runs Python scripts against the warehouse server's own open_store, to check how its SQLite
 * stores behave under locks, damage, simultaneous calls and deletion. Each script prints what it
 * found, run() returns that output, and the test compares it. The scripts get a file name of their
 * own each, so that no test meets another's store.
 */
import { execFileSync } from 'node:child_process'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { buildTavrelMcpCommand, buildTavrelMcpEnvForTest } from './server-launch'

/**
 * One thread holds the store while a second one of the same process waits for it. On POSIX systems
 * a process loses its locks on a file when it closes any descriptor of it, so a careless waiter
 * could unlock the store. Only another process can notice that: with a timeout of 0, its BEGIN
 * IMMEDIATE fails at once if the lock still holds.
 */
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

/**
 * Gives what the script printed. A script that ends with an uncaught error has a non-zero exit
 * code, for which execFileSync throws, so the test fails with it.
 */
function run(script: string, file: string): string {
  // Four folders up from here is the root of the repository.
  process.env.LUMET_RESOURCES_BASE = join(import.meta.dirname, '../../../..')
  const env = { ...process.env, ...buildTavrelMcpEnvForTest('') }
  const { command } = buildTavrelMcpCommand()
  return execFileSync(command, ['-c', script, join(homedir(), file)], { encoding: 'utf8', env })
}

test('a call that waits for a store leaves it locked for the one that writes', () => {
  expect(run(SCRIPT, 'notes.sqlite')).toContain('database is locked')
})

/**
 * Damages a store in three ways and leaves a junk journal beside each. The first call after that
 * must raise an error that speaks of the copy; the next ones find the 9000 characters again and
 * can write. At the end the last store is deleted, not damaged, and must begin empty: a restored
 * copy would give the long text as its first row.
 */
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

/**
 * The copy is deleted first, so the rows can only come back from one made while four threads open
 * the intact store together. Then half the file is cut off and four threads meet the damage at
 * once. Each may get the count of 100 or an error ending in "Try again.", whose length is the 10
 * characters kept. Eight stores give a race more chances to show.
 */
const AT_ONCE = `
import sys, threading
from pathlib import Path
from tavrel_mcp_server.local_store import open_store
from tavrel_mcp_server.tool_registry import ToolError

def count():
    with open_store(path, "CREATE TABLE IF NOT EXISTS notes (text)") as store:
        return store.execute("SELECT count(*) FROM notes").fetchone()[0]

def count_at_once():
    start.wait()
    try:
        answers.add(count())
    except ToolError as error:
        answers.add(str(error)[-10:])

answers = set()
for number in range(8):
    path = Path(f"{sys.argv[1]}-{number}")
    with open_store(path, "CREATE TABLE notes (text)") as store:
        store.executemany("INSERT INTO notes VALUES (randomblob(60000))", [()] * 100)
    Path(f"{path}.last-good").unlink()
    for damage in (lambda content: content, lambda content: content[: len(content) // 2]):
        path.write_bytes(damage(path.read_bytes()))
        start = threading.Barrier(4)
        threads = [threading.Thread(target=count_at_once) for _ in range(4)]
        for thread in threads: thread.start()
        for thread in threads: thread.join()
    answers.add(count())
print(sorted(map(str, answers)))
`

test('calls that meet a damaged store at the same moment lose nothing', () => {
  // The set merges equal answers, so any other count, such as 0 from a store begun anew, would
  // show up as a further entry.
  expect(run(AT_ONCE, 'at-once.sqlite')).toBe("['100', 'Try again.']\n")
})

/**
 * 100 rows of 60,000 bytes make about 6 MB, and the 10 that stay about 600 KB. SQLite by itself
 * keeps freed pages in the file, so a size below 1 MB shows that the store was compacted.
 */
const DELETE = `
import sys
from pathlib import Path
from tavrel_mcp_server.local_store import open_store

path = Path(sys.argv[1])
with open_store(path, "CREATE TABLE notes (text)") as store:
    store.executemany("INSERT INTO notes VALUES (randomblob(60000))", [()] * 100)
with open_store(path, "") as store:
    store.execute("DELETE FROM notes WHERE rowid > 10")
with open_store(path, "") as store:
    print(store.execute("SELECT count(*) FROM notes").fetchone()[0], path.stat().st_size < 1_000_000)
`

test('a store from which most was deleted gives its room back to the disk', () => {
  expect(run(DELETE, 'deleted.sqlite')).toBe('10 True\n')
})

/**
 * Holds the copy lock for 0.1 seconds, so the deletion meets a copy in progress and must not skip
 * its own. The raw bytes are searched, as SQLite may leave deleted text in free pages where no
 * query finds it.
 */
const FORGET = `
import sys
import threading
from pathlib import Path
from tavrel_mcp_server import store_copy
from tavrel_mcp_server.local_store import open_store

path = Path(sys.argv[1])
with open_store(path, "CREATE TABLE notes (text)") as store:
    store.execute("INSERT INTO notes VALUES ('Murat applied')")
# Another call is about to end its copy.
store_copy._copying.acquire()
threading.Timer(0.1, store_copy._copying.release).start()
with open_store(path, "", forgets=True) as store:
    store.execute("DELETE FROM notes")
print([b"Murat" in file.read_bytes() for file in (path, path.with_name(f"{path.name}.last-good"))])
`

test('what was deleted for good stands in no copy', () => {
  // The first value is for the store, the second for its last good copy.
  expect(run(FORGET, 'forgotten.sqlite')).toBe('[False, False]\n')
})
