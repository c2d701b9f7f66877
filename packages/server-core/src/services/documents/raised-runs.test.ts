/*
 * Checks which runs get the superscript tag, comparing whole paragraphs before and after.
 */
import { expect, test } from 'vitest'
import { markRaisedRuns } from './raised-runs'

test('letters are raised by hand or a style, but not a whole line that is put higher', () => {
  const run = (text: string, looks = '') => `<w:r><w:rPr>${looks}</w:rPr><w:t>${text}</w:t></w:r>`
  const [higher, noted] = ['<w:position w:val="7"/>', '<w:rStyle w:val="Note"/>']
  const raised = '<w:vertAlign w:val="superscript"/>'
  const styles = `<w:style w:type="character" w:styleId="Note"><w:rPr>${raised}</w:rPr></w:style>`
  const mark = (...runs: string[]) => markRaisedRuns(`<w:p>${runs.join('')}</w:p>`, styles)
  // The 1 is raised because it follows a word of normal height, the 2 because the run before it
  // was raised.
  expect(mark(run('2023'), run('1', higher), run('2', higher), run(' kg'))).toBe(
    `<w:p>${run('2023')}${run('1', raised + higher)}${run('2', raised + higher)}${run(' kg')}</w:p>`,
  )
  expect(mark(run('2023'), run('1', noted))).toContain(run('1', raised + noted))
  // No run of normal height comes before 12, so it isn't raised, and 34 has nothing to carry on
  // from.
  const line = [run('12', higher), run('34', higher)]
  expect(mark(...line)).toBe(`<w:p>${line.join('')}</w:p>`)
})
