/*
 * Runs bootstrapServer and the server lock against real files, sockets and child processes, to pin
 * when a server starts, refuses, waits or gives way. Many tests plant a lock as another server
 * would have left it, and its fields decide which branch of isServerRunning answers. The tests
 * share the lock module's state, so afterEach gives back a lock that this process holds. A planted
 * lock that no start takes over names somebody else, and its test has to remove it.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdirSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { hostname } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { getConfigPath, loadStoredConfig } from '@lumet/shared/config/global-config'
import { getDefaultWorkspacesDir } from '@lumet/shared/config/workspaces/workspace-paths'
import {
  addWorkspace,
  getWorkspaces,
  setActiveWorkspace,
} from '@lumet/shared/config/workspaces/workspace-registry'
import { withFileLockSync } from '@lumet/shared/utils/file-lock'
import { removeWithCopy } from '@lumet/shared/utils/good-copy'
import { getProcessStart, processNamespace } from '@lumet/shared/utils/process-running'
import { diskFullError } from '@lumet/shared/utils/storage-problems'
import type { HandlerDeps } from '../handlers/handler-deps'
import type { SessionOperations } from '../sessions/session-operations'
import { createNodeRpcClient } from '../transport/node-rpc-client'
import { createHeadlessPlatform } from './headless-platform'
import { bootstrapServer, type ServerBootstrapOptions } from './server-bootstrap'
import { acquireServerLock, releaseServerLock } from './server-lock'
import { getServerLockPath, parseLockContent, TOUCH_MS } from './server-lock-file'
import { giveSignOfLife } from './sign-of-life'
import { parseServerPort } from './server-port'
import { validateTokenEntropy } from './server-token'

// The spy keeps the real lock function at work, and lets the test of the full disk make single
// calls of it fail.
vi.mock('@lumet/shared/utils/file-lock', { spy: true })

const TOKEN = '0123456789abcdef'
const logger = { debug: vi.fn(), info: vi.fn(), warn: vi.fn(), error: vi.fn() }

/**
 * Port 0 takes any free port, so that servers of several tests don't collide. The given options
 * come last and replace the defaults.
 */
const start = (options: Partial<ServerBootstrapOptions<SessionOperations>> = {}) =>
  bootstrapServer<SessionOperations>({
    serverToken: TOKEN,
    rpcPort: 0,
    platformFactory: () => ({ ...createHeadlessPlatform(), logger }),
    createSessionManager: () => ({}) as SessionOperations,
    createHandlerDeps: (given) => given as HandlerDeps,
    registerAllRpcHandlers: (server) => server.handle('test:echo', (_ctx, text: string) => text),
    setSessionEventSink: () => {},
    initializeSessionManager: () => Promise.resolve(),
    ...options,
  })

// The logger's mocks are shared, and tests count their calls exactly, so the counts have to start
// from zero each time.
afterEach(() => {
  releaseServerLock()
  vi.clearAllMocks()
})

test('a server comes up, serves whoever has its token, says goodbye and leaves in order', async () => {
  const cleanupClientResources = vi.fn()
  // This step rejects to show that stop logs a failure and still goes on to close the server and
  // remove the lock.
  const cleanupSessionManager = vi.fn(() => Promise.reject(new Error('stuck')))
  const instance = await start({ cleanupClientResources, cleanupSessionManager })
  expect(JSON.parse(readFileSync(getServerLockPath(), 'utf8'))).toEqual({
    pid: process.pid,
    startedAt: expect.any(Number) as number,
    bootId: expect.any(String) as string,
    processStart: expect.any(String) as string,
    place: processNamespace,
    host: hostname(),
    givesSigns: true,
  })
  expect(loadStoredConfig()).toMatchObject({ workspaces: [] })

  const url = `${instance.protocol}://${instance.host}:${instance.port}`
  const client = createNodeRpcClient(url, { token: TOKEN, autoReconnect: false })
  // The client leaves as soon as it hears the goodbye, which brings the count of clients to 0 and
  // spares stop the rest of its 2000 ms wait.
  const goodbye = vi.fn(() => client.destroy())
  client.on('server:shuttingDown', goodbye)
  expect(await client.invoke('test:echo', 'hello')).toBe('hello')
  const stranger = createNodeRpcClient(url, { token: 'another-token-of-16', autoReconnect: false })
  await expect(stranger.invoke('test:echo', 'hello')).rejects.toThrow()

  // The second call finds the stop under way and returns at once, so the goodbye and the cleanup
  // below happen only once.
  await Promise.all([instance.stop(), instance.stop()])
  expect(goodbye).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ reason: 'shutdown', graceMs: 2000 }),
  )
  // Once, for the client that got in: the stranger with the wrong token was never one to clean up
  // after.
  expect(cleanupClientResources).toHaveBeenCalledOnce()
  expect(logger.error).toHaveBeenCalledExactlyOnceWith(
    '[bootstrap] Failed to clean up session manager:',
    new Error('stuck'),
  )
  expect(existsSync(getServerLockPath())).toBe(false)
})

