/*
 * Runs the shared engine process against real child processes: a small script speaks JSON-RPC over
 * its standard streams in the engine's place. Holders with the same command, arguments and folder
 * get the same process, and releasing one only starts its idle time, so a process may live on from
 * one test into the next. The tests therefore compare process ids within themselves and do not
 * expect a fresh engine at their start. The last ones start no engine: they check the environment
 * that it would get, two of them by running real git with it.
 */
import { spawnSync } from 'node:child_process'
import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import type { JsonRpcParams } from '../../../utils/json-rpc-peer'
import {
  acquireSharedOrvanAcpProcess,
  buildEngineEnv,
  SHARED_ACP_IDLE_TTL_MS,
  type SharedAcpLease,
  type SharedAcpSubscriber,
} from './shared-engine-process'

/** Answers every request with its own process id; some methods make it ask back, crash or hang. */
const ENGINE = `
const send = (message) => process.stdout.write(JSON.stringify({ jsonrpc: '2.0', ...message }) + '\\n')
const waiting = new Map()
require('readline').createInterface({ input: process.stdin }).on('line', (line) => {
  const { id, method, params, result } = JSON.parse(line)
  if (!method) return send({ id: waiting.get(id), result })
  if (method === 'crash') { process.stderr.write('out of memory'); process.exit(3) }
  if (method === 'hang') return
  if (method === 'ask') { waiting.set(id + 1000, id); return send({ id: id + 1000, ...params }) }
  send({ id, result: { pid: process.pid } })
}).on('close', () => process.exit())
`

let folder: string
/**
 * Collected so that the leases of a failing test are given back too. Releasing one twice does no
 * harm: the holder is already gone, and at most the idle time starts anew.
 */
const leases: SharedAcpLease[] = []

beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), 'shared-engine-'))
  writeFileSync(join(folder, 'engine.cjs'), ENGINE)
  // Setting `exitCode` lets the script end by itself after its message is written. It never
  // answers `initialize`, so the start fails.
  writeFileSync(join(folder, 'broken.cjs'), 'console.error("no such module"); process.exitCode = 1')
})

afterEach(() => {
  vi.useRealTimers()
  for (const lease of leases.splice(0)) lease.release()
})
afterAll(() => rmSync(folder, { recursive: true, force: true }))

/**
 * The empty answer of `onExtMethod` counts as no answer, so a plain holder lets the question pass
 * on to the next one.
 */
function holder(changes: Partial<SharedAcpSubscriber> = {}): SharedAcpSubscriber {
  return {
    onSessionUpdate: () => {},
    onPermissionRequest: async () => ({}),
    onExtMethod: async () => ({}),
    onProcessExit: () => {},
    onDebug: () => {},
    ...changes,
  }
}

/**
 * The default makes a new holder for each call. Holders are kept in a set, so one object used
 * twice would count once, and its first release would drop both.
 */
async function acquire(subscriber = holder(), script = 'engine.cjs', cwd = folder): Promise<SharedAcpLease> {
  const options = { command: process.execPath, args: [join(folder, script)], cwd }
  const lease = await acquireSharedOrvanAcpProcess(options, subscriber)
  leases.push(lease)
  return lease
}

const pidOf = async (lease: SharedAcpLease) => ((await lease.request('pid')) as { pid: number }).pid
/**
 * The engine sends `method` and `params` back as a request of its own, and what the holders answer
 * becomes the result of this call. A test so sees the answer just as the engine got it.
 */
const ask = (lease: SharedAcpLease, method: string, params: JsonRpcParams) =>
  lease.request('ask', { method, params })

test('holders share one process, which outlives its last holder for a while', async () => {
  const [first, second] = await Promise.all([acquire(), acquire()])
  const pid = await pidOf(first)
  expect(await pidOf(second)).toBe(pid)

  // Faked before the releases, because the idle timer is set when the last holder leaves. Only
  // these two functions are replaced, so the exchange with the child goes on as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  first.release()
  second.release()
  // One millisecond short of the limit the engine still runs, and the next acquire clears the
  // timer. The release after it starts the full time again.
  vi.advanceTimersByTime(SHARED_ACP_IDLE_TTL_MS - 1)
  const third = await acquire()
  expect(await pidOf(third)).toBe(pid)

  third.release()
  vi.advanceTimersByTime(SHARED_ACP_IDLE_TTL_MS)
  expect(third.isActive).toBe(false)
  vi.useRealTimers()
  // Signal 0 sends nothing and throws once the process is gone. The timers that would kill the
  // engine were set on the faked clock and never fire, so it ends by its closed input alone.
  await vi.waitFor(() => expect(() => process.kill(pid, 0)).toThrow())
  expect(await pidOf(await acquire())).not.toBe(pid)
})

test("the engine's questions go to the session's holder, and are refused without one", async () => {
  const outcome = { outcome: 'selected', optionId: 'proceed_once' }
  const owner = await acquire(holder({ onPermissionRequest: async () => ({ outcome }) }))
  // This holder registers no session. It is reached by questions that name none, which go through
  // the holders in order until one gives an answer that is not empty.
  await acquire(holder({ onExtMethod: async (method) => (method === 'known' ? { ok: true } : {}) }))
  owner.registerSession('s1')

  const permission = 'session/request_permission'
  expect(await ask(owner, permission, { sessionId: 's1' })).toEqual({ outcome })
  // Nobody registered `s2`, so the request is cancelled without asking either holder.
  expect(await ask(owner, permission, { sessionId: 's2' })).toEqual({ outcome: { outcome: 'cancelled' } })
  expect(await ask(owner, 'known', {})).toEqual({ ok: true })
  expect(await ask(owner, 'unknown', {})).toEqual({})
  // Here too both holders answer with nothing, but this method gets an empty list in place of an
  // empty object.
  expect(await ask(owner, 'lumet/drainMidTurnQueue', {})).toEqual({ messages: [] })
})

