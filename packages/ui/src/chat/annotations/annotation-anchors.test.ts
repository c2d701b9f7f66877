/*
 * Checks that a passage described in one text is found in another drawing of it, or not at all
 * rather than in the wrong place. Each test makes selectors with describePassage and gives them to
 * findPassage with a changed text, in some cases with the bounds of table rows. Offsets count
 * UTF-16 units, and the expected numbers hold only for these exact strings.
 */
import { expect, it } from 'vitest'
import { describePassage, findPassage } from './annotation-anchors'

it('finds the same one of several equal words after the text has moved', () => {
  const text = 'The total is 5. The total of March is 3.'
  const start = text.lastIndexOf('total')
  const selectors = describePassage(text, { start, end: start + 5 })
  expect(findPassage(text, selectors)).toMatchObject({ start })
  expect(findPassage(`Copy\n${text}`, selectors)).toMatchObject({ start: start + 5 })
  expect(findPassage('Nothing of it is left.', selectors)).toBeUndefined()
  expect(findPassage(text, [{ type: 'text-position', start: 0, end: 3 }])).toMatchObject({ start: 0, end: 3 })
  const older = describePassage('Pens1234Ink5', { start: 4, end: 11 })
  // The bare 1234Ink is found with blanks ignored, and the result is counted back in the drawn
  // text: from 5 to 14, over '12 34 Ink'.
  expect(findPassage('Pens 12 34 Ink 5', older)).toMatchObject({ start: 5, end: 14 })
  const olderCell = describePassage('Pen1Rome2Rome3Bonn4Rome5', { start: 9, end: 13 })
  expect(findPassage('Pen 1 Rome 2 Rome 3 Bonn 4 Rome 5', olderCell)).toMatchObject({ start: 13, end: 17 })
})

it('finds a cell again where the table is scrolled or ordered, and no other in its place', () => {
  const selectors = describePassage('ID City 1 Rome 5 2 Bonn 7 3 Bonn 9 4 Rome 8', { start: 28, end: 32 })
  const found = (text: string) => {
    const passage = findPassage(text, selectors)
    return passage && text.slice(0, passage.start)
  }
  // The wanted Bonn agrees by one character on either side, the 3 and the 9, and so scores 2; the
  // other one scores 0.
  expect(found('ID City 4 Rome 8 3 Bonn 9 2 Bonn 7 1 Rome 5')).toBe('ID City 4 Rome 8 3 ')
  expect(found('ID City … 3 Bonn 9 … 61 Bonn 4 62 Rome 3 …')).toBe('ID City … 3 ')
  // The … says that rows are left out, so the remaining Bonn, with a score of 0, isn't taken for
  // the one that may be among them.
  expect(found('ID City … 61 Bonn 4 62 Rome 3 …')).toBeUndefined()
  const below = describePassage('ID City … 4 Rome 8 All sold.', { start: 19, end: 28 })
  expect(findPassage('ID City 1 Rome 5 … All sold.', below)).toEqual({ start: 19, end: 28 })
})

it('finds the figure of a row in no other row', () => {
  const read = (...lines: string[]) => {
    const text = lines.join(' ')
    const starts = lines.map((_, i) => lines.slice(0, i).join(' ').length + Math.min(i, 1))
    return { text, rows: lines.map((line, i) => ({ start: starts[i]!, end: starts[i]! + line.length })) }
  }
  const made = read('sum id', 'paid 10 6', 'paid 20 7', 'open 10 8').text
  const selectors = describePassage(made, { start: 22, end: 24 })
  const find = (...lines: string[]) => {
    const { text, rows } = read(...lines)
    return findPassage(text, selectors, rows)?.start
  }
  expect(find('sum id', 'open 10 8', 'paid 20 7', 'open 20 3')).toBe(22)
  expect(find('sum id', 'paid 20 121', 'paid 20 9')).toBeUndefined()
  const { text, rows } = read('sum id', 'open 10 8')
  // Outside the rows, this 20 gets 500 for the … before it and 0 for what follows. Where rows are
  // given, a match needs more than 500.
  expect(findPassage(`${text} … 20 in all`, selectors, rows)).toBeUndefined()
  const above = describePassage('Sold: 3 rows sum 1', { start: 0, end: 4 })
  expect(findPassage('Sold: 1 row sum', above, [{ start: 12, end: 15 }])).toMatchObject({ start: 0 })
  const title = describePassage('sum id sum open 2 paid 1', { start: 0, end: 3 })
  const ordered = read('sum', 'id sum', 'paid 1', 'open 2')
  // The title scores 1000 for having nothing before it and 5 for 'idsum' after it. The same word
  // in the row gets 500 on each side and loses by 1000 to 1005.
  expect(findPassage(ordered.text, title, ordered.rows.slice(1))).toMatchObject({ start: 0 })
})

it('finds a figure again that is written otherwise in another country', () => {
  const selectors = describePassage('Sum Jan 1.234,50 € 7 Feb 99,50 € 7', { start: 8, end: 18 })
  // The emoji takes two UTF-16 units, so the way back from the text without blanks and signs must
  // count in units, not in characters.
  const text = '😀 Sum Jan €1,234.50 7 Feb €99.50 7'
  const rows = [text.indexOf('Jan'), text.indexOf('Feb')].map((start, i) => ({ start, end: [22, 35][i]! }))
  const found = findPassage(text, selectors, rows)
  expect(found && text.slice(found.start, found.end)).toBe('1,234.50')
  const others = text.replace('1,234.50', '1,234.51')
  expect(findPassage(others, selectors, rows)).toBeUndefined()
  // With the same digits, another one may be a hundred times as much.
  const cents = describePassage('2.50 paid', { start: 0, end: 4 })
  expect(findPassage('250 paid', cents, [{ start: 0, end: 8 }])).toBeUndefined()
})
