/*
 * Checks where splitMarkdownBlocks cuts a text, that its cuts hold while the text grows, how it
 * treats very long blocks, and which notes and link targets go with a block.
 */
import { expect, it } from 'vitest'
import { splitMarkdownBlocks } from './split-blocks'

// Empty lines within a fence, a loose list or a formula are no place to cut. A definition keeps
// the short text whole, since its link would lose the target in a block of its own; a line of code
// that looks like one does not.
it.each([
  [
    'paragraphs and fences',
    'one\n\n```sql\nselect 1\n\n-- two\n```\n\nlast',
    ['one', '```sql\nselect 1\n\n-- two\n```', 'last'],
  ],
  ['a fence right after a text', 'one\n```\ncode\n```\ntwo', ['one', '```\ncode\n```', 'two']],
  ['a fence around another', '````md\n```\nx\n```\n\ny\n````', ['````md\n```\nx\n```\n\ny\n````']],
  ['headings alone', '# One\ntext\n## Two', ['# One', 'text', '## Two']],
  [
    'a loose list whole, with its code',
    '1. a\n\n   ```\n   x\n\n   y\n   ```\n\n2. b\n\nend',
    ['1. a\n\n   ```\n   x\n\n   y\n   ```\n\n2. b', 'end'],
  ],
  [
    'a loose list whole that begins right below a text',
    'By region:\n1. a\n\n    - x\n\n1. b\n\nend',
    ['By region:\n1. a\n\n    - x\n\n1. b', 'end'],
  ],
  ['a formula over empty lines', '$$\na\n\nb\n$$\n\nend', ['$$\na\n\nb\n$$', 'end']],
  [
    'nothing where a definition stands',
    'see [it][1]\n\n[1]: https://a.test',
    ['see [it][1]\n\n[1]: https://a.test'],
  ],
  [
    'beside lines of code that look like a definition',
    '```\n[INFO]: begun\n```\n\nend',
    ['```\n[INFO]: begun\n```', 'end'],
  ],
  [
    'a table from the text before it',
    'Two rows:\n| a |\n|---|\n| 1 |\n|---|\n\nend',
    ['Two rows:', '| a |\n|---|\n| 1 |\n|---|', 'end'],
  ],
  ['no empty blocks', '\n\n  \n\na\n\n\n\n', ['a']],
])('cuts %s', (_, text, blocks) => {
  // The fences above are closed, so none may be reported as open.
  expect(splitMarkdownBlocks(text)).toEqual({ blocks, isFenceOpen: false })
})

it('keeps the finished blocks while a text grows', () => {
  const text =
    '# Title\n\nOne **bold** line.\n\n- a\n\n- b\n\n```js\nlet x\n\nlet y\n```\n\n| a |\n|---|\n| 1 |\n\nEnd.'
  let before: string[] = []
  for (let end = 1; end <= text.length; end++) {
    const { blocks } = splitMarkdownBlocks(text.slice(0, end))
    // Only the last block may still change with the next character; those before it must stay
    // equal. While there are no blocks yet, both slices end at -1, which holds as long as the
    // first step brings no more than one.
    expect(blocks.slice(0, before.length - 1)).toEqual(before.slice(0, -1))
    before = blocks
  }
  expect(splitMarkdownBlocks('a\n\n```mermaid\ngraph TD').isFenceOpen).toBe(true)
})

it('cuts a paragraph or list without an end, but no code', () => {
  const count = (text: string) => splitMarkdownBlocks(text).blocks.length
  // This paragraph and the next have 50,000 characters each, the list 56,000.
  expect(count('on and on '.repeat(5000))).toBe(3)
  expect(count('一直这样，'.repeat(10_000))).toBe(3)
  expect(count('- on\n  and on\n'.repeat(4000))).toBe(3)
  // The fence is never closed, and its 60,000 characters still stay together.
  expect(count(`\`\`\`json\n${'1, '.repeat(20_000)}`)).toBe(1)
  // An address cut in two would no longer show its image.
  expect(count(`![](data:image/png;base64,${'A'.repeat(50_000)})`)).toBe(1)
})

it('gives each block of a long text its own notes whole, and knows how they are counted', () => {
  // The filler of 80,000 characters makes the text long enough to be cut in spite of its
  // definitions.
  const text = `One.[^b] [Site]\n\n${'on\n\n'.repeat(20_000)}Two.[^a]\n\n[^a]: See A,\np. 1\n\n    and more\n[^b]: See B\n\nEnd.\n\n[site]: https://a.test`
  const { blocks, notes } = splitMarkdownBlocks(text)
  // [Site] finds [site], as case does not count in labels.
  expect(blocks[0]).toBe('One.[^b] [Site]\n\n[^b]: See B\n\n[site]: https://a.test')
  expect(blocks[1]).toBe('on')
  // The note comes with its second line and its indented paragraph, while "End.", which refers to
  // nothing, gets no definition.
  expect(blocks.slice(-3, -1)).toEqual(['Two.[^a]\n\n[^a]: See A,\np. 1\n\n    and more', 'End.'])
  // Notes count in the order in which the text refers to them: b is first, though a is defined
  // before it.
  expect(notes).toEqual(['b', 'a'])
})
