/*
 * Plays presses and typing through pickOption and typeOther, then checks the answer that the
 * resulting entry gives.
 */
import type { UserQuestion } from '@lumet/shared/dadud/permission-request'
import { expect, test } from 'vitest'
import { answerForQuestion, collectAnswers, EMPTY_ENTRY, pickOption, typeOther } from './question-answers'

const options = ['A', 'B'].map((label) => ({ label, description: '' }))
const one: UserQuestion = { question: 'Which?', header: 'One', options }
const many: UserQuestion = { ...one, multiSelect: true }

/** Presses options, and types what stands behind "other:". */
const play = (question: UserQuestion, steps: string[]) =>
  steps.reduce(
    (entry, step) =>
      step.startsWith('other:')
        ? typeOther(question, entry, step.slice(6))
        : pickOption(question, entry, step),
    EMPTY_ENTRY,
  )

// With a single choice, the last act wins: typing "x" drops A, and picking A again drops "x". Even
// a lone space drops A, and trimmed to nothing it leaves no answer. With several choices, the
// order is that of picking, and the typed text comes last.
test.each([
  [one, ['A', 'B'], 'B'],
  [one, ['A', 'other:x'], 'x'],
  [one, ['A', 'other:x', 'A'], 'A'],
  [one, ['A', 'A'], undefined],
  [one, ['A', 'other: '], undefined],
  [one, ['other:x', 'other:'], undefined],
  [many, ['B', 'A', 'other:C '], 'B, A, C'],
  [many, ['B', 'A', 'B'], 'A'],
  [many, ['other: '], undefined],
])('%j: %j answers %s', (question, steps, answer) => {
  expect(answerForQuestion(question, play(question, steps))).toBe(answer)
})

test('all questions are answered together', () => {
  const entries = [play(one, ['A'])]
  // The second question has no entry yet, which counts as an empty one, so no answers are given at
  // all.
  expect(collectAnswers([one, many], entries)).toBeUndefined()
  expect(collectAnswers([one, many], [...entries, play(many, ['B', 'A'])])).toEqual({ 0: 'A', 1: 'B, A' })
})