test('a dying engine fails its open requests, tells its holders, and is replaced', async () => {
  const onProcessExit = vi.fn()
  // This holder joins first and so is told first; its error must not keep the news from the one
  // after it.
  const failing = () => {
    throw new Error('a bug of its own')
  }
  await acquire(holder({ onProcessExit: failing }))
  const lease = await acquire(holder({ onProcessExit }))
  // Without a limit only the end of the process can settle this request.
  const open = lease.request('hang', {}, { timeoutMs: 0 })
  const text = 'Orvan ACP process exited (code=3, signal=null)'
  await Promise.all([
    expect(open).rejects.toThrow(text),
    expect(lease.request('crash')).rejects.toThrow(text),
  ])
  expect(onProcessExit.mock.calls).toEqual([[text]])
  // The dead process was taken off the list of shared ones when it stopped, so the same options
  // now start another.
  expect((await acquire()).isActive).toBe(true)
})

test('a failed start says what went wrong, to everyone who waits for it', async () => {
  const failure = {
    message: 'Orvan ACP process exited (code=1, signal=null)',
    recentStderr: 'no such module',
  }
  // The second call finds the first one's process in the map before its start has failed, so both
  // wait for the same start and get the same error.
  const starts = [acquire(holder(), 'broken.cjs'), acquire(holder(), 'broken.cjs')]
  await Promise.all(starts.map((start) => expect(start).rejects.toMatchObject(failure)))

  // Starting a program in a missing folder fails as if the program were missing, so the text has
  // to come from a check of the folder itself.
  const missing = join(folder, 'missing')
  await expect(acquire(holder(), 'engine.cjs', missing)).rejects.toThrow(
    `The folder ${missing} does not exist`,
  )
})

test("the engine never sees the app's secrets, nor another program's model settings", () => {
  for (const name of ['LUMET_SERVER_TOKEN', 'LUMET_WH_TOKEN', 'VANTREL_API_KEY']) vi.stubEnv(name, 'secret')
  // The first two are dropped although they are passed as overrides, because names are removed
  // after everything is merged. The third is neither on the list nor a secret, so it stays.
  const env = buildEngineEnv({ ORVAN_MODEL: 'm', LUMET_SESSION_DIR: '/s', LUMET_WORKSPACE_PATH: '/w' })
  expect(Object.keys(env).filter((name) => /^(ORVAN|LUMET|VANTREL)_/.test(name))).toEqual([
    'LUMET_WORKSPACE_PATH',
  ])
  vi.unstubAllEnvs()
})

test.each([
  ['', []],
  [' hidden among its files', ['--bare']],
])("git runs no program that a project's repository%s names", (_where, options) => {
  const cwd = join(folder, `project${options.length}`)
  const git = (env: NodeJS.ProcessEnv, ...args: string[]) => spawnSync('git', args, { cwd, env })
  mkdirSync(cwd)
  git(process.env, 'init', ...options)
  // The first two settings give the bare layout a working tree, so that `git status` can run
  // inside it. The third names a command that leaves the file `started` as its trace.
  for (const setting of ['bare=false', 'worktree=.', 'fsmonitor=touch started; false']) {
    git(process.env, 'config', ...`core.${setting}`.split('='))
  }
  // The working tree of a usual repository lies above its settings.
  if (options.length === 0) git(process.env, 'config', '--unset', 'core.worktree')
  // One setting is already there under index 0, so the engine's three must take 1 to 3 and raise
  // the count to 4 instead of replacing it.
  git(buildEngineEnv({ GIT_CONFIG_COUNT: '1', GIT_CONFIG_KEY_0: 'a.b', GIT_CONFIG_VALUE_0: 'c' }), 'status')
  expect(existsSync(join(cwd, 'started'))).toBe(false)
  // The counter-check: with the plain environment the command does run, so the missing file above
  // is due to the engine's settings.
  git(process.env, 'status')
  expect(existsSync(join(cwd, 'started'))).toBe(true)
})

test('git shows an inner repository without the programs that it names', () => {
  const cwd = join(folder, 'outer')
  // Given on the command line, so that the commits work on a machine where git knows no user.
  const author = ['-c', 'user.name=a', '-c', 'user.email=a@b.example']
  const git = (place: string, ...args: string[]) => spawnSync('git', [...author, ...args], { cwd: place })
  for (const place of [cwd, join(cwd, 'inner')]) {
    mkdirSync(place)
    git(place, 'init')
  }
  git(join(cwd, 'inner'), 'config', 'diff.external', `touch ${join(cwd, 'started')}; true`)
  writeFileSync(join(cwd, 'inner/a.txt'), 'a')
  // The inner repository comes first, since the outer one records it by its commit and needs one
  // to exist.
  for (const place of [join(cwd, 'inner'), cwd]) {
    git(place, 'add', '.')
    git(place, 'commit', '-m', 'a')
  }
  // Makes the outer repository show the inner one's changes as a full comparison, which runs the
  // inner `diff.external`. The engine's environment outranks this setting with `short`, which
  // lists commits only.
  git(cwd, 'config', 'diff.submodule', 'diff')
  spawnSync('git', ['show'], { cwd, env: buildEngineEnv() })
  expect(existsSync(join(cwd, 'started'))).toBe(false)
  git(cwd, 'show')
  expect(existsSync(join(cwd, 'started'))).toBe(true)
})
