/*
 * Tests how one permission mode is kept the same across the app, its sessions, their agents and
 * the engine's settings. Two sessions start in 'ask', each with an agent that reports its changes
 * back as it makes them, so a mode set from above also returns from below and must not cause a
 * second event. The later tests control when a write or a read of the engine's settings finishes,
 * to show which mode wins when they overlap with a new choice. Writing goes on after a mode is
 * set, so tests that look at it wait for it separately.
 */
import type { Agent } from '@lumet/shared/dadud/core/agent-types'
import type { PermissionMode } from '@lumet/shared/dadud/permission-mode'
import {
  cleanupModeState,
  getPermissionMode,
  setPermissionMode,
} from '@lumet/shared/dadud/permission-mode-state'
import { ENGINE_SETTINGS } from '@lumet/shared/protocol/contracts/engine-settings'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { SessionAutomations } from '../host-seams'
import { createTestContext, fakeAgent, type TestContext } from '../fixtures/test-context'
import {
  applyGlobalPermissionMode,
  followAgentPermissionMode,
  getSessionPermissionModeState,
  readGlobalPermissionMode,
  setOwnPermissionMode,
  setGlobalPermissionMode,
  setSessionPermissionMode,
  takeStoredPermissionMode,
} from './permission-mode'

let context: TestContext

beforeEach(() => {
  context = createTestContext({ saveSession: async () => {} })
  for (const id of ['one', 'two']) {
    // This state is kept by session id outside the context, so a new context alone would still
    // find the mode and version of the test before.
    cleanupModeState(id)
    const managed = context.addSession(id, { permissionMode: 'ask' })
    managed.dadud = createAgent(id)
  }
})

/** Like a real one, it keeps its mode in the session's state and reports every change. */
function createAgent(id: string): Agent {
  const setCoreSetting = vi.fn(async () => ({}) as never)
  const settings = ['getCoreSettings', 'setMcpServer', 'removeMcpServer', 'setHook', 'removeHook']
  // Gives each listed method its own mock; the two methods below need behaviour of their own.
  return fakeAgent({
    ...Object.fromEntries([...settings, 'setExtensionSetting'].map((name) => [name, vi.fn()])),
    setCoreSetting,
    setPermissionMode(mode: PermissionMode) {
      // The state changes before the report, as it would be read by whoever handles that report.
      // The report isn't awaited, because this method returns nothing to wait for.
      setPermissionMode(id, mode)
      void followAgentPermissionMode(context, context.sessions.get(id)!, mode)
    },
  })
}

/**
 * The time of a change differs from run to run; toEqual treats the undefined field as absent.
 */
const changes = () => context.events.map((event) => ({ ...event, changedAt: undefined }))

test('a mode reaches every session and its agent, with one event each', async () => {
  await setGlobalPermissionMode(context, 'safe')
  expect(changes()).toEqual(
    ['one', 'two'].map((sessionId) => ({
      type: 'permission_mode_changed',
      sessionId,
      permissionMode: 'safe',
      previousPermissionMode: 'ask',
      transitionDisplay: 'Ask before edits -> Plan mode',
      modeVersion: 1,
      changedBy: 'user',
    })),
  )
  // Setting the same mode again adds no event for a session and no push to the windows.
  await setGlobalPermissionMode(context, 'safe')
  expect(context.events).toHaveLength(2)
  const { onGlobalPermissionModeChanged: push } = ENGINE_SETTINGS
  // Also the windows without a session.
  expect(context.eventSink).toHaveBeenCalledExactlyOnceWith(push, { to: 'all' }, 'safe')
})

test('an agent’s own change becomes the app’s', async () => {
  // Nothing is awaited here, so the change has to reach the app and the other session within this
  // call.
  context.sessions.get('one')!.dadud!.setPermissionMode('auto-edit')
  expect(context.globalPermissionMode).toBe('auto-edit')
  expect(getPermissionMode('two')).toBe('auto-edit')
})

