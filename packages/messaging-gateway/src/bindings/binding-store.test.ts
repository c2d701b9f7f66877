/*
 * Checks the store of chat bindings through real files in fresh temporary folders. One test feeds
 * it damaged entries and a damaged file; the other walks one store through binding, renaming and
 * unbinding, counts the change reports and reads the result back with a second store.
 */
import { mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { BindingStore } from './binding-store'

const CHAT = { workspaceId: 'w', sessionId: 's', platform: 'whatsapp', channelId: 'c' } as const

/**
 * With `older`, the text stands in the older folder and the store opens on a subfolder that
 * doesn't exist yet, so it must copy the file forward first.
 */
function storeWith(text: string, older?: string): { store: BindingStore; folder: string } {
  const folder = mkdtempSync(join(tmpdir(), 'bindings-'))
  writeFileSync(join(folder, 'bindings.json'), text)
  return { store: new BindingStore(older ? join(folder, 'new') : folder, older && folder), folder }
}

test('a damaged entry costs only itself, and a damaged file is kept', () => {
  const off = { ...CHAT, channelId: 'off', enabled: false, config: { streamResponses: false } }
  const { store } = storeWith(JSON.stringify([null, { platform: 'sms' }, off, CHAT]))
  expect(store.getAll().map(({ channelId, config }) => [channelId, config.responseMode])).toEqual([
    ['off', 'final_only'],
    ['c', 'progress'],
  ])
  // The disabled chat is listed by `getAll` but serves no session.
  expect(store.findBySession('s').map(({ channelId }) => channelId)).toEqual(['c'])

  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { store: empty, folder } = storeWith('[{')
  empty.bind(CHAT)
  expect(readFileSync(join(folder, 'bindings.json.damaged'), 'utf8')).toBe('[{')
})

test('a chat has one session, a session any number of chats, and only what was stored is told', () => {
  const { store, folder } = storeWith('[]', 'older')
  const changed = vi.fn()
  store.onChange(changed)
  store.bind(CHAT)
  const { config } = store.bind({ ...CHAT, config: { approvalChannel: 'chat' } })
  expect(config.approvalChannel).toBe('app')
  store.bind({ ...CHAT, platform: 'telegram' })
  store.renameSession('s', 'next')
  expect(new BindingStore(join(folder, 'new')).findBySession('next')).toEqual(store.getAll())
  expect(store.unbindSession('s') + store.unbindSession('next', 'whatsapp')).toBe(1)
  expect(store.unbind('whatsapp', 'c') || store.unbindById('nothing')).toBe(false)
  // Three binds, the rename and one removal make five; the calls that matched nothing report
  // nothing.
  expect(changed).toHaveBeenCalledTimes(5)
  expect(readdirSync(folder)).toEqual(['bindings.json', 'new'])
})
