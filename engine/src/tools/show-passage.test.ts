/*
 * Checks how showPassage numbers and cuts lines, how linesOfPassage reads the range back from the
 * closing note, and with which advice binary content is refused.
 */
import { expect, test } from 'vitest'
import { linesOfPassage, showPassage } from './show-passage'

test('a file has as many lines as a table in it has rows, whether the last one is ended or not', () => {
  for (const content of ['id\n1\n2\n', 'id\n1\n2']) {
    expect(showPassage(content, { path: 'a.csv' })).toBe(content)
    const end = showPassage(content, { path: 'a.csv', offset: 2 })
    expect(end).toBe('1\n2\n\n[Lines 2 to 3 of 3]')
    // The last line shown, 3, equals the count in the note, so the range runs to the end of the
    // file, as Infinity.
    expect(linesOfPassage(end)).toEqual([2, Infinity])
    expect(() => showPassage(content, { path: 'a.csv', offset: 4 })).toThrow('only 3 lines')
  }
})

test('says of spreadsheets and pictures, which are no text, how they can be read', () => {
  const content = 'PK\x03\x04\0mimetypeapplication/vnd.oasis.opendocument.spreadsheet'
  expect(() => showPassage(content, { path: 'a.ods' })).toThrow('saved it as .xlsx')
  expect(() => showPassage('PK\0', { path: '汇总.xlsx' })).toThrow('the user attaches it')
  expect(() => showPassage('\x89PNG\0', { path: 'a.png' })).toThrow('you see it')
  expect(() => showPassage('\0', { path: 'a.bin' })).toThrow(/a\.bin is not a text file$/)
})