test('an automation’s mode stays with its session until the user picks one there', async () => {
  const managed = context.sessions.get('one')!
  // From here on 'one' has a mode of its own. The app's 'allow-all' passes it by, and its agent's
  // 'safe' stays within the session.
  setOwnPermissionMode(context, managed, 'ask')
  await setGlobalPermissionMode(context, 'allow-all')
  managed.dadud!.setPermissionMode('safe')
  expect(getSessionPermissionModeState(context, 'one')?.permissionMode).toBe('safe')
  expect(context.globalPermissionMode).toBe('allow-all')
  // The user's pick ends that separate mode, which is why the 'ask' applied next reaches both
  // sessions.
  await setSessionPermissionMode(context, 'one', 'auto-edit')
  applyGlobalPermissionMode(context, 'ask')
  expect([getPermissionMode('one'), getPermissionMode('two')]).toEqual(['ask', 'ask'])
})

test('for automations, the app’s mode changes once, in the session that the user sees', async () => {
  const automations = {
    // The label was there before and has to survive when the mode is added.
    getSessionMetadata: () => ({ labels: ['kept'] }),
    setInitialSessionMetadata: vi.fn(),
    updateSessionMetadata: vi.fn(async () => []),
  }
  const { rootPath, id } = context.sessions.get('one')!.workspace
  context.automationSystems.set(rootPath, automations as Partial<SessionAutomations> as SessionAutomations)
  // Makes 'two' the session in view. It alone gets the update, while 'one' has the same metadata
  // set as its initial state.
  context.viewedSessions.set('ana', { workspaceId: id, sessionId: 'two' })
  await setGlobalPermissionMode(context, 'safe')
  const known = { labels: ['kept'], permissionMode: 'safe' }
  expect(automations.updateSessionMetadata).toHaveBeenCalledExactlyOnceWith('two', known)
  expect(automations.setInitialSessionMetadata).toHaveBeenCalledExactlyOnceWith('one', known)
})

test('reading a session’s mode puts its records right', async () => {
  await setGlobalPermissionMode(context, 'safe')
  // Changes the state of 'one' behind the app's back, so that it says 'allow-all' while the app's
  // mode is 'safe'.
  setPermissionMode('one', 'allow-all')
  const state = getSessionPermissionModeState(context, 'one')
  // The repaired record tells of the step from 'ask' to 'safe'; the stray 'allow-all' doesn't
  // appear as the previous mode.
  expect(state).toMatchObject({
    permissionMode: 'safe',
    changedBy: 'restore',
    previousPermissionMode: 'ask',
    transitionDisplay: 'Ask before edits -> Plan mode',
  })
  expect(getSessionPermissionModeState(context, 'gone')).toBeNull()
})

test('the engine’s settings end with the last mode, through an agent that can write them', async () => {
  // Sessions come out in the order they were added, so the first mock belongs to 'one' and the
  // second to 'two'.
  const [one, two] = [...context.sessions.values()].map(({ dadud }) => vi.mocked(dadud!.setCoreSetting!))
  two!.mockRejectedValueOnce(new Error('The engine has ended'))
  await setGlobalPermissionMode(context, 'safe')
  // The preferred session is tried first. Its agent rejects the write, so the one of 'one' has to
  // store the mode.
  await setGlobalPermissionMode(context, 'allow-all', { preferredSessionId: 'two' })
  // Setting a mode doesn't wait for its write, so the calls are complete only after this.
  await context.approvalModeWrites
  expect(two).toHaveBeenCalledExactlyOnceWith('user', 'tools.approvalMode', 'yolo')
  // The engine's name for 'allow-all' is 'yolo'.
  expect(one).toHaveBeenLastCalledWith('user', 'tools.approvalMode', 'yolo')
})

