/*
 * Runs several locks within one process, against real sockets, to check that one start wins and
 * the others hand over their arguments. It covers an older app that never answers, a socket left
 * behind, a folder that holds none, and a socket of another user.
 */
import { mkdtempSync, renameSync } from 'node:fs'
import { createServer } from 'node:net'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { lockInstance } from './instance-lock'

test('an app of an earlier version, which takes arguments without an answer, stays the only one until it ends', async () => {
  const folder = mkdtempSync(join(homedir(), 'lock-'))
  const heard: string[] = []
  const earlier = createServer((socket) => {
    let text = ''
    socket.on('error', () => {})
    socket.on('data', (chunk) => (text += chunk.toString()))
    // The check whether somebody still listens connects without sending anything, and must not
    // count as arguments.
    socket.on('end', () => text && heard.push(text))
  })
  const path = join(folder, 'instance.sock')
  await new Promise<void>((resolve) => earlier.listen({ path }, resolve))
  expect(await lockInstance(folder, ['link'], () => true)).toBeUndefined()
  expect(heard).toEqual(['["link"]'])

  // Killed, it leaves its socket behind.
  renameSync(path, `${path}.kept`)
  // Closing a server deletes its socket file, so the file is moved aside meanwhile and put back.
  await new Promise((resolve) => earlier.close(resolve))
  renameSync(`${path}.kept`, path)
  const starts = Array.from({ length: 10 }, () => lockInstance(folder, ['link'], () => true))
  const [lock, ...others] = (await Promise.all(starts)).filter(Boolean)
  expect(others).toEqual([])
  lock!.release()
})

// Only there is a folder that takes no socket at hand: what lists the terminals.
test.skipIf(process.platform !== 'linux' || process.getuid?.() !== 0)(
  'on a drive that holds no sockets, the app still runs once',
  async () => {
    const heard: string[][] = []
    const lock = await lockInstance('/dev/pts', [], (argv) => heard.push(argv) > 0)
    expect(await lockInstance('/dev/pts', ['link'], () => true)).toBeUndefined()
    expect(heard).toEqual([['link']])
    lock!.release()
  },
)

test.skipIf(!process.getuid)('another user who listens in the temporary folder hears nothing', async () => {
  // These 24 characters take 72 bytes. With `/home/me` before and `/instance.sock` after, the path
  // has 95 bytes, which reaches the limit and moves the socket to the temporary folder.
  const folder = join(homedir(), '数据'.repeat(12))
  const heard: string[][] = []
  const theirs = await lockInstance(folder, [], (argv) => heard.push(argv) > 0)
  // Holds for one call, the comparison with the socket's owner.
  vi.spyOn(process, 'getuid').mockReturnValueOnce(process.getuid!() + 1)
  await expect(lockInstance(folder, ['link'], () => true)).rejects.toThrow('belongs to another user')
  expect(heard).toEqual([])
  theirs!.release()
})
