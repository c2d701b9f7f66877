/*
 * Runs the watcher on real temporary folders and waits for its callbacks. Some tests write, rename
 * and remove files and so depend on the events of the platform; others hand a path straight to the
 * watcher to test how events are merged and how failures are handled. Since events arrive late and
 * may repeat, the tests poll until an expectation holds and compare exact calls just where the
 * number matters. The last test covers the manager that wraps a watcher for an agent.
 */
import { existsSync, mkdirSync, mkdtempSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { onStorageProblem } from '../../utils/storage-problems'
import { createConfigWatcher, type ConfigWatcher } from './config-watcher'
import type { ConfigWatcherCallbacks } from './config-watcher-callbacks'
import { ConfigWatcherManager } from './config-watcher-manager'

let root: string
/**
 * Filled by each test with what it started, so that watchers are closed even if an expectation
 * fails.
 */
let stops: (() => Promise<void>)[]

beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'lumet-watched-'))
  // The app's folder is separate from the workspace, so files saved in one raise no events in the
  // other.
  process.env.LUMET_CONFIG_DIR = mkdtempSync(join(tmpdir(), 'lumet-config-'))
  stops = []
})

afterEach(async () => {
  vi.restoreAllMocks()
  // A test may have stopped its watcher already, so stopping twice has to work.
  await Promise.all(stops.map((stop) => stop()))
})

/** Replaces the file by a rename, as the stores and most editors do. */
const save = (folder: string, path: string, content: unknown): void => {
  const target = join(folder, path)
  mkdirSync(join(target, '..'), { recursive: true })
  writeFileSync(`${target}.tmp`, JSON.stringify(content))
  renameSync(`${target}.tmp`, target)
}

const watchWith = (callbacks: ConfigWatcherCallbacks, folder = root): ConfigWatcher => {
  const watcher = createConfigWatcher(folder, callbacks)
  stops.push(() => watcher.stop())
  return watcher
}

/**
 * The slug is 'crm' whatever the name, even for the source saved in the folder 'old'. That one is
 * still reported as 'old', so the slug passed on is the folder's name.
 */
const source = (name: string): object => ({
  id: name,
  name,
  slug: 'crm',
  enabled: true,
  provider: 'p',
  type: 'local',
  local: { path: '/tmp' },
})

test('a source that appears, changes and goes is reported, also right after the start', async () => {
  const seen: string[] = []
  save(root, 'sources/old/config.json', source('Old'))
  watchWith({
    onSourceChange: (slug, loaded) => seen.push(`${slug} ${loaded?.config.name ?? 'gone'}`),
    onSourcesListChange: (sources) => seen.push(`list of ${sources.length}`),
    onValidationError: (file, result) => seen.push(`${file} ${result.errors.length}`),
  })
  // Written without any wait after the start, so an edit made while the watcher is still setting
  // up must not be lost. The list of two includes 'old', which was there before.
  save(root, 'sources/crm/config.json', source('CRM'))
  await vi.waitFor(() => expect(seen).toEqual(expect.arrayContaining(['crm CRM', 'list of 2'])))
  save(root, 'sources/crm/config.json', {})
  await vi.waitFor(() => expect(seen).toContain('sources/crm/config.json 6'))
  seen.length = 0
  // Removing the parent folder raises no separate edit for the test to rely on, yet each source
  // must be reported as gone, and the shorter list after them.
  rmSync(join(root, 'sources'), { recursive: true })
  // Compares just the last three entries, since the removal may be noticed in steps and leave
  // earlier ones.
  await vi.waitFor(() => expect(seen.slice(-3)).toEqual(['old gone', 'crm gone', 'list of 0']))
})

const write = (id: string, name: string): void =>
  save(root, `sessions/${id}/session.jsonl`, { id, createdAt: 1, lastUsedAt: 1, messageCount: 0, name })

