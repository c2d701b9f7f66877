/*
 * Runs the queue against real files in new temporary folders and reads the results back from disk.
 * Where the debounce is 60 seconds, the timer plays no part and writes come from `save`, `flush`
 * or `flushAll`; with 20 or 30 ms the test waits for the timer itself. Several tests depend on the
 * queue doing its first steps synchronously, before the caller goes on. The last one kills a
 * separate process while it saves.
 */
import { fork } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { open } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { build } from 'esbuild'
import { expect, test, vi } from 'vitest'
import { SessionPersistenceQueue } from './persistence-queue'
import { readSessionHeader, readSessionJsonl } from './session-file'
import { getSessionFilePath } from './session-folders'
import { EMPTY_TOKEN_USAGE } from './session-header'
import type { StoredSession } from './session-types'

const newRoot = (): string => mkdtempSync(join(tmpdir(), 'queue-'))

/**
 * `fields` comes last and so overrides the defaults. The token usage is copied, so that records do
 * not share one object.
 */
function record(workspaceRootPath: string, name: string, fields: Partial<StoredSession> = {}): StoredSession {
  return { id: 's1', workspaceRootPath, name, messages: [], tokenUsage: { ...EMPTY_TOKEN_USAGE }, ...fields }
}

const storedName = (root: string): string | undefined =>
  readSessionHeader(getSessionFilePath(root, 's1'))?.name

test('of a burst only the newest record is written, once the session is quiet', async () => {
  const root = newRoot()
  const queue = new SessionPersistenceQueue(30)
  queue.enqueue(record(root, 'first'))
  queue.enqueue(record(root, 'second'))
  // The second record took the place of the first under the same folder and restarted its timer.
  expect(queue.pendingCount).toBe(1)
  await vi.waitFor(() => expect(storedName(root)).toBe('second'))
})

test('a flush writes what came during a running write, and sessions of one id in two workspaces stay apart', async () => {
  const [root, other] = [newRoot(), newRoot()]
  const queue = new SessionPersistenceQueue(60_000)
  queue.enqueue(record(root, 'old'))
  queue.enqueue(record(other, 'other'))
  const first = queue.flush(root, 's1')
  // The flush has already taken "old" out of the pending place, so this record waits behind the
  // running write instead of replacing it.
  queue.enqueue(record(root, 'new'))
  await queue.flushAll()
  await first
  expect([storedName(root), storedName(other)]).toEqual(['new', 'other'])
  expect(queue.pendingCount).toBe(0)
})

test('a header that the running write replaces is no edit from outside', async () => {
  const root = newRoot()
  const queue = new SessionPersistenceQueue(60_000)
  await queue.save(record(root, 'old'))
  const signature = queue.getLastWrittenSignature(root, 's1')!
  // Not awaited on purpose: up to its first wait, the write has noted the signature it replaces
  // but has not touched the file, so the next two checks see that moment.
  const write = queue.save(record(root, 'new'))
  expect(storedName(root)).toBe('old')
  expect(queue.isBeingReplaced(root, 's1', signature)).toBe(true)
  await write
  expect(queue.isBeingReplaced(root, 's1', signature)).toBe(false)
})

test('keeps what someone else changed in the header since the last write', async () => {
  const root = newRoot()
  const path = getSessionFilePath(root, 's1')
  const queue = new SessionPersistenceQueue(60_000)
  await queue.save(record(root, 'mine', { isFlagged: true }))
  // `JSON.stringify` leaves out undefined, so this edit from outside removes the flag. The removal
  // has to count as an edit too, although the next record still has the flag set.
  const header = { ...readSessionHeader(path), name: 'theirs', labels: ['a'], isFlagged: undefined }
  writeFileSync(path, `${JSON.stringify(header)}\n`)

  const messages = [{ id: 'm1', type: 'user' as const, content: 'Hi', timestamp: 1 }]
  await queue.save(record(root, 'mine', { isFlagged: true, messages }))
  // The name and labels come from the file, but the message count follows the record that was
  // saved.
  expect(readSessionHeader(path)).toMatchObject({ name: 'theirs', labels: ['a'], messageCount: 1 })
  expect(readSessionHeader(path)).not.toHaveProperty('isFlagged')

  // Makes the queue forget its last signature. With nothing to compare, the header in the file no
  // longer counts as edited, and the record's own name wins.
  queue.cancel(root, 's1')
  await queue.save(record(root, 'mine again'))
  expect(storedName(root)).toBe('mine again')
})

