/*
 * Checks how two texts are compared and how ready diffs are read, down to those with missing or
 * wrong line numbers. Most cases go through `draw`, which turns rows into short strings so that
 * numbers, signs and folds can be compared at once.
 */
import { expect, test } from 'vitest'
import { diffTexts, readUnifiedDiff, type Diff } from './diff-rows'

/** Each row as "old|new sign", with folded ones in one. */
const draw = ({ sections }: Diff) =>
  sections.flatMap(({ rows, isFolded }) =>
    isFolded
      ? [`… ${rows.length}`]
      : rows.map(
          ({ kind, oldNumber = '', newNumber = '' }) =>
            `${oldNumber}|${newNumber}${{ same: '', added: '+', removed: '-' }[kind]}`,
        ),
  )

test('numbers both sides and folds what is far from a change', () => {
  const lines = Array.from({ length: 20 }, (_, i) => `line ${i}`)
  const diff = diffTexts(lines.join('\n'), lines.with(9, 'other').join('\n'))
  expect(draw(diff)).toEqual(['… 6', '7|7', '8|8', '9|9', '10|-', '|10+', '11|11', '12|12', '13|13', '… 7'])
  expect(diff).toMatchObject({ added: 1, removed: 1 })
})

test('marks the words that changed, unless nearly all did', () => {
  const [removed, added] = diffTexts('const a = 1;', 'const b = 1;').sections[0]!.rows
  // Ranges count characters and leave out their end, so [6, 7] is just the name.
  expect([removed!.changed, added!.changed]).toEqual([[[6, 7]], [[6, 7]]])
  expect(diffTexts('const a = 1', 'import { b } from c').sections[0]!.rows[0]!.changed).toBeUndefined()
})

test('a new file is all added, an empty one has no lines', () => {
  expect(draw(diffTexts('', 'a\nb\n'))).toEqual(['|1+', '|2+'])
  expect(draw(diffTexts('', ''))).toEqual([])
  // The first line counts as unchanged though only the new text has a line break after it.
  expect(draw(diffTexts('a', 'a\nb'))).toEqual(['1|1', '|2+'])
})

test('reads a ready diff with its own numbers', () => {
  // The line with the backslash is a remark about the file and must not become a row.
  const text = '--- a/x\n+++ b/x\n@@ -10,2 +10,2 @@\n same\n-old\n+new\n\\ No newline at end of file\n'
  const diff = readUnifiedDiff(text)
  expect(draw(diff)).toEqual(['10|10', '11|-', '|11+'])
  expect(diff).toMatchObject({ oldText: 'same\nold', newText: 'same\nnew' })
})

test('tells the files of a diff apart', () => {
  const change = '@@ -1 +1 @@\n-a\n+b\n'
  const text = `diff --git a/x b/x\n--- a/x\n+++ b/x\n${change}@@ -9 +9 @@\n-a\n+b
diff --git a/old b/new\nsimilarity index 100%\nrename from old\nrename to new
diff --git a/gone b/gone\n--- a/gone\n+++ /dev/null\n@@ -1 +0,0 @@\n-a\n`
  // Only the first hunk of a file carries its name, and a mere rename still yields a section
  // without rows.
  const { sections } = readUnifiedDiff(text)
  expect(sections.map(({ fileName, rows }) => [fileName, rows.length])).toEqual([
    ['x', 2],
    [undefined, 2],
    ['old → new', 0],
    ['gone', 1],
  ])
})

test('reads a diff that has no numbers', () => {
  const diff = readUnifiedDiff('--- a/x\n+++ b/x\nselect\n-  1\n+  2\n')
  expect(draw(diff)).toEqual(['|', '|-', '|+'])
  expect(diff.sections[0]!.fileName).toBe('x')
  // The header promises nine lines but two follow, so the numbers are dropped and the header
  // itself stays as an unchanged row.
  expect(draw(readUnifiedDiff('@@ -1,9 +1,9 @@\n-  1\n+  2\n'))).toEqual(['|', '|-', '|+'])
  // A comment of SQL that was removed reads like a file's name.
  expect(draw(readUnifiedDiff(' select\n--- one\n+-- two\n'))).toEqual(['|', '|-', '|+'])
  expect(diff).toMatchObject({ oldText: 'select\n  1', newText: 'select\n  2', added: 1, removed: 1 })
})
