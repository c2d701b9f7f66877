/*
 * Checks that strings and errors lose their control characters, while other values pass through
 * unchanged.
 */
import { expect, test, vi } from 'vitest'
import { protectTerminal } from './protect-terminal'

test('no name or error gives the terminal an order', () => {
  const write = vi.fn()
  const target = { log: write, info: write, warn: write, error: write }
  protectTerminal(target)
  // U+009B alone does what ESC and "[" do together.
  target.warn('Skipped "\u001B]0;owned\u0007"', new Error('\u009B2J'), { count: 1 })
  expect(write.mock.calls[0]!.map(String).join(' ')).not.toMatch(/[\u0007\u001B\u009B]/)
  expect(write.mock.calls[0]![2]).toEqual({ count: 1 })
})
