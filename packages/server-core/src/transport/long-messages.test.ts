/*
 * Runs nine calls of `callForPieces` over one shared `PieceTurns` and checks the order of results
 * and the number of pieces under way.
 */
import { setTimeout as pause } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { callForPieces, PieceTurns } from './long-messages'

test('however many files are read at once, few pieces of them hold up what else is said', async () => {
  const turns = new PieceTurns()
  let underWay = 0
  let most = 0
  const call = async (piece: number) => {
    most = Math.max(most, ++underWay)
    await pause(1)
    underWay--
    return piece
  }
  const pieces = [1, 2, 3, 4, 5]
  const files = Array.from({ length: 9 }, () => callForPieces(pieces, call, turns))
  expect(await Promise.all(files)).toEqual(files.map(() => pieces))
  // Turns start at one; the first quick piece raises the limit to four.
  expect(most).toBe(4)
})