test('a mode that a full disk could not store is undone by no new window, and stored later', async () => {
  const stores = [...context.sessions.values()].map(({ dadud }) => vi.mocked(dadud!.setCoreSetting!))
  // With both agents failing once, no one is left to store 'safe' at first. Each rejection is used
  // up by one call, so a later try can succeed.
  for (const store of stores) store.mockRejectedValueOnce(new Error('ENOSPC: no space left on device'))
  await setGlobalPermissionMode(context, 'safe')
  const readStored = vi.fn(async () => 'allow-all' as const)
  // Were the stored mode read now, its 'allow-all' would replace a 'safe' that the user chose but
  // that never got stored.
  expect(await readGlobalPermissionMode(context, readStored)).toBe('safe')
  expect(readStored).not.toHaveBeenCalled()
  await vi.waitFor(() => expect(context.isModeStored).toBe(true))
})

test('an older mode that is still being stored or read never takes the place of the one chosen since', async () => {
  // Plays the part of the engine's settings: whichever write runs last decides its value.
  let stored: PermissionMode = 'ask'
  const store = vi.mocked(context.sessions.get('one')!.dadud!.setCoreSetting!)
  const answers: (() => void)[] = []
  store.mockImplementationOnce(async () => {
    // The engine has to start again.
    await new Promise<void>((resolve) => answers.push(resolve))
    stored = 'allow-all'
    return {} as never
  })
  await setGlobalPermissionMode(context, 'allow-all')
  // The write of 'allow-all' is still held back here. If this didn't wait for it, that write would
  // end last and put 'allow-all' over 'safe'.
  const choice = takeStoredPermissionMode(context, async () => (stored = 'safe'))
  // The held write must have begun before it can be released.
  await vi.waitFor(() => expect(answers).toHaveLength(1))
  answers[0]!()
  await choice
  expect([stored, context.globalPermissionMode]).toEqual(['safe', 'safe'])

  // The user picks 'ask' while the read is under way, so the 'allow-all' it brings back is out of
  // date and is dropped.
  const reading = takeStoredPermissionMode(context, async () => {
    await setGlobalPermissionMode(context, 'ask')
    return 'allow-all'
  })
  expect(await reading).toBe('ask')
  expect(getPermissionMode('two')).toBe('ask')

  // Several windows ask while the engine starts.
  const readings = [1, 2].map(() => readGlobalPermissionMode(context, async () => 'allow-all'))
  // Comes after both reads have begun, so each has to answer with this mode and not with what it
  // read.
  await setGlobalPermissionMode(context, 'safe')
  expect(await Promise.all(readings)).toEqual(['safe', 'safe'])
})

test('while the engine only starts, a window is told the mode that holds, and then of the stored one', async () => {
  vi.useFakeTimers()
  // Registered at once, so that the real timers return even when an expectation below fails.
  onTestFinished(() => void vi.useRealTimers())
  await setGlobalPermissionMode(context, 'allow-all')
  // The last argument of setTimeout is passed to resolve, so the engine answers 'safe' after 5000
  // ms.
  const startEngine = () => new Promise<PermissionMode>((resolve) => setTimeout(resolve, 5000, 'safe'))
  const shown = readGlobalPermissionMode(context, startEngine)
  // The window has its answer after 1000 of the 5000 ms, with the mode that holds so far.
  await vi.advanceTimersByTimeAsync(1000)
  expect(await shown).toBe('allow-all')
  // Brings the clock to 5000 ms, when the read ends and its mode is pushed to the windows.
  await vi.advanceTimersByTimeAsync(4000)
  const { onGlobalPermissionModeChanged: push } = ENGINE_SETTINGS
  expect(context.eventSink).toHaveBeenLastCalledWith(push, { to: 'all' }, 'safe')
  // A mode read from the settings is marked 'restore', which tells it from a choice of the user's.
  expect(context.events.at(-1)).toMatchObject({ permissionMode: 'safe', changedBy: 'restore' })
})
