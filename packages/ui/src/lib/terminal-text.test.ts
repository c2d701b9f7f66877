/*
 * Checks that colour codes, window titles and overwritten states vanish, while line breaks stay.
 */
import { expect, test } from 'vitest'
import { readTerminalText } from './terminal-text'

test.each([
  ['\x1b[32m✓\x1b[0m passed', '✓ passed'],
  ['10%\r50%\r100%\ndone\r\n', '100%\ndone\n'],
  ['\x1b]0;title\x07text', 'text'],
])('%j reads %j', (output, text) => {
  expect(readTerminalText(output)).toBe(text)
})