test.each([
  ['each for itself', 'linux'],
  ['with all below their folder', 'win32'],
])('sessions are watched %s, also those that come later', async (_how, platform) => {
  // Has to happen before the watcher is created, which picks its way of watching by the platform.
  // Both ways thus run on one machine, and the mock is undone after the test.
  vi.spyOn(process, 'platform', 'get').mockReturnValue(platform as NodeJS.Platform)
  const names: (string | undefined)[] = []
  write('s1', 'Sales')
  write('s2', 'Costs')
  watchWith({ onSessionMetadataChange: (_id, { name }) => names.push(name) })
  write('s1', 'Revenue')
  await vi.waitFor(() => expect(names).toContain('Revenue'))
  write('s3', 'New')
  await vi.waitFor(() => expect(names).toContain('New'))
  // 'Costs' was saved before the start and not touched again, so it must not be reported as a
  // change.
  expect(names).not.toContain('Costs')
})

test('sessions are watched again once their folder was away', async () => {
  const names: (string | undefined)[] = []
  write('s1', 'Sales')
  watchWith({ onSessionMetadataChange: (_id, { name }) => names.push(name) })
  rmSync(join(root, 'sessions'), { recursive: true })
  // Writes again at each attempt, because a single write could fall into the time before the new
  // folder is watched.
  const isBack = () => {
    write('s1', 'Back')
    expect(names).toContain('Back')
  }
  // More often, and all writes would count as one that goes on.
  await vi.waitFor(isBack, { interval: 500, timeout: 10_000 })
})

test('several events of one file are reported once, and nothing after the end', async () => {
  const onLabelConfigChange = vi.fn()
  const onStatusIconChange = vi.fn()
  const watcher = watchWith({ onLabelConfigChange, onStatusIconChange })
  // The label file comes three times, with another file in between, and still must lead to one
  // call. Merging goes by file, not by neighbouring events.
  for (const path of [
    'labels/config.json',
    'labels/config.json',
    'statuses/icons/a.svg',
    'labels/config.json',
  ]) {
    watcher.notifyFileChange(path)
  }
  await vi.waitFor(() => expect(onLabelConfigChange).toHaveBeenCalled())
  // The workspace id passed on is the name of the temporary folder.
  expect(onLabelConfigChange.mock.calls).toEqual([[basename(root)]])
  expect(onStatusIconChange.mock.calls).toEqual([[basename(root), 'a.svg']])

  // Still pending when the watcher stops, so this one tests that waiting events are dropped; the
  // one after the stop tests that new ones are ignored.
  watcher.notifyFileChange('labels/config.json')
  await watcher.stop()
  watcher.notifyFileChange('labels/config.json')
  // Gives a late report time to arrive; without the wait the count below would prove nothing.
  await new Promise((resolve) => setTimeout(resolve, 150))
  expect(onLabelConfigChange).toHaveBeenCalledTimes(1)
  // Node lists an open file watcher under this name, so its absence shows that the handles were
  // closed.
  expect(process.getActiveResourcesInfo()).not.toContain('FSEventWrap')
})

test('a callback that fails is reported, and the others are still called', async () => {
  // The error callback throws as well, and that must neither stop the other callbacks nor lead to
  // another report.
  const onError = vi.fn(() => {
    throw new Error('fails too')
  })
  const onAutomationsConfigChange = vi.fn()
  const watcher = watchWith({
    onLabelConfigChange: () => {
      throw new Error('at once')
    },
    // Fails after the call has returned, so it is caught just if the watcher follows the returned
    // promise.
    onStatusConfigChange: () => Promise.reject(new Error('later')),
    onAutomationsConfigChange,
    onError,
  })
  for (const path of ['labels/config.json', 'statuses/config.json', 'automations.json']) {
    watcher.notifyFileChange(path)
  }
  await vi.waitFor(() => expect(onAutomationsConfigChange).toHaveBeenCalled())
  await vi.waitFor(() => expect(onError).toHaveBeenCalledTimes(2))
  expect(onError.mock.calls).toEqual([
    ['labels/config.json', new Error('at once')],
    ['statuses/config.json', new Error('later')],
  ])
})

