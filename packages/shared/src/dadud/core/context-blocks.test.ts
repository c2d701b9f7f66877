/*
 * Checks which parts of a conversation survive when it is retold to an engine, and how much of
 * each. Most inputs are runs of one repeated letter, so the length of a run in the result shows
 * where a text was cut. The sizes are chosen close to the limits in context-blocks, so changing a
 * limit there can break these tests.
 */
import { expect, test } from 'vitest'
import type { ContextMessage } from './agent-types'
import {
  buildBranchSeedContext,
  buildConversationSummaryPrompt,
  buildOlderWords,
  buildRecoveryContext,
} from './context-blocks'

/**
 * Begins with the user and alternates, so an even count ends with an answer.
 */
const messages = (count: number, length: number): ContextMessage[] =>
  Array.from({ length: count }, (_, i) => ({
    type: i % 2 ? 'assistant' : 'user',
    content: 'x'.repeat(length),
  }))

// In the last case the newest answer takes 23,500 of 24,000 characters. The 500 left are below the
// minimum of 1000, so both earlier answers are cut to 1000.
test('a lost conversation is told by its messages, long answers before the last cut', () => {
  expect(buildRecoveryContext([])).toBeUndefined()
  expect(buildRecoveryContext(messages(2, 1000))).toMatch(
    /\n\n\[User\]: x{1000}\n\n\[Assistant\]: x{1000}\n\n/,
  )
  // "Today" in it is no other day.
  const dated = { type: 'user', content: 'Sales of today?', timestamp: Date.UTC(2026, 11, 31, 9) } as const
  // Months count from 0 in Date.UTC, so 11 is December.
  expect(buildRecoveryContext([dated])).toContain('[User, 2026-12-31T09:00 UTC]: Sales of today?')
  // The rules for all figures were said at the beginning.
  const rules: ContextMessage = { type: 'user', content: `${'r'.repeat(2000)} never customer 2` }
  // Six messages are retold in full form; the rules come before them and arrive through
  // buildOlderWords.
  expect(buildRecoveryContext([rules, ...messages(10, 10)])).toContain('never customer 2')
  // The user goes on from the last answer, perhaps from the end of its table.
  expect(buildRecoveryContext(messages(6, 23_500))).toMatch(
    /(Assistant\]: x{1000}\.\.\.\[truncated\]\n\n[^]*){2}Assistant\]: x{23500}\n\n[^]*\n\n$/,
  )
})

test('a branch is seeded with the last messages before it, and all that was said in them', () => {
  // Of 25 messages the first drops out. Twelve answers of 2000 characters fill their 24,000
  // exactly, and so do the twelve user messages.
  const block = buildBranchSeedContext([{ type: 'user', content: 'too old' }, ...messages(24, 2000)])
  expect(block).not.toContain('too old')
  expect(block?.match(/(User|Assistant)\]: x{2000}\n/g)).toHaveLength(24)
})

test('a branch hears the rules at the start of a long chat whole', () => {
  const words = (length: number): ContextMessage => ({ type: 'user', content: 'x'.repeat(length) })
  // The last 24 are left out as already told, so 126 of these stay beside the long message and
  // take 7560 characters. That leaves 16,440 of 24,000 for it: 9000 fit whole, 90,000 are cut.
  const questions = Array.from({ length: 150 }, () => words(60))
  expect(buildOlderWords([words(9000), ...questions])).toMatch(/x{9000}\n/)
  // What is too long for all takes no more than the room that is left.
  const long = buildOlderWords([words(90_000), ...questions])
  expect(long).toMatch(/x{15000}\.\.\.\[truncated\]/)
  expect(long.match(/x/g)!.length).toBeLessThanOrEqual(24_000)
})

test('a skill that the user called before holds in a branch', () => {
  const asked: ContextMessage = { type: 'user', content: '[skill:.agents:house-rules] Sales?' }
  expect(buildBranchSeedContext([asked])).toContain('[User]: @house-rules Sales?')
})

test('a branch can tell how its last answers came about', () => {
  const answer = (calls: string[]): ContextMessage => ({ type: 'assistant', content: 'So many', calls })
  const long = Array.from({ length: 5 }, () => 'x'.repeat(4001))
  const block = buildBranchSeedContext([answer(['SELECT 1']), answer(long), answer(['SELECT 2', 'SELECT 3'])])
  expect(block).toContain('So many\n[Tool calls behind this answer:\nSELECT 2\nSELECT 3]')
  expect(block?.match(/x{4000}\.\.\.\[truncated\]/g)).toHaveLength(5)
  // Five cut calls with their line breaks take 20,074 characters. The second such answer overdraws
  // the 24,000, and since the room stays negative, the short call before it is dropped too.
  expect(buildBranchSeedContext([answer(['SELECT 1']), answer(long), answer(long)])).not.toContain('SELECT')
})

test('a summary is asked of all that the user said, and of answers as far as there is room', () => {
  expect(buildConversationSummaryPrompt([])).toBeUndefined()
  const rules: ContextMessage = { type: 'user', content: `${'r'.repeat(9000)} never customer 2` }
  // Every second message is an answer, so 500 remain.
  const answers = messages(1000, 800).filter(({ type }) => type === 'assistant')
  const prompt = buildConversationSummaryPrompt([rules, ...answers])!
  expect(prompt.includes('never customer 2')).toBe(true)
  expect(prompt.endsWith(`Assistant]: ${'x'.repeat(800)}`)).toBe(true)
  // The newest 30 answers fit whole into 24,000 characters. The other 470 get 24,000 / 501,
  // rounded down to 47 each, about 46,100 in all.
  expect(prompt.match(/x/g)!.length).toBeLessThan(50_000)
})
