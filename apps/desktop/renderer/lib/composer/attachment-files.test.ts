/*
 * Checks how attached and pasted files are classified, ordered, named and chosen. The functions
 * depend only on their arguments, so plain objects stand in for files and the clipboard where a
 * few fields are enough.
 */
import { expect, test } from 'vitest'
import {
  getPastedFiles,
  inferFileAttachmentMetadata,
  namePastedFiles,
  sortFilesForAttachmentInput,
} from './attachment-files'

// A specific type wins over the name, as with the PDF called image.png. An empty or general type
// lets the extension decide, in either case of letters; "png" has no dot and thus no extension.
test.each([
  ['pasted-image-1.png', '', 'image', 'image/png'],
  ['product-photo.JPG', 'application/octet-stream', 'image', 'image/jpeg'],
  ['clipboard', 'image/webp', 'image', 'image/webp'],
  ['image.png', 'application/pdf', 'pdf', 'application/pdf'],
  ['png', '', 'unknown', 'application/octet-stream'],
  ['notes.MD', '', 'text', 'application/octet-stream'],
  ['plan.xlsx', 'application/zip', 'office', 'application/zip'],
  ['with-macros.xlsm', '', 'office', 'application/octet-stream'],
])('%s of type "%s" is attached as %s', (name, raw, type, mimeType) =>
  expect(inferFileAttachmentMetadata(name, raw)).toEqual({ type, mimeType }),
)

// Numbers compare by value, so 2 comes before 10. The two equal names are ordered by their time, 3
// before 9.
test('pasted files are put in their natural order', () => {
  const file = (name: string, lastModified: number) => new File([], name, { lastModified })
  const files = [file('image-10.png', 1), file('image.png', 9), file('image-2.png', 5), file('image.png', 3)]
  const sorted = sortFilesForAttachmentInput(files).map((f) => `${f.name} ${f.lastModified}`)
  expect(sorted).toEqual(['image-2.png 5', 'image-10.png 1', 'image.png 3', 'image.png 9'])
})

// The highest picture number is 3, so counting starts at 4; the 8 belongs to a text. The report
// keeps its name and uses up no number.
test('pasted pictures without a name of their own get numbers that no other attachment has', () => {
  const files = [
    { name: 'image.png', type: 'image/png' },
    { name: 'report.pdf', type: 'application/pdf' },
    { name: 'blob', type: 'image/svg+xml' },
    { name: '', type: '' },
  ]
  expect(namePastedFiles(files, [{ name: 'pasted-image-3.png' }, { name: 'pasted-text-8.txt' }])).toEqual([
    'pasted-image-4.png',
    'report.pdf',
    'pasted-image-5.svg+xml',
    'pasted-image-6.png',
  ])
})

// Files are dropped only if their names say nothing, there is plain text, and the HTML has a
// table. The second case lacks text and table, the third has a real name.
test.each([
  ['cells of a spreadsheet', 'image.png', 'a\t1', '<table><td>a<td>1</table>', 0],
  ['a picture of a page', 'image.png', '', '<img>', 1],
  ['a file', 'cells.png', 'cells.png', '<table>', 1],
])('of %s, so many files are pasted', (_, name, text, html, count) => {
  // An array will do for a FileList, since the files are only spread.
  const files = [new File(['a'], name)] as unknown as FileList
  const getData = (type: string) => (type === 'text/html' ? html : text)
  expect(getPastedFiles({ files, getData })).toHaveLength(count)
})