test('a damaged configuration is set aside, and its last good copy takes its place', async () => {
  const { id } = addWorkspace({ name: 'Sales', rootPath: join(getDefaultWorkspacesDir(), 'sales') })
  const config = { ...loadStoredConfig(), spellCheck: true }
  // As if by hand, which the next start takes over.
  writeFileSync(getConfigPath(), JSON.stringify(config))
  // This round makes the edited file the good copy. Without it, `spellCheck` would be missing from
  // what is restored below.
  await (await start()).stop()
  const damaged = '{"workspaces":[{"id":'
  writeFileSync(getConfigPath(), damaged)
  // Even before a server repairs the file, reading still finds the workspace, while a change is
  // refused rather than written over the damaged file.
  expect(getWorkspaces()).toMatchObject([{ id }])
  expect(() => setActiveWorkspace(id)).toThrow("can't be read")

  await (await start()).stop()
  expect(readFileSync(`${getConfigPath()}.damaged`, 'utf8')).toBe(damaged)
  expect(JSON.parse(readFileSync(getConfigPath(), 'utf8'))).toMatchObject({
    workspaces: [{ id, name: 'Sales' }],
    spellCheck: true,
  })
})

test('without a copy of a damaged configuration, the workspaces are found again', async () => {
  addWorkspace({ name: 'Sales', rootPath: join(getDefaultWorkspacesDir(), 'sales') })
  removeWithCopy(getConfigPath())
  writeFileSync(getConfigPath(), '{"workspaces":[{"id":')
  await (await start()).stop()
  expect(loadStoredConfig()).toMatchObject({ workspaces: [{ name: 'Sales' }] })
})

test('a weak token or a running server stops the start', async () => {
  await expect(start({ serverToken: 'short' })).rejects.toThrow('Weak server token: Token too short (5 chars')
  // An idle process that really runs, so that its PID passes for that of a living server.
  const other = spawn(process.execPath, ['-e', 'setInterval(() => {}, 1000)'])
  try {
    // Without a boot ID the start time decides: just now is later than the system's start, so the
    // lock counts.
    const lock = JSON.stringify({ pid: other.pid, startedAt: Date.now() })
    writeFileSync(getServerLockPath(), lock)
    await expect(start()).rejects.toThrow(`Another server instance is already running (PID ${other.pid})`)
    // The lock names another PID, so releasing must leave the file alone.
    releaseServerLock()
    expect(readFileSync(getServerLockPath(), 'utf8')).toBe(lock)
    // The clock was put forward since.
    const bootId = readFileSync('/proc/sys/kernel/random/boot_id', 'utf8').trim()
    // An equal boot ID makes the start time irrelevant, so even 1000, one second after the epoch,
    // counts as running.
    writeFileSync(getServerLockPath(), JSON.stringify({ pid: other.pid, startedAt: 1000, bootId }))
    await expect(start()).rejects.toThrow('already running')
    // The number has belonged to a server that was killed.
    const processStart = getProcessStart(process.pid)
    // The PID is alive, but the start recorded with it is that of the test's own process. The two
    // don't match, so the lock is taken for one left behind.
    writeFileSync(
      getServerLockPath(),
      JSON.stringify({ pid: other.pid, startedAt: 1000, bootId, processStart }),
    )
    await acquireServerLock(logger)
    releaseServerLock()
    // Where the system does not tell since when a process runs, the server's silence tells it.
    writeFileSync(
      getServerLockPath(),
      JSON.stringify({ pid: other.pid, startedAt: Date.now(), givesSigns: true }),
    )
    await acquireServerLock(logger)
    releaseServerLock()
    // Or before the machine was started anew.
    writeFileSync(getServerLockPath(), JSON.stringify({ pid: other.pid, startedAt: 1000 }))
    // Neither a boot ID nor signs of life are recorded here, and 1000 lies far before the system's
    // start, even with the tolerance of 10 seconds.
    await acquireServerLock(logger)
    releaseServerLock()
    // Somebody restarts the other one.
    writeFileSync(
      getServerLockPath(),
      JSON.stringify({ pid: other.pid, startedAt: 1000, bootId, isEnding: true }),
    )
    // Because of `isEnding`, findLeftLock looks again every 50 ms instead of raising, and goes on
    // once the process is gone after about 200 ms.
    setTimeout(() => other.kill(), 200)
    await (await start()).stop()
  } finally {
    // Also reached when an expectation above fails, so that neither the process nor its lock
    // outlives the test.
    other.kill()
    rmSync(getServerLockPath(), { force: true })
  }
})

test.runIf(process.platform === 'linux')(
  'a server in a container that shares the folder stops the start for as long as it lives',
  async () => {
    const bootId = readFileSync('/proc/sys/kernel/random/boot_id', 'utf8').trim()
    // The PID is the test's own, but the other `place` keeps isServerRunning from dismissing it as
    // its own. Only the sign of life given below then speaks for the server.
    const lock = { pid: process.pid, startedAt: Date.now(), bootId, place: 'container' }
    writeFileSync(getServerLockPath(), JSON.stringify(lock))
    const end = giveSignOfLife()
    await expect(start()).rejects.toThrow('already running')
    releaseServerLock()
    end?.()
    // As a container makes one for a file that it missed.
    mkdirSync(join(dirname(getServerLockPath()), 'server.sock'))
    // With the sign of life ended and no `host` in the lock, nothing speaks for a server in
    // another place, so the start goes through.
    await (await start()).stop()
  },
)

