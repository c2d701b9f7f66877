/*
 * Runs a `MessagingRegistry` against a local Telegram server and a scripted WhatsApp worker. Each
 * test starts with a new folder and empty secrets, and calling `open` again over the same ones
 * plays the next start of the app. Failures are made through `telegram.intercept`, through locked
 * files and secrets, or through texts that the worker acts on. Connections work in the background,
 * so most results are polled for. `registry` must hold the newest instance, because `afterEach`
 * stops that one.
 */
import type { PermissionRequest } from '@lumet/shared/dadud/permission-request'
import { MESSAGING } from '@lumet/shared/protocol/contracts/messaging'
import type { MessagingPlatformRuntimeInfo } from '@lumet/shared/protocol/messaging-types'
import type { SessionEventBody } from '@lumet/shared/protocol/session-events'
import { existsSync, mkdirSync, mkdtempSync, renameSync, rmdirSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { startTelegramServer, type TelegramServer } from '../../../../tests/telegram-server'
import { SILENT_LOGGER } from '../messaging-logger'
import type { MessagingSessions } from '../messaging-sessions'
import { MessagingRegistry } from './messaging-registry'

const WORKER = join(import.meta.dirname, '../whatsapp/fixtures/scripted-worker.mjs')

let telegram: TelegramServer
let folder: string
let secrets: Map<string, string>
let areSecretsReadable: boolean
let registry: MessagingRegistry
let openRequests: PermissionRequest[]
let pushed: [channel: string, ...unknown[]][]
const deliverMessage = vi.fn<MessagingSessions['deliverMessage']>()
/**
 * Calls are kept across `open`, so a test that restarts the app slices off what came before.
 */
const delivered = () => deliverMessage.mock.calls.map(([, text]) => text)

beforeEach(async () => {
  telegram = await startTelegramServer()
  folder = mkdtempSync(join(tmpdir(), 'registry-'))
  secrets = new Map()
  areSecretsReadable = true
  openRequests = []
  // Also drops a return value that an earlier test has queued.
  deliverMessage.mockReset()
  registry = open()
})
afterEach(async () => {
  // The registry goes first, so that nothing still polls the server when it closes.
  await registry.stopAll()
  await telegram.close()
})

function open(workerEntry = WORKER): MessagingRegistry {
  // Emptied for each registry, so `states` tells only of the newest one.
  pushed = []
  return new MessagingRegistry({
    sessions: {
      // Any id counts as an existing session, so a binding written by hand leads somewhere.
      findSession: (_workspace, id) => ({ id }),
      deliverMessage,
      // Reads the variable at each call, so a test can set it after the registry was built.
      listOpenRequests: () => openRequests,
    } as Partial<MessagingSessions> as MessagingSessions,
    credentials: {
      get: async ({ workspaceId }) => {
        // A locked store gives nothing, just as for a secret that was never set. Only `isReadable`
        // tells the two apart.
        const value = areSecretsReadable ? secrets.get(workspaceId!) : undefined
        return value === undefined ? undefined : { value }
      },
      set: async ({ workspaceId }, { value }) => void secrets.set(workspaceId!, value),
      delete: async ({ workspaceId }) => secrets.delete(workspaceId!),
      isReadable: async () => areSecretsReadable,
    },
    getMessagingDir: (workspaceId) => join(folder, workspaceId),
    logger: SILENT_LOGGER,
    whatsapp: { workerEntry, pairingMode: 'qr' },
    telegramApiRoot: telegram.url,
    push: ({ channel }, _target, ...args) => void pushed.push([channel, ...args]),
  })
}

const statusOf = (platform: 'telegram' | 'whatsapp') => registry.getConfig('w').runtime[platform]
/**
 * The states in the order in which they were pushed, repeated ones included. The first argument
 * after the channel is skipped.
 */
const states = () =>
  pushed
    .filter(([channel]) => channel === MESSAGING.onMessagingPlatformStatus.channel)
    .map(([, , platform, status]) => `${String(platform)} ${(status as MessagingPlatformRuntimeInfo).state}`)

test('a bot comes back after a restart, and its token stays secret and goes with it', async () => {
  expect(await registry.testTelegramToken('   ')).toEqual({ success: false, error: 'Token is empty' })
  await expect(registry.saveTelegramToken('w', '2:wrong')).rejects.toThrow('Unauthorized')
  // The refused token must leave no connection behind.
  expect(() => registry.generatePairingCode('w', 's', 'telegram')).toThrow('Telegram is not connected')
  // The spaces around the token must not get in the way of the connection.
  await registry.saveTelegramToken('w', ' 1:token ')
  expect(registry.generatePairingCode('w', 's', 'telegram')).toMatchObject({ botUsername: 'Helper_Bot' })
  await registry.stopAll()

  registry = open()
  // The second workspace has nothing stored. The exact list of states below shows that it pushes
  // none.
  registry.initializeWorkspaces(['w', 'other'])
  await expect.poll(() => statusOf('telegram')).toMatchObject({ state: 'connected', identity: 'Helper_Bot' })
  expect(states()).toEqual(['telegram connecting', 'telegram connected'])
  // BotFather has given it another token.
  telegram.intercept = (method, response) => {
    // False leaves the request to the server's own answer. True says that it has been answered
    // here.
    if (method !== 'getUpdates') return false
    const description = 'Unauthorized: bot1:token is revoked'
    response.writeHead(401).end(JSON.stringify({ ok: false, error_code: 401, description }))
    return true
  }
  await expect.poll(() => statusOf('telegram').state, { timeout: 5000 }).toBe('error')
  // The pattern fails if "token" stands anywhere before "revoked". The description above as
  // Telegram sends it would fail, so the token must have been cut out of it.
  expect(statusOf('telegram').lastError).toMatch(/^((?!token).)*revoked/)
  await registry.disconnectPlatform('w', 'telegram')
  // The secret is deleted, and messaging is switched off with the workspace's only platform.
  expect([statusOf('telegram').state, secrets.size, registry.getConfig('w').enabled]).toEqual([
    'disconnected',
    0,
    false,
  ])
})

test('a bot works for one workspace at a time, and an answer waits until it is taken back', async () => {
  // The binding is on disk before the workspace is first used, so no pairing is needed.
  mkdirSync(join(folder, 'v'))
  writeFileSync(
    join(folder, 'v', 'bindings.json'),
    JSON.stringify([{ sessionId: 's', platform: 'telegram', channelId: '7' }]),
  )
  await registry.saveTelegramToken('w', '1:token')
  await expect(registry.saveTelegramToken('v', '1:token')).rejects.toThrow('"w" uses this bot already')
  // The workspace that has the bot may save the same token again. Only others are refused, until
  // it disconnects.
  await registry.saveTelegramToken('w', '1:token')
  await registry.disconnectPlatform('w', 'telegram')
  await registry.saveTelegramToken('v', '1:token')
  expect(registry.getConfig('v').runtime.telegram.connected).toBe(true)
  // On another machine, somebody connects it too.
  telegram.intercept = (method, response) => {
    if (method !== 'getUpdates') return false
    // Telegram answers 409 when two programs ask for updates of the same bot.
    response.writeHead(409).end('{"ok":false,"error_code":409,"description":"Conflict"}')
    return true
  }
  const readError = () => registry.getConfig('v').runtime.telegram.lastError
  await expect.poll(readError, { timeout: 5000 }).toMatch(/^Another program uses this bot/)
  const said = { type: 'text_complete', text: 'It is done.', messageId: 'm', timestamp: 0 } as const
  // `complete` ends the turn. Both events come while the bot is in conflict, so the answer has to
  // wait.
  for (const event of [said, { type: 'complete' } as const])
    registry.onSessionEvent({ to: 'workspace', workspaceId: 'v' }, { ...event, sessionId: 's' })
  telegram.intercept = () => false
  // Saving the token again takes the bot back, and the new connection sends what has waited.
  await registry.saveTelegramToken('v', '1:token')
  await expect.poll(() => [...telegram.shown.values()]).toEqual(['It is done.'])
})

test('an answer and a question that wait for their line are sent by the connection that follows', async () => {
  mkdirSync(join(folder, 'w'))
  const binding = { sessionId: 's', platform: 'telegram', channelId: '7' }
  writeFileSync(join(folder, 'w', 'bindings.json'), JSON.stringify([binding]))
  await registry.saveTelegramToken('w', '1:token')
  let tries = 0
  telegram.intercept = (method, response) => {
    if (method !== 'sendMessage') return false
    tries++
    // Cuts the line without any answer, so the sender sees a network failure and not a refusal.
    // Only `sendMessage` is hit, so a new connection can still come up.
    response.destroy()
    return true
  }
  const said = { type: 'text_complete', text: 'It is done.', messageId: 'm', timestamp: 0 } as const
  const request = { requestId: 'r', toolName: 'Bash', description: 'Delete', type: 'bash' } as const
  // Set before the events, so that the session lists the request as open whenever it is asked.
  openRequests = [request]
  for (const event of [said, { type: 'complete' }, { type: 'permission_request', request }] as const)
    registry.onSessionEvent({ to: 'workspace', workspaceId: 'w' }, { ...event, sessionId: 's' })
  // Waits until the first send has failed on the old connection. Otherwise the test could pass
  // without anything having been left over.
  await expect.poll(() => tries).toBe(1)
  await registry.saveTelegramToken('w', '1:token')
  telegram.intercept = () => false
  const shown = () => [...telegram.shown.values()]
  // The order counts: the answer comes before the question that followed it, and each is shown
  // once.
  await expect.poll(shown, { timeout: 5000 }).toEqual(['It is done.', expect.stringContaining('Delete')])
})

test('an answer that meets a revoked token comes with the new one, in place of what the agent did', async () => {
  mkdirSync(join(folder, 'w'))
  const binding = { sessionId: 's', platform: 'telegram', channelId: '7' }
  writeFileSync(join(folder, 'w', 'bindings.json'), JSON.stringify([binding]))
  await registry.saveTelegramToken('w', '1:token')
  const tell = (event: SessionEventBody) =>
    registry.onSessionEvent({ to: 'workspace', workspaceId: 'w' }, { ...event, sessionId: 's' })
  const shown = () => [...telegram.shown.values()]
  tell({ type: 'tool_start', toolUseId: 't', toolName: 'Bash' })
  // The progress line has to be in the chat first, for the last check to show that it goes.
  await expect.poll(shown).toEqual(['🔧 Bash…'])
  // The poll that waits does not hear of it yet.
  telegram.intercept = (method, response) => {
    // Polling still works, so the error state below can only come from a refused send.
    if (method === 'getUpdates') return false
    response.writeHead(401).end('{"ok":false,"error_code":401,"description":"Unauthorized"}')
    return true
  }
  tell({ type: 'text_complete', text: 'It is done.', messageId: 'm', timestamp: 0 })
  tell({ type: 'complete' })
  await expect.poll(() => statusOf('telegram').state).toBe('error')
  telegram.intercept = () => false
  await registry.saveTelegramToken('w', '1:token')
  // Exactly one message is left: the line about Bash is gone and the answer isn't doubled.
  await expect.poll(shown).toEqual(['It is done.'])
})

test('a message that no session had yet when the app ended comes with the next start', async () => {
  const binding = { sessionId: 's', platform: 'telegram', channelId: '7' }
  mkdirSync(join(folder, 'w'))
  writeFileSync(join(folder, 'w', 'bindings.json'), JSON.stringify([binding]))
  await registry.saveTelegramToken('w', '1:token')
  // The first delivery never completes, so "one" still counts as not received, and "two" waits
  // behind it.
  deliverMessage.mockReturnValueOnce(new Promise(() => {}))
  for (const text of ['one', 'two']) telegram.write({ text })
  await expect.poll(() => deliverMessage.mock.calls).toHaveLength(1)
  // The poll that asks for more tells Telegram that it may forget them.
  await expect.poll(() => telegram.waiting()).toBe(0)
  // By now the server holds neither message any more, so the next start can only have them from
  // what the registry kept.
  await registry.stopAll()
  registry = open()
  registry.initializeWorkspaces(['w'])
  // The slice leaves out the delivery that never completed. "one" comes a second time, and still
  // before "two".
  await expect.poll(() => delivered().slice(1)).toEqual(['one', 'two'])
})

test('a bot that could not be reached when the app started is connected once it can', async () => {
  await registry.saveTelegramToken('w', '1:token')
  await registry.stopAll()
  telegram.intercept = (_method, response) => {
    // Every method fails, but as a server error: the token itself isn't refused.
    response.writeHead(502).end('{"ok":false,"error_code":502,"description":"Bad Gateway"}')
    return true
  }
  registry = open()
  registry.initializeWorkspaces(['w'])
  await expect.poll(() => statusOf('telegram').state).toBe('error')
  telegram.intercept = () => false
  // The test calls nothing in between, so the registry has to try again by itself. The long
  // timeout leaves room for its pause.
  await expect.poll(() => statusOf('telegram').state, { timeout: 20_000 }).toBe('connected')
})

test('a bot whose files are locked when the app starts is connected once they are free', async () => {
  await registry.saveTelegramToken('w', '1:token')
  await registry.stopAll()
  const config = join(folder, 'w', 'config.json')
  renameSync(config, `${config}.away`)
  // A folder under the file's name makes reading fail in another way than a missing file would,
  // which would just mean that nothing is set up.
  mkdirSync(config)
  areSecretsReadable = false
  registry = open()
  registry.initializeWorkspaces(['w'])
  rmdirSync(config)
  renameSync(`${config}.away`, config)
  // The locks are lifted one by one. The config can be read again, but the token can't, so the bot
  // shows an error instead of counting as disconnected.
  await expect.poll(() => statusOf('telegram').state, { timeout: 20_000 }).toBe('error')
  areSecretsReadable = true
  await expect.poll(() => statusOf('telegram').state, { timeout: 20_000 }).toBe('connected')
})

test('WhatsApp is linked, comes back with its login, and is forgotten', async () => {
  await registry.startWhatsAppConnect('w')
  await expect.poll(() => statusOf('whatsapp')).toMatchObject({ state: 'connected', identity: 'Me' })
  // A first link passes through `reconnect_required` before it is connected.
  expect(states()).toEqual(['whatsapp connecting', 'whatsapp reconnect_required', 'whatsapp connected'])
  // The worker crashes.
  registry.submitWhatsAppPhone('w', '12345678')
  await expect.poll(() => statusOf('whatsapp')).toMatchObject({ state: 'error', connected: false })
  await registry.stopAll()

  registry = open()
  registry.initializeWorkspaces(['w'])
  // No login was written to the folder, so the start asks for a new link instead of connecting.
  // The state is there as soon as `initializeWorkspaces` returns, without a poll.
  expect(statusOf('whatsapp')).toMatchObject({
    state: 'reconnect_required',
    lastError: 'WhatsApp needs to be linked again.',
  })
  await registry.stopAll()

  const login = join(folder, 'w', 'whatsapp-auth')
  mkdirSync(login)
  // An empty record is enough here: the start goes by this file to see that there is a login.
  writeFileSync(join(login, 'creds.json'), '{}')
  registry = open()
  registry.initializeWorkspaces(['w'])
  await expect.poll(() => statusOf('whatsapp').state).toBe('connected')
  // After a crash, too.
  registry.submitWhatsAppPhone('w', '12345678')
  // Waiting for the error first matters: the next poll could otherwise pass on the state from
  // before the crash.
  await expect.poll(() => statusOf('whatsapp').state).toBe('error')
  await expect.poll(() => statusOf('whatsapp').state, { timeout: 20_000 }).toBe('connected')
  await registry.forgetPlatform('w', 'whatsapp')
  // Forgetting removes the login folder too, not just the connection.
  expect([statusOf('whatsapp').state, existsSync(login)]).toEqual(['disconnected', false])

  await registry.stopAll()
  // Node ends with code 1 when its script doesn't exist, and that has to reach the user as the
  // error.
  registry = open('/no/worker.mjs')
  await registry.startWhatsAppConnect('w')
  await expect
    .poll(() => statusOf('whatsapp'))
    .toMatchObject({
      state: 'error',
      lastError: 'Worker exited with code 1',
    })
})

test('an answer waits for a line to WhatsApp that is cut, and friends of the user hear nothing of the agent', async () => {
  const binding = { sessionId: 's', platform: 'whatsapp', channelId: 'ann' }
  mkdirSync(join(folder, 'w'))
  writeFileSync(join(folder, 'w', 'bindings.json'), JSON.stringify([binding]))
  await registry.startWhatsAppConnect('w')
  // Waits for the given state and then plays a whole turn of the agent. The worker acts on the
  // text, so "lose the line" cuts the connection once it arrives.
  const answer = async (text: string, state: string) => {
    await expect.poll(() => statusOf('whatsapp').state).toBe(state)
    const target = { to: 'workspace', workspaceId: 'w' } as const
    const said = { type: 'text_complete', text, messageId: text, timestamp: 0 } as const
    for (const event of [said, { type: 'complete' } as const]) {
      registry.onSessionEvent(target, { ...event, sessionId: 's' })
    }
  }
  await answer('lose the line', 'connected')
  // Given while the line is down. The worker replies to this text with "said", so that delivery
  // proves that the answer got through after the reconnect.
  await answer('say it back', 'disconnected')
  await expect.poll(delivered).toEqual(['said'])
  // The account is the user's own: those who write to them want nothing of the agent.
  await answer('let a friend write', 'connected')
  await expect.poll(() => delivered().slice(1)).toEqual(['The friend got: /pair'])

  // Another program has taken the link, until the user takes it back.
  await answer('lose the link', 'connected')
  // Here the state is an error, not `disconnected`, and the answer waits until
  // `startWhatsAppConnect` is called.
  await answer('say it back', 'error')
  await new Promise((resolve) => setTimeout(resolve, 100))
  await registry.startWhatsAppConnect('w')
  await expect.poll(() => delivered().slice(2)).toEqual(['said'])

  // Nor does the end of the app lose an answer that waits.
  await answer('lose the line', 'connected')
  await answer('say it back', 'disconnected')
  await registry.stopAll()
  // The login has to be there before the next `open`. Without it the start would ask for a new
  // link and the answer would go on waiting.
  const login = join(folder, 'w', 'whatsapp-auth')
  mkdirSync(login)
  writeFileSync(join(login, 'creds.json'), '{}')
  registry = open()
  registry.initializeWorkspaces(['w'])
  // Three deliveries came before: "said", the friend's line and "said" again. The fourth is the
  // answer kept across the restart.
  await expect.poll(() => delivered().slice(3)).toEqual(['said'])
})
