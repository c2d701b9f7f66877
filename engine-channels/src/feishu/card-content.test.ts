/*
 * Checks how replies become cards and how incoming rich text becomes plain text. The first test
 * covers cutting at 4000 characters, the second tables, folding and titles, the third the reading
 * of a message. Expected lengths are counted in UTF-16 units, as strings count them.
 */
import { expect, test } from 'vitest'
import { buildCardContent, type CardOptions } from './card-content'
import { extractTitle, splitChunks, stripTables } from './card-text'
import { extractContent } from './message-content'

test('a long text is cut into messages, and a block of code goes on in the next one', () => {
  const lengths = (text: string) => splitChunks(text).map(({ length }) => length)
  expect(lengths('x'.repeat(4000))).toEqual([4000])
  expect(lengths('x'.repeat(9000))).toEqual([4000, 4000, 1000])
  // The emoji takes two units, so the text has 4001. A cut at 4000 would split the emoji, so the
  // first piece ends at 3999.
  expect(lengths(`${'x'.repeat(3999)}😀`)).toEqual([3999, 2])
  // About 5300 characters, enough for two pieces but not three.
  const code = Array.from({ length: 300 }, (_, index) => `const line${index} = 1`).join('\n')
  const chunks = splitChunks(`Look:\n\`\`\`ts\n${code}\n\`\`\``)
  expect(chunks).toHaveLength(2)
  expect(chunks[0]).toMatch(/= 1\n```$/)
  expect(chunks[1]).toMatch(/^```ts\nconst/)
  expect(lengths(`\`\`\`${'y'.repeat(5000)}\n${'x'.repeat(9000)}`).every((length) => length <= 4000)).toBe(
    true,
  )
  // 900 numbers of five digits with 899 spaces make 5399 characters, so a cut is needed, and it
  // must not fall inside a number.
  const figures = Array.from({ length: 900 }, (_, index) => `${12_000 + index}`)
  expect(splitChunks(figures.join(' ')).flatMap((chunk) => chunk.trim().split(' '))).toEqual(figures)
})

test('tables stand alone, and the end of a long reply is folded away', () => {
  const elements = (text: string, options: CardOptions = {}) =>
    (
      buildCardContent(text, options) as {
        body: { elements: { content?: string; elements?: [{ content: string }] }[] }
      }
    ).body.elements
  const table = '|a|\n|-|'
  // Five elements: two texts, two tables and the code block, in which a line with pipes is no
  // table.
  expect(elements(`one\n${table}\ntwo\n${table}\n\`\`\`\n|no table|\n\`\`\``)).toHaveLength(5)
  // Of 600 characters 200 stay visible and 400 go into the panel; 500 are still shown whole.
  const [start, panel] = elements('x'.repeat(600), { collapsible: true })
  expect(start!.content).toHaveLength(200)
  expect(panel!.elements![0].content).toHaveLength(400)
  expect(elements('x'.repeat(500), { collapsible: true })).toHaveLength(1)
  expect(stripTables(`${table}\n\n${table}\n\`\`\`\n|x|\n\`\`\``, '(表格)')).toBe(
    '(表格)\n\n(表格)\n```\n|x|\n```',
  )
  // Only the first line can give the title. "---" leaves nothing of it, so the default is used
  // rather than the "x" below.
  expect(['## Result: 42', '---\nx'].map(extractTitle)).toEqual(['Result: 42', 'Orvan Code'])
})

test('the text of a message in rich text is that of its own or first language', () => {
  // The bare 7 is no element and the image has no text, so neither leaves a trace in the result,
  // not even an empty last line.
  const post = {
    title: 'T',
    content: [[{ tag: 'text', text: 'a ' }, { tag: 'at', user_name: 'Bo' }, 7], [{ tag: 'img' }]],
  }
  for (const content of [post, { zh_cn: post }])
    expect(extractContent('post', JSON.stringify(content)).text).toBe('T\na @Bo')
})
