/*
 * Parses each sample note into a document, checks it against the editor's schema and serializes it
 * back, to show that a round trip keeps the markdown apart from spacing and the length of dashes.
 */
import { MarkdownManager } from '@tiptap/markdown'
import { getSchema } from '@tiptap/react'
import { expect, test } from 'vitest'
import { createMarkdownExtensions } from './markdown-extensions'
import { TASKS } from './sample-plan'

/** The editor pads tables. */
const squeeze = (text: string) =>
  text.trim().replace(/ +/g, ' ').replace(/-{3,}/g, '---').replace(/\n+/g, '\n')

test('notes come out of the editor as they went in', () => {
  const extensions = createMarkdownExtensions()
  const manager = new MarkdownManager({ extensions })
  const schema = getSchema(extensions)
  // flatMap drops empty notes. The added text begins with a formula that must stay inline and ends
  // with a price that must stay text.
  const texts = [...TASKS.flatMap(({ notes }) => notes || []), '$$x$$ begins a sentence, at $5.']
  for (const text of texts) {
    const notes = manager.parse(text)
    // Nothing can be typed beside what stands where it must not.
    schema.nodeFromJSON(notes).check()
    expect(squeeze(manager.serialize(notes))).toBe(squeeze(text))
  }
})
