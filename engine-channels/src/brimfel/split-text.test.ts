import { expect, test } from 'vitest'
import { extractTitle, splitChunks, splitTextChunks } from './split-text'

const lengths = (text: string) => splitChunks(text).map(({ length }) => length)

test('a long text is cut at the limit, and nowhere through a character or a fence', () => {
  expect(lengths('x'.repeat(3800))).toEqual([3800])
  expect(lengths('x'.repeat(3801))).toEqual([3800, 1])
  expect(lengths(Array.from({ length: 39 }, () => 'x'.repeat(99)).join('\n'))).toEqual([3799, 100])
  expect(lengths(`${'x'.repeat(3798)}\`\`\`code\`\`\``)).toEqual([3798, 10])
  expect(lengths(`${'x'.repeat(3799)}😀`)).toEqual([3799, 2])
  expect(splitTextChunks(`${'x'.repeat(99)}😀`, 100).map(({ length }) => length)).toEqual([99, 2])
})

test('figures are cut nowhere, in lists, code and long lines', () => {
  const figures = Array.from({ length: 500 }, (_, index) => `Shop ${index}: ${12_000 + index}`)
  const code = `\`\`\`\n${figures.join('\n')}\n\`\`\``
  for (const pieces of [
    splitChunks(figures.join('\n')),
    splitChunks(code),
    splitChunks(figures.join(' ')),
    splitTextChunks(figures.join(' '), 100),
  ])
    for (const figure of figures)
      expect(pieces.some((piece) => piece.includes(figure.split(': ')[1]!))).toBe(true)
})

test('a code block that is cut is a block in each piece', () => {
  const code = Array.from({ length: 200 }, (_, index) => `line ${index} ${'x'.repeat(50)}`).join('\n')
  const chunks = splitChunks(`Look:\n\`\`\`js\n${code}\n\`\`\`\ndone`)
  expect(chunks.length).toBeGreaterThan(2)
  for (const chunk of chunks) {
    expect(chunk.length).toBeLessThanOrEqual(3800)
    expect(chunk.split('```')).toHaveLength(3)
  }
  const withoutFences = chunks.join('').replaceAll('\n```', '').replaceAll('```', '')
  expect(withoutFences.replace(/\s/g, '')).toBe(`Look:js${code}done`.replace(/\s/g, ''))
})

test('a title is the first line without its marks', () => {
  const titles = ['## A heading that is quite long', '---\ntext', ''].map(extractTitle)
  expect(titles).toEqual(['A heading that is qu', 'Reply', 'Reply'])
})
