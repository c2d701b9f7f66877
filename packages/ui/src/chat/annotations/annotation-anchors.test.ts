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
  expect(findPassage('Pens 12 34 Ink 5', older)).toMatchObject({ start: 5, end: 14 })
  const olderCell = describePassage('Pen1Rome2Rome3Bonn4Rome5', { start: 9, end: 13 })
  expect(findPassage('Pen 1 Rome 2 Rome 3 Bonn 4 Rome 5', olderCell)).toMatchObject({ start: 13, end: 17 })
})
