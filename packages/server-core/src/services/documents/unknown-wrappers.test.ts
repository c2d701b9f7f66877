/*
 * Checks that a drawing's text is copied into its fallback.
 */
import { expect, test } from 'vitest'
import { unwrapText } from './unknown-wrappers'

test('the text of a drawing takes the place of its old form, however much is drawn', () => {
  const text = '<w:txbxContent>North</w:txbxContent>'
  // Half a million tags before the text show that the pattern copes with large drawings.
  const drawing = `<mc:Choice Requires="wpg">${'<a:pt x="1" y="2"/>'.repeat(500_000)}${text}</mc:Choice>`
  expect(unwrapText(`${drawing}<mc:Fallback><w:pict/></mc:Fallback>`).slice(drawing.length)).toBe(
    `<mc:Fallback><w:pict>${text}</w:pict></mc:Fallback>`,
  )
})
