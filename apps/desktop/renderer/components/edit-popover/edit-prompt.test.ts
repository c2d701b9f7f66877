/*
 * Checks that the request block stands once before the user's words, that the badge spans exactly
 * that block, and that a prompt fed back in gets a fresh block in place of its old one.
 */
import { expect, test } from 'vitest'
import { buildEditPrompt } from './edit-prompt'

test('a request names the file before the words of the user, and once only', () => {
  const context = { label: 'Labels', filePath: '/w/labels/config.json' }
  const { prompt, badges } = buildEditPrompt(context, 'Add <Bug>', 'Etiquetas')
  expect(prompt).toBe(
    '<edit_request>\n<label>Labels</label>\n<file>/w/labels/config.json</file>\n</edit_request>\n\nAdd <Bug>',
  )
  const [badge] = badges
  expect(prompt.slice(badge!.start, badge!.end)).toBe(badge!.rawText)
  expect(prompt.slice(badge!.end)).toBe('Add <Bug>')
  expect(badge!.collapsedLabel).toBe('Etiquetas')

  // The finished prompt goes back in as instructions, now without a display label, so the badge
  // falls back to `Labels`.
  const explained = buildEditPrompt({ ...context, context: 'Two\nlines' }, prompt)
  expect(explained.prompt).toContain('\n<context>Two\nlines</context>\n')
  expect(explained.prompt.match(/<edit_request>/g)).toHaveLength(1)
  expect(explained.badges[0]!.label).toBe('Labels')
})
