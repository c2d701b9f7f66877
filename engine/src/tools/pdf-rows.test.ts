/*
 * Checks that `layOut` turns pieces of text, placed by hand in points, into lines that keep
 * figures under their heads and columns of running text apart. No PDF is read for it.
 */
import { expect, test } from 'vitest'
import { layOut } from './pdf-rows'
import type { Piece } from './pdf-runs'

const print = (start: number, floor: number, str: string, size = 10): Piece => ({
  str,
  transform: [size, 0, 0, size, start, floor],
  width: (str.length * size) / 2,
})

test('figures stand in the row and column where one sees them, in whatever order they were drawn', () => {
  const cells = [
    [print(0, 100, 'Item'), print(100, 100, '2024'), print(130, 100, '2025')],
    // Browsers draw all lines of a cell before the next cell, which may be centred beside it.
    [print(0, 85, 'Bolts and'), print(0, 73, 'nuts'), print(110, 79, '1 200'), print(145, 79, '7')],
    [print(0, 60, 'Nails'), print(145, 60, '8')],
  ]
  // At 5 points a letter, "2024" would begin in column 20. Columns 9 to 19 are blank in all lines,
  // and narrowing keeps four of them, so it moves to 13.
  const page = ['Item         2024  2025', 'Bolts and', '               1 200  7', 'nuts']
  expect(layOut(cells.flat())).toBe([...page, 'Nails                 8'].join('\n'))
  // Others draw column after column.
  const byColumns = cells.flat().toSorted((one, other) => one.transform[4]! - other.transform[4]!)
  expect(layOut(byColumns)).toBe(layOut(cells.flat()))
  // A scan is often a little askew.
  expect(
    layOut([print(0, 60, 'Nails'), print(145, 57, '8'), print(0, 48, 'Glue'), print(145, 45, '9')]),
  ).toBe('Nails    8\nGlue     9')
  // The letters are 8 wide but 10 high, which marks them as stretched. So the gap of 6 between the
  // first two, 0.6 of the height, still joins them, though it is too wide within a figure; the
  // next gap, 18, parts them.
  const word = (start: number, str: string) => ({ str, transform: [8, 0, 0, 10, start, 0], width: 8 })
  expect(layOut([word(0, '12'), word(14, '345'), word(40, '6')])).toBe('12 345    6')
})

test('names that stand upright over narrow columns stay above their figures', () => {
  const stand = (start: number, str: string) => ({ str, transform: [0, 10, -10, 0, start, 97], width: 35 })
  const names = [stand(60, 'January'), stand(85, 'February'), stand(110, 'March')]
  // "February" has 25 points up to "March", less 4 to spare: 21 for 8 letters, or 2.625 each. At
  // the usual 5, the names would push "March" far right of its figure.
  const [head = '', row = ''] = layOut([...names, print(0, 85, 'Kiel'), print(108, 85, '8')]).split('\n')
  expect(Math.abs(head.indexOf('March') - row.indexOf('8'))).toBeLessThan(2)
})

// Some programs that read scans give their text no width.
test.each([150, 0])('running text in columns %d points wide is read one column after another', (width) => {
  const line = (start: number, floor: number) => ({
    ...print(start, floor, `a line of a long text at ${start}`),
    width,
  })
  // Twelve rows of more than 20 letters each count as running text; fewer than ten would be laid
  // out side by side like a table.
  const column = (start: number) => Array.from({ length: 12 }, (_, i) => line(start, 200 - i * 12))
  const text = layOut([...column(0), ...column(200), print(0, 230, 'Title'), print(0, 20, 'Page 1')])
  expect(text).toMatch(/^Title\n(\n?a line .* 0){12}\n(\na line .* 200){12}\n\nPage 1$/)
})
