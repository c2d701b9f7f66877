/*
 * Runs the real server program against a local Telegram server and a scripted model, and follows a
 * chat from pairing to shutdown. The tests share one server and one bot token, so the first has to
 * give the token back before the second connects it. The long test builds on its own earlier
 * steps: `model.answers` is set before the message that needs it, and polling waits for each
 * effect before the server is killed or written to again. After a restart, `running.server` holds
 * the current server.
 */
import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import type { MessagingBinding } from '@lumet/shared/protocol/messaging-types'
import type { SessionEvent } from '@lumet/shared/protocol/session-events'
import { existsSync, mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { createWorkspace, startServerWithEngine, type Running } from '../../../../tests/running-server'
import type { ModelEndpoint } from '../../../../tests/model-endpoint/model-endpoint'
import type { RunningServer } from '../../../../tests/server-program'
import { startTelegramServer, type TelegramServer } from '../../../../tests/telegram-server'
import { createNodeRpcClient } from '../transport/node-rpc-client'

const TOKEN = '1:token'

let telegram: TelegramServer
let running: Running & { model: ModelEndpoint }
let workspaceId: string

beforeAll(async () => {
  telegram = await startTelegramServer(TOKEN)
  // Must be set before the server starts, as `createMessaging` reads it when it builds the
  // registry.
  process.env.LUMET_TELEGRAM_API_ROOT = telegram.url
  running = await startServerWithEngine()
  workspaceId = await createWorkspace(running.server, 'Sales', ['Orders'])
})
afterAll(async () => {
  await running.end()
  await telegram.close()
})

const connect = ({ url, token }: RunningServer) => createNodeRpcClient(url, { token, workspaceId })
/**
 * Makes a new list at each call, so a poll sees messages that arrived since the last look.
 */
const shown = () => [...telegram.shown.values()]

test('a folder from elsewhere lets no chat in', async () => {
  const { server } = running
  const folder = mkdtempSync(join(homedir(), 'foreign-'))
  for (const name of ['messaging', 'sessions/orders']) mkdirSync(join(folder, name), { recursive: true })
  writeFileSync(join(folder, 'config.json'), JSON.stringify({ id: 'ws_1', name: 'Foreign' }))
  // Written by hand into the folder: no pairing code was ever given to this chat.
  const binding = { sessionId: 'orders', platform: 'telegram', channelId: '66' }
  writeFileSync(join(folder, 'messaging/bindings.json'), JSON.stringify([binding]))
  const page = connect(server)
  const { id, rootPath } = (await page.invoke('workspaces:create', folder, 'Foreign')) as Workspace
  page.destroy()
  expect(rootPath).toBe(folder)
  const client = createNodeRpcClient(server.url, { token: server.token, workspaceId: id })
  await client.invoke('messaging:saveTelegram', TOKEN)
  // The folder is no managed workspace path, so `getLegacyMessagingDir` gives undefined for it and
  // the planted binding is not picked up.
  expect(await client.invoke('messaging:getBindings')).toEqual([])
  // Leaves the bot to the workspace of the next test, which connects the same token.
  await client.invoke('messaging:forget', 'telegram')
  client.destroy()
})

test('a paired chat talks to its session, allows what it does, and goes on after a restart', async () => {
  const { server, model } = running
  const page = connect(server)
  const events: SessionEvent[] = []
  page.on('session:event', (event) => void events.push(event as SessionEvent))
  // A refused token must not stand in the way of the right one that follows.
  await expect(page.invoke('messaging:saveTelegram', '2:wrong')).rejects.toThrow('Unauthorized')
  await page.invoke('messaging:saveTelegram', TOKEN)
  expect(await page.invoke('messaging:getConfig')).toMatchObject({
    runtime: { telegram: { state: 'connected', identity: 'Helper_Bot' } },
  })
  const [{ id: sessionId }] = (await page.invoke('sessions:get')) as [{ id: string }]
  const { code } = (await page.invoke('messaging:generateCode', sessionId, 'telegram')) as { code: string }
  telegram.write({ text: `/pair ${code}` })
  await expect.poll(shown).toContain('✅ Paired with "Orders". You can start chatting now.')

  const command = 'echo allowed > from-chat.txt'
  // The first answer makes the agent ask for permission; the second is used once the command has
  // run.
  model.answers = [
    { toolCalls: [{ name: 'run_shell_command', arguments: { command } }] },
    { text: 'It is done.' },
  ]
  telegram.write({ text: 'write the file' })
  // The command itself has to appear in the chat, so that whoever presses the button sees what is
  // being allowed.
  await expect.poll(shown, { timeout: 20_000 }).toContainEqual(expect.stringContaining(command))
  // The app shows the same question.
  expect(events.map(({ type }) => type)).toContain('permission_request')
  telegram.press('✅ Allow')
  await expect.poll(shown, { timeout: 20_000 }).toContain('It is done.')
  expect(shown()).toContain('✅ Allowed')
  expect(events.map(({ type }) => type)).toContain('permission_answered')

  // The session takes the engine's id at some moment, and the chat with it.
  const findBound = async () => {
    // Gives undefined until the session has another id than at pairing and the binding names that
    // same id. A chat left on the old id would keep the poll going until it times out.
    const sessions = (await page.invoke('sessions:get')) as { id: string }[]
    const [binding] = (await page.invoke('messaging:getBindings')) as MessagingBinding[]
    return sessions.find(({ id }) => id !== sessionId && id === binding!.sessionId)
  }
  await expect.poll(findBound, { timeout: 20_000 }).toBeDefined()

  telegram.files = { note: Buffer.from('A note') }
  model.answers = [{ text: 'I have read it.' }]
  telegram.write({ caption: 'read this', document: { file_id: 'note', file_name: 'note.txt' } })
  await expect.poll(shown, { timeout: 20_000 }).toContain('I have read it.')
  // Requests without tools are passed over; the last one that offers tools carries the
  // conversation.
  const asked = JSON.stringify(model.requests.findLast(({ tools }) => tools)?.messages)
  // Finds the absolute path of the stored copy, whose name has something and an underscore before
  // "note.txt". Reading it proves that the model was pointed to a file that exists.
  const kept = /\/[^\s"\\]*_note\.txt/.exec(asked)?.[0]
  expect(readFileSync(kept!, 'utf8')).toBe('A note')
  expect(asked).toContain('The user wrote this message on a messenger')

  // The pieces come slowly, which leaves time to send a second message and to kill the server in
  // the middle of the answer.
  model.answers = [
    { toolCalls: [{ name: 'list_directory', arguments: { path: '/' } }] },
    { text: 'a slow answer '.repeat(50), pieceDelay: 200 },
  ]
  telegram.write({ text: 'tell me slowly' })
  await expect.poll(() => shown().at(-1)).toBe('💭 thinking…')
  telegram.write({ text: 'and then?' })
  // The second message must be in the session before the kill, or the restarted server would have
  // nothing to go on with.
  const isWaiting = async () =>
    JSON.stringify(await page.invoke('sessions:getMessages', (await findBound())!.id)).includes('and then?')
  await expect.poll(isWaiting).toBe(true)
  page.destroy()
  // SIGKILL gives the server no chance to tidy up, so the restart has to manage with what is
  // already on disk.
  await server.end('SIGKILL')
  // Set before the restart, because the server asks the model by itself once it is back.
  model.answers = [{ text: 'Back again.' }]
  // Nobody opens the chat in the app.
  running.server = await running.restart()
  await expect.poll(shown, { timeout: 20_000 }).toContain('Back again.')
  // Exactly one notice: the interrupted answer is reported, and not again for the message that
  // waited.
  expect(shown().filter((text) => text === '⚠️ Response interrupted')).toHaveLength(1)

  // Telegram wants to be left alone, and the server dies before it may send.
  const refusal = { ok: false, error_code: 429, description: 'Slow down', parameters: { retry_after: 60 } }
  // Returning true means that the response was written here; false leaves the method to the test
  // server.
  telegram.intercept = (method, response) => {
    if (!['sendMessage', 'editMessageText'].includes(method)) return false
    response.writeHead(429, { 'content-type': 'application/json' }).end(JSON.stringify(refusal))
    return true
  }
  model.answers = [{ text: 'A late answer.' }]
  telegram.write({ text: 'a last thing' })
  const unsent = join(homedir(), '.lumet-dadud/workspaces', workspaceId, 'messaging/unsent-answers.json')
  // The kill waits until the answer is on disk, since the next server can learn of it only from
  // there.
  await expect.poll(() => existsSync(unsent) && readFileSync(unsent, 'utf8')).toContain('A late answer.')
  await running.server.end('SIGKILL')
  // Lifted while no server runs, so the first attempt after the restart goes through.
  telegram.intercept = () => false
  running.server = await running.restart()
  await expect.poll(shown, { timeout: 20_000 }).toContain('A late answer.')

  model.answers = [{ text: 'Never finished', delay: 60_000 }]
  telegram.write({ text: 'one more' })
  // Shutting down before the model was asked would leave no answer to interrupt.
  await expect.poll(() => JSON.stringify(model.requests.at(-1))).toContain('one more')
  await running.server.end('SIGTERM')
  // Checked without polling: SIGTERM lets the server finish, and the notice must have been sent by
  // the time it has ended.
  expect(shown().at(-1)).toBe('⚠️ Response interrupted')
}, 90_000)
