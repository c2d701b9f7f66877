/*
 * Checks the gates for groups and direct messages on their own, then lets senders in through
 * pairing. The sender's side and the operator's use separate stores with the same channel name, so
 * an approval can reach the gate only through the files. The clock is faked so that codes can run
 * out at once.
 */
import { mkdirSync, readFileSync, readdirSync, statSync, writeFileSync } from 'node:fs'
import { beforeEach, expect, test, vi } from 'vitest'
import { getChannelFile, getChannelsFolder } from '../files/channel-files'
import { anEnvelope } from '../testing/try-channel'
import { DmGate, GroupGate } from './chat-gates'
import { PairingStore } from './pairing-store'
import { SenderGate } from './sender-gate'

const inGroup = anEnvelope({ isGroup: true, chatId: 'g' })

test.each([
  [undefined, {}, inGroup, 'disabled'],
  ['allowlist', { '*': { requireMention: false } }, inGroup, 'not_allowlisted'],
  ['allowlist', { g: { requireMention: false } }, inGroup, undefined],
  // A group with an entry of its own takes nothing from the others' entry.
  ['open', { g: {}, '*': { requireMention: false } }, inGroup, 'mention_required'],
  ['open', { '*': { requireMention: false } }, inGroup, undefined],
  ['open', {}, { ...inGroup, isReplyToBot: true }, undefined],
  ['disabled', {}, anEnvelope(), undefined],
] as const)('groups with policy %s and %j', (policy, groups, envelope, reason) => {
  const result = new GroupGate(policy, groups).check(envelope)
  expect(result.allowed ? undefined : result.reason).toBe(reason)
})

test('direct messages can be switched off without groups', () => {
  const gate = new DmGate('disabled')
  // The group message passes because this gate leaves groups to the other one.
  expect([anEnvelope(), inGroup].map((envelope) => gate.check(envelope).allowed)).toEqual([false, true])
})

beforeEach(() => {
  // Only the date stands still; real timers go on. Vitest runs the returned function after each
  // test.
  vi.useFakeTimers({ toFake: ['Date'] })
  return () => vi.useRealTimers()
})

test('a sender gets a code, and gets in once the operator has approved it', () => {
  // The slash cannot stand in a file name, so this also tries the encoding, which makes it
  // "my%2Fbot".
  const name = 'my/bot'
  const gate = new SenderGate('pairing', ['zoe'], new PairingStore(name))
  expect(gate.check('zoe', '')).toEqual({ allowed: true })
  // Three requests may wait at a time: a, b and c fill the places, a gets its first code again,
  // and d gets null.
  const codes = ['a', 'b', 'c', 'a', 'd'].map((id) => gate.check(id, '').pairingCode)
  expect(codes[0]).toMatch(/^[A-HJ-NP-Z2-9]{8}$/)
  expect([codes[3], codes[4]]).toEqual([codes[0], null])

  const operator = new PairingStore(name)
  // Codes are accepted in lower case too, and the empty name given above was replaced by the id.
  expect(operator.approve(codes[0]!.toLowerCase())).toMatchObject({ senderId: 'a', senderName: 'a' })
  expect(gate.check('a', '')).toEqual({ allowed: true })
  // Approvals count only under the pairing policy; a plain allowlist looks at the configured users
  // alone.
  expect(new SenderGate('allowlist', [], new PairingStore(name)).isAllowed('a')).toBe(false)
  expect(statSync(getChannelFile(name, '-allowlist.json')).mode & 0o777).toBe(0o600)

  // A code is valid for less than an hour, so at exactly 3,600,000 ms b's has run out. The old
  // requests no longer take up places, and d now gets a code.
  vi.setSystemTime(Date.now() + 3_600_000)
  expect(operator.approve(codes[1]!)).toBeNull()
  expect(gate.check('d', '').pairingCode).toMatch(/^.{8}$/)
})

test('a damaged allowlist is kept beside the new one', () => {
  mkdirSync(getChannelsFolder(), { recursive: true })
  const path = getChannelFile('hurt', '-allowlist.json')
  // Broken off in the middle, so it does not parse; "old" is not carried over into the new list.
  writeFileSync(path, '["old",')
  const store = new PairingStore('hurt')
  store.approve(store.createRequest('ann', 'Ann')!)
  expect(JSON.parse(readFileSync(path, 'utf8'))).toEqual(['ann'])
  expect(readdirSync(getChannelsFolder())).toContain('hurt-allowlist.json.damaged')
})