test('a server on another machine that shares the folder stops the start', async () => {
  // On a host of another name the PID says nothing here, so that only a changing file time can
  // prove the server alive.
  const lock = { pid: process.pid, startedAt: Date.now(), host: 'office' }
  writeFileSync(getServerLockPath(), JSON.stringify(lock))
  // isTouched compares the time every 500 ms, so touches every 100 ms show at its second look.
  // Without them it would give up after 12.5 seconds and the lock would be taken.
  const touches = setInterval(() => utimesSync(getServerLockPath(), new Date(), new Date()), 100)
  onTestFinished(() => clearInterval(touches))
  await expect(acquireServerLock(logger)).rejects.toThrow(`already running (PID ${process.pid} on office)`)
  rmSync(getServerLockPath())
})

test('a server that slept while another one took over ends', async () => {
  // Only the interval is faked: the touch can be set off at once, while its file access runs as
  // usual.
  vi.useFakeTimers({ toFake: ['setInterval'] })
  onTestFinished(() => void vi.useRealTimers())
  await acquireServerLock(logger)
  // The PID is the same, so `startedAt` has to tell the two apart. One millisecond ahead of now,
  // it can't equal the time in the server's own lock.
  const lock = JSON.stringify({ pid: process.pid, startedAt: Date.now() + 1, host: 'office' })
  writeFileSync(getServerLockPath(), lock)
  vi.advanceTimersByTime(TOUCH_MS)
  // The touch reads the file before it sends the signal, so this listener is in place in time. It
  // also keeps the signal from ending the test process.
  await once(process, 'SIGTERM')
  releaseServerLock()
  expect(readFileSync(getServerLockPath(), 'utf8')).toBe(lock)
  rmSync(getServerLockPath())
})

// The bare number is read as a PID without a start time. It is the test's own, which can't be
// another server here.
test.each([
  ['garbage', 'Could not parse lock file'],
  [String(process.pid), 'holds current PID'],
  ['{"pid":99999999,"startedAt":5}', 'Stale lock file found (PID 99999999)'],
])('the lock %s counts for nothing', async (content, warning) => {
  writeFileSync(getServerLockPath(), content)
  await acquireServerLock(logger)
  expect(logger.warn).toHaveBeenCalledExactlyOnceWith(expect.stringContaining(warning))
  expect(parseLockContent(readFileSync(getServerLockPath(), 'utf8'))?.pid).toBe(process.pid)
})

test('on a full disk the server starts, and takes its lock once it can, but never beside another', async () => {
  const other = spawn(process.execPath, ['-e', 'setInterval(() => {}, 1000)'])
  onTestFinished(() => void other.kill())
  const otherLock = JSON.stringify({ pid: other.pid, startedAt: Date.now() })
  // Only one call fails, so that a later retry reaches the real lock function.
  const startOnFullDisk = () => {
    vi.mocked(withFileLockSync).mockImplementationOnce(() => {
      throw diskFullError(getServerLockPath())
    })
    return acquireServerLock(logger)
  }
  // This resolves although no lock is written yet. The retry, which runs every second, creates the
  // file that the next line waits for.
  await startOnFullDisk()
  await vi.waitFor(() => expect(existsSync(getServerLockPath())).toBe(true), { timeout: 5000 })
  writeFileSync(getServerLockPath(), otherLock)
  // The other server's lock is found before anything is written, and that error has no code, so it
  // is raised instead of retried.
  await expect(startOnFullDisk()).rejects.toThrow('already running')

  rmSync(getServerLockPath())
  await startOnFullDisk()
  // Written before the first retry, which then meets a running server and ends this process by
  // SIGTERM.
  writeFileSync(getServerLockPath(), otherLock)
  await once(process, 'SIGTERM')
  rmSync(getServerLockPath())
})

test('ports and tokens', () => {
  expect(parseServerPort('P', ' 8080 ', 1)).toBe(8080)
  expect(parseServerPort('P', undefined, 9100)).toBe(9100)
  const refusal = 'Invalid P: expected an integer port between 0 and 65535, got '
  // Digits with a letter behind them are refused, not read as 80.
  expect(() => parseServerPort('P', '80a', 1)).toThrow(`${refusal}"80a"`)
  expect(() => parseServerPort('P', 70000, 1)).toThrow(`${refusal}70000`)

  // Long enough, but made of a single character.
  expect(validateTokenEntropy('a'.repeat(16))).toMatchObject({ ok: false })
  // 21 characters of which 7 differ: enough to pass, but with a warning.
  expect(validateTokenEntropy('abcdefg'.repeat(3))).toEqual({
    ok: true,
    warning: 'Token has low entropy (7 unique characters). Consider using a stronger token.',
  })
  expect(validateTokenEntropy(crypto.randomUUID())).toEqual({ ok: true })
})
