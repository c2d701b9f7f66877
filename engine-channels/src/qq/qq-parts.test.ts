import { homedir } from 'node:os'
import { join } from 'node:path'
import { writeFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { refreshDelay } from './access-token'
import { matchKeywords } from './keyword-triggers'
import { validateGatewayUrl } from './open-api'
import { RoutingState } from './routing-state'

test('the token only goes to the platform itself', () => {
  expect(validateGatewayUrl('wss://user:pass@API.QQ.COM/ws')).toBe('wss://api.qq.com/ws')
  for (const url of ['ws://api.qq.com', 'wss://qq.com', 'wss://notqq.com', 'wss://api.qq.com.evil.com', 'x'])
    expect(() => validateGatewayUrl(url)).toThrow('QQ Bot gateway URL')
})

test('a token is replaced well before it ends', () => {
  expect([7200, 60, 40, 5, 0].map((seconds) => refreshDelay(seconds * 1000))).toEqual([
    5_760_000, 30_000, 10_000, 4000, 0,
  ])
})

test('keywords match as words, or anywhere where no spaces part them', () => {
  const matches = matchKeywords(['bot', '报表', 'c++', ''])
  expect(['hey bot!', 'BOT', '看报表吧', 'in C++ now'].map(matches)).toEqual([true, true, true, true])
  expect(['robot', 'bots', 'c'].map(matches)).toEqual([false, false, false])
})

test('only what can be true comes back from the file', () => {
  const path = join(homedir(), 'state.json')
  const log: string[] = []
  const future = { msgId: 'm', timestamp: Date.now() + 600_000 }
  writeFileSync(
    path,
    JSON.stringify({
      chatTypeMap: [['team', 'group'], ['x', 'other'], 'garbage'],
      replyMsgId: [
        ['ann', 'm1'],
        ['bob', future],
      ],
      msgSeqMap: [
        ['m1', 2],
        ['m2', -1],
        ['k'.repeat(257), 1],
      ],
    }),
  )
  const state = new RoutingState(path, (text) => log.push(text))
  state.open()
  expect([...state.chatTypeMap, ...state.msgSeqMap]).toEqual([
    ['team', 'group'],
    ['m1', 2],
  ])
  expect([...state.replyMsgId.keys()]).toEqual(['ann'])
  expect(log).toEqual([
    'restoreQQState: accepted 1 chatTypeMap entries (rejected 2)',
    'restoreQQState: accepted 1 replyMsgId entries (rejected 1)',
    'restoreQQState: accepted 1 msgSeqMap entries (rejected 2)',
  ])
  state.close()
  state.open()
  expect(state.replyMsgId.get('ann')!.msgId).toBe('m1')
  state.close()
})
