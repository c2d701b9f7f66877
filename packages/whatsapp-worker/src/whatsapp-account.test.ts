import type { WhatsAppWorkerEvent } from '@lumet/messaging-gateway/whatsapp/worker-protocol'
import { EventEmitter } from 'node:events'
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { WhatsAppAccount } from './whatsapp-account'

let whatsapp: EventEmitter
let line: EventEmitter
const sendMessage = vi.fn(async () => {})
vi.mock('baileys', async (importOriginal) => ({
  ...(await importOriginal<typeof import('baileys')>()),
  fetchLatestWaWebVersion: async () => ({ version: [2, 3000, 0] }),
  makeWASocket: () => ({
    ev: (whatsapp = new EventEmitter()),
    ws: (line = new EventEmitter()),
    sendMessage,
    end() {},
  }),
}))

test('a message that the app has not taken is reported again by the next program', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'whatsapp-'))
  const settings = { pairingMode: 'qr', selfChatMode: false, authStateDir: join(folder, 'login') } as const
  async function start() {
    const reported: string[] = []
    const report = (event: WhatsAppWorkerEvent) => {
      if (event.type === 'incoming') reported.push(event.text)
    }
    const openMessagesPath = join(folder, 'open.json')
    const account = new WhatsAppAccount({ type: 'start', ...settings, openMessagesPath }, report)
    await account.connect()
    return { account, reported }
  }
  const write = (...texts: string[]) =>
    whatsapp.emit('messages.upsert', {
      messages: texts.map((text) => ({
        key: { id: text, remoteJid: '222@s.whatsapp.net' },
        message: { conversation: text },
      })),
    })

  const first = await start()
  write('one', '/new', 'two')
  expect(first.reported).toEqual(['one', '/new', 'two'])
  first.account.forget('one')
  const second = await start()
  // WhatsApp may bring it once more, too.
  write('two')
  expect(second.reported).toEqual(['two'])
  second.account.forget('two')
  expect((await start()).reported).toEqual([])
})

test('what went into a dead line goes out again under its id, and what was confirmed does not', async () => {
  const authStateDir = mkdtempSync(join(tmpdir(), 'whatsapp-'))
  const settings = { pairingMode: 'qr', selfChatMode: false, authStateDir } as const
  const account = new WhatsAppAccount({ type: 'start', ...settings }, () => {})
  await account.connect()
  const send = (text: string) => account.send({ type: 'send_text', id: text, channelId: 'ann', text })
  const [confirmed, lost, alsoLost] = [await send('confirmed'), await send('lost'), await send('also lost')]
  line.emit('CB:ack,class:message', { attrs: { id: confirmed } })
  sendMessage.mockClear()
  await account.connect()
  whatsapp.emit('connection.update', { connection: 'open' })
  const next = await send('next')
  expect(sendMessage.mock.calls).toEqual([
    ['ann', { text: 'lost' }, { messageId: lost }],
    ['ann', { text: 'also lost' }, { messageId: alsoLost }],
    ['ann', { text: 'next' }, { messageId: next }],
  ])

  for (const id of [lost, alsoLost, next]) line.emit('CB:ack,class:message', { attrs: { id } })

  // The library still waits for an answer over the old line.
  let fail = (_error: Error) => {}
  sendMessage.mockImplementationOnce(() => new Promise((_resolve, reject) => (fail = reject)))
  const late = send('late')
  await account.connect()
  whatsapp.emit('connection.update', { connection: 'open' })
  const [, , { messageId }] = sendMessage.mock.lastCall as unknown as [string, object, { messageId: string }]
  line.emit('CB:ack,class:message', { attrs: { id: messageId } })
  fail(new Error('Connection Closed'))
  expect(await late).toBe(messageId)
})
