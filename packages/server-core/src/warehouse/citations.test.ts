import { expect, test } from 'vitest'
import {
  composeCitationBlock,
  forgetTavrelSession,
  getSessionCitations,
  renameTavrelSession,
  setSessionCitations,
} from './citations'

const passage = (chunk: string, length: number) => ({
  base: 'B',
  doc: 'D',
  chunk,
  content: chunk.repeat(length),
  ref: {},
})

test('passages that exceed the budget are dropped and named, shorter ones behind them stay', () => {
  const { block, dropped } = composeCitationBlock([
    passage('a', 5000),
    passage('b', 2000),
    passage('c', 1000),
  ])
  expect(dropped).toEqual(['B / D / b'])
  expect(block).toContain('【引用】B / D / a\n')
  expect(block).toContain('【引用】B / D / c\n')
  expect(composeCitationBlock([passage('a', 6001)])).toEqual({ block: '', dropped: ['B / D / a'] })
})

test('pins reach a session under each id that it has had, and those of its newest id stay', () => {
  const pinned = (id: string) => getSessionCitations(id).map(({ chunk }) => chunk)
  setSessionCitations('old', [passage('a', 1)])
  renameTavrelSession('old', 'new')
  expect(pinned('new')).toEqual(['a'])
  setSessionCitations('old', [passage('b', 1)])
  expect(pinned('new')).toEqual(['b'])

  setSessionCitations('other', [passage('c', 1)])
  setSessionCitations('newest', [passage('d', 1)])
  renameTavrelSession('other', 'newest')
  expect(pinned('newest')).toEqual(['d'])
  forgetTavrelSession('newest')
  expect(pinned('newest')).toEqual([])
})