test('keeps what a newer version stored in the header', async () => {
  const root = newRoot()
  const path = getSessionFilePath(root, 's1')
  await new SessionPersistenceQueue(60_000).save(record(root, 'old'))
  writeFileSync(path, `${JSON.stringify({ ...readSessionHeader(path), laterField: [1] })}\n`)

  const queue = new SessionPersistenceQueue(60_000)
  // Two writes, as the first has no earlier signature and the second has one. The second finds
  // `laterField` only if the first wrote it back.
  for (const name of ['new', 'newer']) await queue.save(record(root, name))
  expect(readSessionHeader(path)).toMatchObject({ name: 'newer', laterField: [1] })
})

test('a record that cannot be written is reported and tried again', async () => {
  const root = newRoot()
  const path = getSessionFilePath(root, 's1')
  const queue = new SessionPersistenceQueue(20)
  await queue.save(record(root, 'old'))
  const signature = queue.getLastWrittenSignature(root, 's1')
  const report = vi.spyOn(console, 'error').mockReturnValue()
  // A folder in the place of the temporary file makes opening it for writing fail.
  mkdirSync(`${path}.tmp`)
  await expect(queue.save(record(root, 'new'))).rejects.toThrow()
  expect(report).toHaveBeenCalled()
  expect(storedName(root)).toBe('old')
  // The signature is set before the write, so a failure must put the old one back. Otherwise the
  // next try would take the queue's own old header for an outside edit and keep the name "old".
  expect(queue.getLastWrittenSignature(root, 's1')).toBe(signature)
  // Fails a second time without raising. The wait doubles with each failure, 40 ms and then 80 ms,
  // and the record stays pending for the timer.
  await queue.flush(root, 's1')
  rmSync(`${path}.tmp`, { recursive: true })
  await vi.waitFor(() => expect(storedName(root)).toBe('new'))
  report.mockRestore()
})

test('a drive that takes no order to write at once keeps sessions, too', async () => {
  const root = newRoot()
  // Opened just to reach the prototype that file handles share, so that the spy also catches the
  // handle the queue opens for itself.
  const file = await open(join(root, 'any'), 'w')
  const refusal = Object.assign(new Error(), { code: 'EINVAL' })
  const datasync = vi.spyOn(Object.getPrototypeOf(file) as typeof file, 'datasync').mockRejectedValue(refusal)
  await file.close()
  await new SessionPersistenceQueue().save(record(root, 'kept'))
  expect(datasync).toHaveBeenCalled()
  expect(storedName(root)).toBe('kept')
  datasync.mockRestore()
})

test('a process killed in the middle of saving leaves a whole session', async () => {
  const root = newRoot()
  const path = getSessionFilePath(root, 's1')
  const program = join(root, 'save.mjs')
  // The child is a plain Node process, so the TypeScript is bundled first. Each round saves about
  // 4 MB, which gives the kill a write to interrupt.
  await build({
    stdin: {
      resolveDir: import.meta.dirname,
      loader: 'ts',
      contents: `
        import { SessionPersistenceQueue } from './persistence-queue'
        const queue = new SessionPersistenceQueue()
        const content = 'x'.repeat(2000)
        for (let round = 0; ; round++) {
          const messages = Array.from({ length: 2000 }, (_, i) => ({ id: round + '-' + i, type: 'user', content, timestamp: 1 }))
          await queue.save({ id: 's1', workspaceRootPath: ${JSON.stringify(root)}, messages, tokenUsage: {} })
          process.send?.('saved')
        }`,
    },
    bundle: true,
    platform: 'node',
    format: 'esm',
    outfile: program,
  })
  // Different delays let the kill fall at different points of a save. The runs share one folder,
  // so a later child starts with whatever the one before left behind.
  for (const delayMs of [1, 7, 15]) {
    const child = fork(program)
    // The first "saved" means that a whole file exists before the kill.
    await new Promise((resolve) => child.once('message', resolve))
    await sleep(delayMs)
    const ended = new Promise((resolve) => child.once('exit', resolve))
    child.kill('SIGKILL')
    await ended
    // Whether the old or the new round is in the file does not matter, as long as all its messages
    // are there.
    expect(readSessionJsonl(path)?.messages).toHaveLength(2000)
  }
})