test('a workspace folder that is away is not made anew, and is watched once it is back', async () => {
  const onLabelConfigChange = vi.fn()
  const folder = join(root, 'away')
  watchWith({ onLabelConfigChange }, folder)
  // Time enough for a watcher that creates its folder to do so, before the check that it did not.
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(existsSync(folder)).toBe(false)
  save(folder, 'labels/config.json', {})
  await vi.waitFor(() => expect(onLabelConfigChange).toHaveBeenCalledTimes(1))
  rmSync(folder, { recursive: true })
  // Removing the whole folder counts as a change of the label file in it, so this is the second
  // call, and the file's return is the third.
  await vi.waitFor(() => expect(onLabelConfigChange).toHaveBeenCalledTimes(2))
  save(folder, 'labels/config.json', {})
  await vi.waitFor(() => expect(onLabelConfigChange).toHaveBeenCalledTimes(3))
})

test('connections are reported only when they change', async () => {
  const app = process.env.LUMET_CONFIG_DIR ?? ''
  const connection = { slug: 'a', name: 'A', providerType: 'orvan', authType: 'none', createdAt: 1 }
  const config = {
    workspaces: [],
    activeWorkspaceId: null,
    activeSessionId: null,
    llmConnections: [connection],
  }
  save(app, 'config.json', config)
  const onConfigChange = vi.fn()
  const onLlmConnectionsChange = vi.fn()
  const onValidationError = vi.fn()
  watchWith({ onConfigChange, onLlmConnectionsChange, onValidationError })
  // Only the active session differs from the config saved before the start, so the connections
  // must stay silent.
  save(app, 'config.json', { ...config, activeSessionId: 's1' })
  await vi.waitFor(() => expect(onConfigChange).toHaveBeenCalledTimes(1))
  expect(onLlmConnectionsChange).not.toHaveBeenCalled()
  save(app, 'config.json', { ...config, llmConnections: [{ ...connection, name: 'B' }] })
  await vi.waitFor(() => expect(onLlmConnectionsChange).toHaveBeenCalledTimes(1))
  save(app, 'config.json', {})
  await vi.waitFor(() => expect(onValidationError).toHaveBeenCalledTimes(1))
  // Still two: the invalid config went to the validation callback alone.
  expect(onConfigChange).toHaveBeenCalledTimes(2)
  const problems: unknown[] = []
  // Joins after the damaged config was noticed, and the removal that follows tells of no problem.
  // The one entry expected below is therefore the earlier problem, handed to a listener that came
  // late.
  const stopListening = onStorageProblem(({ kind }) => problems.push(kind))
  rmSync(join(app, 'config.json'))
  await vi.waitFor(() => expect(onValidationError).toHaveBeenCalledTimes(2))
  stopListening()
  // Only of the one that was damaged, and not of a reset.
  expect(problems).toEqual(['copy-in-use'])
})

test('an agent hears through its current callbacks, and not at all without a window', async () => {
  const lines: string[] = []
  const headless = new ConfigWatcherManager({
    workspaceRootPath: root,
    isHeadless: true,
    onDebug: (line) => lines.push(line),
  })
  headless.start()
  expect(headless.isRunning()).toBe(false)
  expect(lines).toEqual(['[ConfigWatcherManager] Config watching disabled in headless mode'])

  const replaced = vi.fn()
  const onValidationError = vi.fn()
  const manager = new ConfigWatcherManager({ workspaceRootPath: root }, { onValidationError: replaced })
  stops.push(() => manager.stop())
  manager.start()
  // Replaced after the start, which shows that the running watcher does not hold on to the
  // callbacks it began with.
  manager.updateCallbacks({ onValidationError })
  // JSON leaves out a field that is undefined, so the saved source has the type 'local' but no
  // block for it.
  save(root, 'sources/crm/config.json', { ...source('CRM'), local: undefined })
  await vi.waitFor(() => expect(onValidationError).toHaveBeenCalled())
  expect(onValidationError).toHaveBeenCalledWith('sources/crm/config.json', [
    'Config must include type-specific configuration (mcp, api, or local)',
  ])
  expect(replaced).not.toHaveBeenCalled()
})
