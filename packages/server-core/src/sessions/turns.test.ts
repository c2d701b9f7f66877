/*
 * Sends one message through a SessionManager to a built engine program, with a model endpoint
 * started for the run, and waits for the turn to close. The setup must finish first, since it
 * points the engine's settings and the environment at what it has started. The test asserts only
 * that the last event is `complete`; the events, messages and engine session id are printed for
 * reading.
 */
import { mkdtempSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { createSession } from '@lumet/shared/sessions/session-store'
import type { SessionEvent } from '@lumet/shared/protocol/session-events'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { buildEngineProgram, writeEngineSettings } from '../../../../tests/engine-program'
import { startModelEndpoint, type ModelEndpoint } from '../../../../tests/model-endpoint/model-endpoint'
import { setSessionPlatform } from './host-hooks'
import { createManagedSession } from './managed-session'
import { SessionManager } from './session-manager'

let program: Awaited<ReturnType<typeof buildEngineProgram>>
let model: ModelEndpoint
const root = mkdtempSync(join(homedir(), 'work-'))
const workspace = { id: 'ws', name: 'W', slug: 'w', rootPath: root, createdAt: 0 }

beforeAll(async () => {
  program = await buildEngineProgram()
  model = await startModelEndpoint()
  // Comes after the endpoint has started, since its URL is known only then.
  writeEngineSettings(model.url)
  process.env.ORVAN_CODE_CLI = program.cliPath
  const say = (...v: unknown[]) => void (process.env.SAY && console.log(...v))
  const logger = { debug: say, info: say, warn: say, error: say }
  setSessionPlatform({
    appRootPath: root,
    resourcesPath: root,
    isPackaged: false,
    isDebugMode: false,
    logger,
  })
})
afterAll(async () => {
  await model.close()
  program.remove()
})

function openServer() {
  const manager = new SessionManager()
  const events: SessionEvent[] = []
  // Set before a session is opened, so that the list holds its events from the start; what comes
  // on other channels is dropped.
  manager.context.eventSink = (channel, _target, event) => {
    if (channel === 'session:event') events.push(event as SessionEvent)
  }
  Object.assign(manager, {
    syncExternalBackendTitleIfSupported: async () => {},
    getUnreadSummary: () => ({}),
    ...manager,
  })
  const open = async () => {
    const stored = await createSession(root)
    const managed = createManagedSession(stored, workspace, { messagesLoaded: true })
    manager.context.sessions.set(managed.id, managed)
    return managed
  }
  return { manager, events, open }
}

test('first', async () => {
  const { manager, events, open } = openServer()
  const managed = await open()
  await manager.sendMessage(managed.id, 'Hello there')
  // Tried again until it holds; with no events yet, `?.` gives undefined, which just fails that
  // try.
  await vi.waitFor(() => expect(events.at(-1)?.type).toBe('complete'))
  console.log(JSON.stringify(events, null, 1).slice(0, 6000))
  console.log(managed.messages, managed.sdkSessionId)
})
