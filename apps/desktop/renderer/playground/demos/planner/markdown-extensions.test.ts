import { MarkdownManager } from '@tiptap/markdown'
import { expect, test } from 'vitest'
import { createMarkdownExtensions } from './markdown-extensions'
import { TASKS } from './sample-plan'

/** The editor pads tables. */
const squeeze = (text: string) =>
  text.trim().replace(/ +/g, ' ').replace(/-{3,}/g, '---').replace(/\n+/g, '\n')

test('notes come out of the editor as they went in', () => {
  const manager = new MarkdownManager({ extensions: createMarkdownExtensions() })
  const texts = [...TASKS.map(({ notes }) => notes), '$$x$$ begins a sentence, at $5.']
  for (const text of texts) expect(squeeze(manager.serialize(manager.parse(text)))).toBe(squeeze(text))
})
