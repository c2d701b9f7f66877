/*
 * Pins the exact Markdown that a whole turn becomes, and the rules by which an error's raw text is
 * cut or left out.
 */
import { expect, it } from 'vitest'
import { technicalDetails } from './ErrorMessage'
import { formatTurnAsMarkdown } from './format-turn'
import type { AssistantTurn } from './turn-types'

it('writes a turn as a document whose fences hold whatever a tool gave', () => {
  const turn: AssistantTurn = {
    type: 'assistant',
    turnId: 't',
    timestamp: 0,
    isStreaming: false,
    isComplete: true,
    activities: [
      { id: '1', type: 'intermediate', status: 'completed', timestamp: 0, content: 'I read it.' },
      { id: '2', type: 'tool', status: 'completed', timestamp: 0, toolName: 'Read', content: '```\nx\n```' },
    ],
    response: { text: 'Done.', isStreaming: false },
  }
  // The result holds a run of three backticks, so its fence gets four. Without any input, no json
  // block stands before it.
  expect(formatTurnAsMarkdown(turn)).toBe(
    'I read it.\n\n### Read\n\n````text\n```\nx\n```\n````\n\n---\n\nDone.',
  )
})

it('cuts the raw text of an error, and leaves it out where a line repeats it', () => {
  const raw = (length: number) => technicalDetails({ errorOriginal: 'x'.repeat(length) })
  expect(raw(200)).toEqual([`Raw: ${'x'.repeat(200)}`])
  // 200 characters pass whole; one more is cut off and replaced by dots.
  expect(raw(201)).toEqual([`Raw: ${'x'.repeat(200)}...`])
  const errorDetails = ['Raw error: no']
  expect(technicalDetails({ errorDetails, errorOriginal: 'no' })).toEqual(errorDetails)
})
