/*
 * Builds small Office files in memory, converts them with `officeToMarkdown` and compares the
 * Markdown, or the error, with what is expected. Text documents and presentations are mostly XML
 * written by hand, linked by `relations` and zipped by `pack`. Workbooks mostly come from the
 * spreadsheet library and are then unzipped or patched in their bytes where a test needs a special
 * case. Several tests go on changing the same parts or buffer between their checks, so the order
 * of those checks counts. One old text document is read from a fixture on disk.
 */
import { readFileSync } from 'node:fs'
import { CFB, utils, write, type BookType, type CellObject } from '@e965/xlsx'
import { inflateSync, strFromU8, strToU8, unzipSync, zipSync } from 'fflate'
import { expect, test } from 'vitest'
import { officeToMarkdown } from './office-to-markdown'

const pack = (parts: Record<string, string>) =>
  Buffer.from(zipSync(Object.fromEntries(Object.entries(parts).map(([name, text]) => [name, strToU8(text)]))))

const RELATIONSHIPS = 'http://schemas.openxmlformats.org/package/2006/relationships'
const DOCUMENT_RELATIONSHIPS = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'
/**
 * Nothing is escaped, and targets are written as given, so a test can use relative ones as well as
 * ones that begin with a slash. The type is the short last word of the full address that the file
 * has.
 */
const relations = (entries: [id: string, type: string, target: string][]) =>
  `<Relationships xmlns="${RELATIONSHIPS}">${entries
    .map(
      ([id, type, target]) =>
        `<Relationship Id="${id}" Type="${DOCUMENT_RELATIONSHIPS}/${type}" Target="${target}"/>`,
    )
    .join('')}</Relationships>`

test('a text document keeps its headings, what is ticked and picked, equations and the columns of its tables', async () => {
  // Without a style, `style && …` gives the empty string, so the properties stay empty instead of
  // naming a style called nothing.
  const paragraph = (text: string, style = '') =>
    `<w:p><w:pPr>${style && `<w:pStyle w:val="${style}"/>`}</w:pPr><w:r><w:t>${text}</w:t></w:r></w:p>`
  // A merge of `restart` begins a cell that spans rows, and `continue` marks the cell below as
  // part of it.
  const cell = (text: string, merge = '') =>
    `<w:tc><w:tcPr>${merge && `<w:vMerge w:val="${merge}"/>`}</w:tcPr>${paragraph(text)}</w:tc>`
  // Both boxes show ☐ as their text, whatever their state. The `[x]` of the first can therefore
  // come only from its `w14:checked` value.
  const box = (checked: number) =>
    `<w:sdt><w:sdtPr><w14:checkbox><w14:checked w14:val="${checked}"/></w14:checkbox></w:sdtPr><w:sdtContent><w:r><w:t>☐</w:t></w:r></w:sdtContent></w:sdt>`
  // The result counts from 0, so 1 picks the second entry, Storm.
  const list =
    '<w:r><w:fldChar w:fldCharType="begin"><w:ffData><w:ddList><w:result w:val="1"/><w:listEntry w:val="Fire"/><w:listEntry w:val="Storm"/></w:ddList></w:ffData></w:fldChar></w:r><w:r><w:fldChar w:fldCharType="end"/></w:r>'
  // The last row leaves out one grid column before its single cell, so 19 has to land below Sales
  // and not below Region. The field after the table holds its last result, 19, which is expected
  // instead of its instruction. The ruby text has a reading and a base, of which the base alone is
  // expected.
  const document = pack({
    '_rels/.rels': relations([['r1', 'officeDocument', 'word/document.xml']]),
    'word/document.xml': `<w:document xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main" xmlns:w14="http://schemas.microsoft.com/office/word/2010/wordml" xmlns:m="urn:m"><w:body>
      ${paragraph('Results', 'Heading1')}${paragraph('In short: good.')}<w:p>${box(1)}${box(0)}${list}</w:p>
      <w:p><m:oMathPara><m:oMath><m:r><m:t>k=</m:t></m:r><m:f><m:num><m:r><m:t>a</m:t></m:r></m:num><m:den><m:r><m:t>b</m:t></m:r></m:den></m:f><m:rad><m:deg><m:r><m:t>3</m:t></m:r></m:deg><m:e><m:r><m:t>x</m:t></m:r></m:e></m:rad></m:oMath></m:oMathPara></w:p>
      <w:tbl><w:tr>${cell('Region')}${cell('Sales')}</w:tr><w:tr>${cell('N||S', 'restart')}${cell('12')}</w:tr>
      <w:tr>${cell('', 'continue')}${cell('7')}</w:tr>
      <w:tr><w:trPr><w:gridBefore w:val="1"/></w:trPr>${cell('19')}</w:tr></w:tbl>
      <w:p><w:fldSimple w:instr="=SUM(ABOVE)"><w:r><w:t>19</w:t></w:r></w:fldSimple><w:r><w:rPr><w:vertAlign w:val="superscript"/></w:rPr><w:t>1)</w:t></w:r>
      <w:r><w:ruby><w:rt><w:r><w:t>とうきょう</w:t></w:r></w:rt><w:rubyBase><w:r><w:t>東京</w:t></w:r></w:rubyBase></w:ruby></w:r></w:p>
      </w:body></w:document>`,
  })
  // Bars within a cell are escaped, or `N||S` would open two more columns. The raised `1)` gets a
  // `^`, which keeps it from being read as 191.
  expect(await officeToMarkdown(document)).toBe(
    '# Results\n\nIn short: good.\n\n[x][ ]Storm\n\nk=(a)/(b)√(3, x)\n\n| Region | Sales |\n| --- | --- |\n| N\\|\\|S | 12  |\n| [merged with above] | 7   |\n|     | 19  |\n\n19^1)東京',
  )
})

test('a text document keeps the tables within its tables, and what stands in its shapes', async () => {
  const paragraph = (text: string) => `<w:p><w:r><w:t>${text}</w:t></w:r></w:p>`
  // Cells are taken as finished XML and not as text, which is what lets a whole table stand inside
  // a cell.
  const table = (...rows: string[][]) =>
    `<w:tbl>${rows.map((cells) => `<w:tr>${cells.map((cell) => `<w:tc>${cell}</w:tc>`).join('')}</w:tr>`).join('')}</w:tbl>`
  // The inner table is followed by an empty paragraph, as Word wants a cell to end with one. That
  // paragraph must add nothing to the cell's text.
  const [none, net] = [paragraph(''), table(['net', '10'].map(paragraph)) + paragraph('')]
  const outer = table(['Item', 'Qty', 'Price'].map(paragraph), [paragraph('Nut'), none, net])
  const shape = `<w:drawing><wps:txbx><w:txbxContent>${paragraph('Due 17 May')}</w:txbxContent></wps:txbx></w:drawing>`
  const document = pack({
    '_rels/.rels': relations([['r1', 'officeDocument', 'word/document.xml']]),
    'word/document.xml': `<w:document xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main" xmlns:mc="http://schemas.openxmlformats.org/markup-compatibility/2006" xmlns:wps="urn:wps"><w:body>${outer}
      <w:p><w:r><mc:AlternateContent><mc:Choice Requires="wps">${shape}</mc:Choice><mc:Fallback><w:pict/></mc:Fallback></mc:AlternateContent></w:r></w:p></w:body></w:document>`,
  })
  // A Markdown cell can't hold a table, so the inner one is written on one line with its bar
  // escaped. The empty Qty cell keeps its place, or the inner table would move below Qty.
  expect(await officeToMarkdown(document)).toBe(
    '| Item | Qty | Price |\n| --- | --- | --- |\n| Nut |     | net \\| 10 |\n\nDue 17 May',
  )
})

test('a text document has the numbers of its clauses and lists, its headers and what it lacks', async () => {
  const namespace =
    'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main" xmlns:mc="http://schemas.openxmlformats.org/markup-compatibility/2006"'
  const value = (name: string, text: string | number) => `<w:${name} w:val="${text}"/>`
  // `%1` in the text of a level stands for the number of the first level, `%2` for that of the
  // second. `more` takes what few levels have, such as a linked style or a rule for starting
  // again.
  const level = (at: number, format: string, text: string, more = '') =>
    `<w:lvl w:ilvl="${at}">${value('start', 1)}${value('numFmt', format)}${value('lvlText', text)}${more}</w:lvl>`
  // Levels count from 0, so `place(1, 2)` is the third level of list 1.
  const place = (list: number, at = 0) => `<w:numPr>${value('ilvl', at)}${value('numId', list)}</w:numPr>`
  const paragraph = (text: string, properties = '') =>
    `<w:p><w:pPr>${properties}</w:pPr><w:r><w:t>${text}</w:t></w:r></w:p>`
  // The main part is called `document2.xml`, so it has to be found through the relationships. The
  // picture and the header have no relationship here, yet both must show in the result. The first
  // header paragraph has another one nested in it, which gives two lines; the aligned tab in the
  // next becomes a space, and a paragraph with nothing but 3 leaves no line.
  const document = pack({
    '_rels/.rels': relations([['r1', 'officeDocument', 'word/document2.xml']]),
    'word/_rels/document2.xml.rels': relations([
      ['r1', 'numbering', 'numbering.xml'],
      ['r2', 'styles', 'styles.xml'],
    ]),
    'word/media/logo.png': 'x',
    'word/header1.xml': `<w:hdr ${namespace}>${paragraph('Contract 4711</w:t></w:r>' + paragraph('Draft') + '<w:r><w:t>')}${paragraph('Offer 12</w:t><w:ptab w:alignment="right"/><w:t>34')}${paragraph('3')}</w:hdr>`,
    'word/styles.xml': `<w:styles ${namespace}><w:style w:type="paragraph" w:styleId="Heading1"><w:name w:val="heading 1"/><w:pPr><w:numPr>${value('numId', 1)}</w:numPr></w:pPr></w:style>
      <w:style w:type="paragraph" w:styleId="Clause">${value('basedOn', 'Heading1')}<w:pPr><w:numPr>${value('ilvl', 1)}</w:numPr></w:pPr></w:style></w:styles>`,
    'word/numbering.xml': `<w:numbering ${namespace}>
      <w:abstractNum w:abstractNumId="0">${level(0, 'upperRoman', 'Article %1:', value('pStyle', 'Heading1'))}${level(1, 'decimal', '%1.%2', '<w:isLgl/>')}${level(2, 'decimal', '§ %3', value('lvlRestart', 0))}</w:abstractNum>
      <w:abstractNum w:abstractNumId="1">${level(0, 'lowerLetter', '(%1)')}${level(1, 'bullet', '–')}</w:abstractNum>
      <w:num w:numId="1">${value('abstractNumId', 0)}</w:num><w:num w:numId="2">${value('abstractNumId', 1)}</w:num>
      <w:num w:numId="3">${value('abstractNumId', 1)}<w:lvlOverride w:ilvl="0">${value('startOverride', 1)}</w:lvlOverride></w:num>
      </w:numbering>`,
    'word/document2.xml': `<w:document ${namespace}><w:body>${[
      paragraph('Terms', value('pStyle', 'Heading1')),
      paragraph('Buyer', value('pStyle', 'Clause')),
      paragraph('Name', place(1, 2)),
      paragraph('Price', value('pStyle', 'Heading1')),
      paragraph('Pay order_no', place(1, 1)),
      paragraph('Due', place(1, 2)),
      paragraph('one', place(2)),
      paragraph('Between'),
      paragraph('two', place(2)),
      paragraph('anew', place(3)),
      paragraph('dot', place(3, 1)),
      // Their ends are deleted.
      paragraph('', `${place(3)}<w:rPr><w:del w:id="1"/></w:rPr>`),
      paragraph('its start', `${place(3)}<w:rPr><w:del w:id="2"/></w:rPr>`),
      paragraph(' and end', place(3)),
      `<mc:AlternateContent><mc:Choice>${paragraph('box', place(3))}</mc:Choice><mc:Fallback>${paragraph('box', place(3))}</mc:Fallback></mc:AlternateContent>`,
      `<w:tbl><w:tr><w:trPr><w:del w:id="3"/></w:trPr><w:tc>${paragraph('', `${place(3)}<w:rPr><w:del w:id="4"/></w:rPr>`)}</w:tc></w:tr>`,
      `<w:tr><w:tc>${paragraph('row', place(3))}</w:tc></w:tr></w:tbl>`,
    ].join('')}</w:body></w:document>`,
  })
  expect((await officeToMarkdown(document)).split('\n\n')).toEqual([
    '[Without the pictures of this document]',
    '[Header or footer] Contract 4711',
    '[Header or footer] Draft',
    '[Header or footer] Offer 12 34',
    '# Article I: Terms',
    '1.1 Buyer',
    '§ 1 Name',
    '# Article II: Price',
    '2.1 Pay order_no\n    § 2 Due',
    '(a) one',
    'Between',
    '(b) two\n(a) anew\n    -   dot\n(b) its start and end\n(c) box',
    '(d) row',
  ])
})

test('a text document tells what of it is only proposed', async () => {
  // Deleted text stands in `w:delText` and not in `w:t`, so the default tag follows from the kind
  // of change.
  const changed = (kind: string, text: string, tag = kind === 'del' ? 'delText' : 't') =>
    `<w:${kind} w:id="1" w:author="Ana"><w:r><w:${tag}>${text}</w:${tag}></w:r></w:${kind}>`
  const cell = (content: string) => `<w:tc><w:p>${content}</w:p></w:tc>`
  const document = pack({
    '_rels/.rels': relations([['r1', 'officeDocument', 'word/document.xml']]),
    'word/document.xml': `<w:document xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"><w:body>
      <w:p><w:pPr><w:rPr><w:ins w:id="2"/></w:rPr></w:pPr><w:r><w:t>Pay </w:t></w:r>${changed('del', '0.3')}${changed('del', ' %')}${changed('ins', '0.2 %')}${changed('ins', ' ')}<w:r><w:t> a day.</w:t></w:r>${changed('ins', ' ')}</w:p>
      <w:tbl><w:tr>${cell('<w:r><w:t>Rate</w:t></w:r>')}</w:tr>
      <w:tr><w:trPr><w:del w:id="3"/></w:trPr><w:tc><w:p><w:pPr><w:rPr><w:del w:id="4"/></w:rPr></w:pPr>${changed('del', '97')}</w:p></w:tc></w:tr>
      <w:tr>${cell('<w:r><w:t>48</w:t></w:r>')}</w:tr></w:tbl></w:body></w:document>`,
  })
  // Neighbouring changes of one kind are joined: `0.3` and ` %` give a single deletion, `0.2 %`
  // and a space a single insertion. The inserted space at the end of the line, and the inserted
  // end of the paragraph, get no bracket. The deleted row stays in the table with its 97 marked,
  // so that it isn't taken for a valid rate.
  expect(await officeToMarkdown(document)).toBe(
    'Pay [tracked deletion: 0.3 %][tracked insertion: 0.2 % ] a day.\n\n| Rate |\n| --- |\n| [tracked deletion: 97] |\n| 48  |',
  )
})

// 4000 rows of five cells make 20,000 cells. The pattern is tied to the end of the result, so the
// last row, 3999 when counting from 0, must have been reached within the 60 seconds.
test('a table of many rows in a text document is read in seconds', async () => {
  const row = (n: number) => `<w:tr>${`<w:tc><w:p><w:r><w:t>${n}</w:t></w:r></w:p></w:tc>`.repeat(5)}</w:tr>`
  const document = pack({
    '_rels/.rels': relations([['r1', 'officeDocument', 'word/document.xml']]),
    'word/document.xml': `<w:document xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"><w:body><w:tbl>${Array.from({ length: 4000 }, (_, n) => row(n)).join('')}</w:tbl></w:body></w:document>`,
  })
  expect(await officeToMarkdown(document)).toMatch(/\| 3999 \|$/)
}, 60_000)

/** Some programs state the whole sheet as its range, however little it holds. */
function withStatedRange(workbook: Buffer, range: string): Buffer {
  const parts = unzipSync(workbook)
  const name = 'xl/worksheets/sheet1.xml'
  const sheet = strFromU8(parts[name]!).replace(/<dimension ref="[^"]*"/, `<dimension ref="${range}"`)
  // `replace` returns the text unchanged when nothing matches. This check makes the test fail
  // here, instead of passing with the range that the library wrote.
  expect(sheet).toContain(range)
  return Buffer.from(zipSync({ ...parts, [name]: strToU8(sheet) }))
}

test.each<BookType>(['xlsx', 'biff8'])('a workbook (%s) becomes a table for each sheet', async (bookType) => {
  const book = utils.book_new()
  // The second row is empty and must leave no row in the table. With `UTC` the day is stored as
  // given; in local time it could become the day before or after.
  const sheet = utils.aoa_to_sheet([['Name', 'Day'], [], ['a|b\nc', new Date(Date.UTC(2024, 4, 1))]], {
    UTC: true,
  })
  utils.book_append_sheet(book, sheet, 'Visits')
  utils.book_append_sheet(book, utils.aoa_to_sheet([]), 'Empty')
  const written = write(book, { type: 'buffer', bookType }) as Buffer
  // This range covers 16,384 columns and 1,048,576 rows, about 17 billion cells. A reader that
  // walked through it would not come to an end in useful time, though the sheet holds four values.
  const bytes = bookType === 'xlsx' ? withStatedRange(written, 'A1:XFD1048576') : written
  // A bar and a line break would both end the cell early, hence `\|` and `<br>`. The sheet without
  // content gets no heading.
  expect(await officeToMarkdown(bytes)).toBe(
    '## Visits\n\n| Name | Day |\n| --- | --- |\n| a\\|b<br>c | 2024-05-01 |',
  )
})

test('a workbook says how its numbers are written where they would be read in two ways', async () => {
  const convert = (...cells: CellObject[]) =>
    officeToMarkdown(
      write(utils.book_new(utils.aoa_to_sheet([cells]), 'Wasser'), { type: 'buffer' }) as Buffer,
    )
  // Tied to the start, as the note has to come before the first number it explains.
  const note = /^\[Numbers in cells are in English notation/
  // 123.456 and 14,204 each have one mark followed by three digits, so either could be a thousand
  // times larger or smaller elsewhere. `14.204` in the last check is typed text and stays as it
  // is, and 1,204.50 has both marks, which leaves one way to read it.
  expect(await convert({ t: 'n', v: 123.456, z: '0.000' })).toMatch(note)
  expect(await convert({ t: 'n', v: 14204, z: '#,##0' })).toMatch(note)
  expect(await convert({ t: 's', v: '14.204' }, { t: 'n', v: 1204.5, z: '#,##0.00' })).not.toMatch(note)
})

// A format is followed as long as it hides nothing: 1234.5 becomes `1,234.50`, but 1234.567 under
// `#,##0` is given in full, without the comma. A real percent sign multiplies, so 0.12345 gives
// `12.345%`, while a quoted one is mere text and leaves 12.5 as it is. Times are parts of a day:
// -0.0625 is an hour and a half below zero. Day 45293 is 2 January 2024; with slashes it is
// written year first, with points it keeps its look. 20240131 is too large for a day and stays a
// number.
test.each<[shown: string, format: string, value: number | string]>([
  ['North', '[$-804]@', 'North'],
  ['202401010001', 'General', 202401010001],
  ['0.3', 'General', 0.1 + 0.2],
  ['1234.567', '#,##0', 1234.567],
  ['¥1,234.50', '"¥"#,##0.00', 1234.5],
  ['1,234.50 zł', '#,##0.00 zł', 1234.5],
  ['€1234.567', '[$€-2]#,##0.00', 1234.567],
  ['€0.546', '[$€-2]#.00', 0.546],
  ['1234.567', '#,##0,"K"', 1234.567],
  ['1234.567', '#,##0,', 1234567],
  ['950.5', '[>=1000]0.0,"K";0', 950.5],
  ['(1234.567)', '#,##0,;(#,##0,)', -1234567],
  ['123.4567', '0\\.0,', 1234567],
  ['(1,234.50)', '#,##0.00_);(#,##0.00)', -1234.5],
  ['-5', '#,##0;[Red]#,##0', -5],
  ['00123', '00000', 123],
  ['1,234.50', '[$-10409]#,##0.00;-#,##0.00', 1234.5],
  ['12%', '0%', 0.12],
  ['12.345%', '0%', 0.12345],
  ['12.5%', '0.0"%"', 12.5],
  ['12.5%', '0.0\\ %', 0.125],
  ['12.5', '0.0_%_)', 12.5],
  ['-1:30', '[h]:mm', -0.0625],
  ['1850-05-01', 'yyyy-mm-dd', -18140],
  ['20240131', 'yyyy-mm-dd', 20240131],
  ['Tuesday', '[$-804]aaaa;@', 45293],
  ['Tuesday', '[$-804]AAAA', 45293],
  ['下午6时05分', '上午/下午h"时"mm"分"', 45293.7535],
  ['2024-01-02 18:00', 'm/d/yy h:mm', 45293.75],
  ['36:00', '[h]:mm', 1.5],
  ['2026-02-03', 'dd/mm/yy', 46056],
  ['2026-02-03 18:00:30', '[$-809]dd\\/mm\\/yyyy\\ hh:mm:ss;@', 46056.750347222],
  ['2026-02-03 18:00', 'm/d h:mm AM/PM', 46056.75],
  ['2026-02-03', 'mm\\-dd\\-yyyy', 46056],
  ['02.01.2024', 'dd.mm.yyyy', 45293],
  ['2024年1月2日', 'yyyy年m月d日', 45293],
])('a workbook gives whole numbers, whatever their look hides: %s', async (shown, z, v) => {
  // The cell's type follows from the value in the list. The bars in the check below make the whole
  // cell count: `5` would not pass for `-5`.
  const book = utils.book_new(utils.aoa_to_sheet([[{ t: typeof v === 'string' ? 's' : 'n', v, z }]]), 'Sums')
  const bytes = write(book, { type: 'buffer', bookType: 'xlsx' }) as Buffer
  expect(await officeToMarkdown(bytes)).toContain(`| ${shown} |`)
})

// The library is first given a look of its own, `d.m`, to make it write a style with a number.
// That number is then exchanged for the one under test, for which the file holds no format text.
test.each([58, 56])('a workbook gives days whose Chinese or Japanese look %s is only named', async (look) => {
  const days = [46056, 46057].map((v) => ({ t: 'n', v, z: 'd.m' }))
  const book = utils.book_new(utils.aoa_to_sheet([days]), 'Days')
  const parts = unzipSync(write(book, { type: 'buffer', bookType: 'xlsx' }) as Buffer)
  const styles = strFromU8(parts['xl/styles.xml']!)
  // If the library wrote no such format, taking the match apart throws, and the test fails here
  // instead of checking the wrong style.
  const [, id] = /numFmtId="(\d+)" formatCode="d.m"/.exec(styles)!
  parts['xl/styles.xml'] = strToU8(styles.replace(`<xf numFmtId="${id}"`, `<xf numFmtId="${look}"`))
  expect(await officeToMarkdown(Buffer.from(zipSync(parts)))).toContain('| 2026-02-03 | 2026-02-04 |')
})

/** Written by a program that can't calculate: 2, and A1+5. */
const UNCOUNTED_XLS =
  'u3Be8MHCjVIPGdCAHQMzw7//nAxsSGKMQMwJ4wgwAOX//wcxYTQHEP8fBUMKcHIAI5KNlWE37xl2UByC4vshAxPDBpaDQJKB4REQxzAUMPjl56Uq0BE4gd2QyAhygy2QZGSYAxThY5AEu0oITCaDSWEwuR6scg+YdACL9IJJW6DaB4xRDOft/bQsoKk4gkkJLMfHADJ3O1jPLbCIIYMowwlQKq6fwAhRy8rgWJSZmDM4JeRYeBiWMADjzT01L7UoMecBgwgwApcwfP2vwMDwBZZTDyiMitNXnJEBKP4DVZwdi/hkJhYGhgaG/wngBN4KLFxXMEMiOPgPuDSFAC5QuQvOpwIo+ZQXnH55gGQKAz+YLQhOxQJAvX9WfrzkmxRgHw8WaYCaBko+qiBLGf4zNIJ0ADXzwWUYwGq1wKQ2mGwCmyoNZkuBSRFg2gPSagGiUIZbM1hNC1hWDWiPMRhctldHYmsA2a2vA3fItT621wSy17k/rBJZd91+IYMS0NMpQP0g2Mygw6jDOGsmCOy0h9GM0Nx+F0xKYuR8DiYBqNv/Q6spfoY6Ji4wUxAcdmwM8mAfCjKAQ5fhP1QhJ4MLKBrkWBmY7ZiEGLaBTAMWHgwoAT8KRsEoGAWjYBSMglEwCkbBMAKM0FY/qGUM6hewQvsW7NBxnb9A/G90mGTYgiCGfCAsAXZMXRnygHQRQyVJ6UeMgZURZhYjkXpg44UgEA60vYghmyEJ7I5sktMvsG/IiOwfojUKUC8LkWr/P1LcSWP7AQ=='

test('a workbook gives the formula where no value was counted yet', async () => {
  // The empty second row makes a difference later: the table leaves it out, but the row after it
  // must still be called 3, as formulas would name it.
  const sheet = utils.aoa_to_sheet([
    ['Rate'],
    [],
    [2, { t: 'n', v: 7, f: 'A1+5' }, { t: 'n', v: 0, f: 'A1-2' }],
  ])
  const parts = unzipSync(
    write(utils.book_new(sheet, 'Sums'), { type: 'buffer', bookType: 'xlsx' }) as Buffer,
  )
  // Edits pile up in `parts`, so each call starts from what the earlier ones left. The check for
  // `from` catches a step whose text is no longer there.
  const change = (name: string, from: string, to: string) => {
    const text = strFromU8(parts[name]!)
    expect(text).toContain(from)
    parts[name] = strToU8(text.replace(from, to))
    return officeToMarkdown(Buffer.from(zipSync(parts)))
  }
  // With the names of its cells, which formulas go by.
  expect(await change('xl/worksheets/sheet1.xml', '<v>7</v>', '<v></v>')).toBe(
    '## Sums\n\n|  | A | B | C |\n| --- | --- | --- | --- |\n| 1 | Rate |  |  |\n| 3 | 2 | =A1+5 | 0 |',
  )
  // Removes the empty value that the call before left behind. A missing value has to be treated
  // like an empty one.
  expect(await change('xl/worksheets/sheet1.xml', '<v></v>', '')).toContain('| 2 | =A1+5 | 0 |')
  // This setting asks for everything to be counted anew on opening. The stored 0 of C3, taken as a
  // value until now, therefore gives way to its formula.
  const calculation = '<calcPr fullCalcOnLoad="1"/></workbook>'
  expect(await change('xl/workbook.xml', '</workbook>', calculation)).toContain('| 2 | =A1+5 | =A1-2 |')
  // B3 is the one formula cell without a value, so the 7 goes back there. With the setting still
  // in place it is shown along with a note that it may be old, while the 0 remains a formula.
  expect(await change('xl/worksheets/sheet1.xml', '</f></c>', '</f><v>7</v></c>')).toMatch(
    /^\[[^\n]* may be old\][^]*\| 2 \| 7 \| =A1-2 \|/,
  )
  const old = Buffer.from(inflateSync(Buffer.from(UNCOUNTED_XLS, 'base64')))
  expect(await officeToMarkdown(old)).toContain('| 2 | =A1+5 |')
  // Both pieces are nine bytes long, so what follows keeps its place in the file. The formula is
  // asked for before this change; after it, the check is that the 2 beside it is still read.
  const [sum, sumByHeads] = ['44000000c01e050003', '1802000000001e0500']
  old.write(sumByHeads, old.indexOf(sum, 0, 'hex'), 'hex')
  expect(await officeToMarkdown(old)).toContain('| 2 |')
})

/** Written with 0 in place of its sum and its text by a program that can't calculate. */
const ZERO_XLS =
  '7ZhLaxRBEMd/Mzv7EmM26yZBUQmRqEkElUHwYl7oF/CBOXhZMYOS6ELIxZPjCzwoiEKgb+YjePGih/XmoUE/QhQPXgQPCh40ZbpnZjMbEkgkh6jzh+6q+XdVv2q6oPv9u67FhRd7P7AKI+RYkjKFFOcApeSjAksiYtRElgHJ8FehXKpAIc+rDl0cBxvvCVw+eaep2kBfPvnl+Kk4/pPuY1yg39Yn6OatifntJ070U+QZn71en9kmDa/djTb08LytqwIX6tcaN+qJy05Mi7PiskjNGn6XvtQBafa18d8yfqt4h7X2eTiy/7GaH1yHP7oOP7QOX16T35HMp7TCP3M9KmFOjOwKC1ZWQ8/K3WHRSkKsrIV5ecpHokNlcqfNnnFlUqlllpXQUHEVhrbGKM1mc1mEKCUoP0BEo0UICBBjGGi0FusncZ9Rf2HcXRgNqMX6adGIKJQWRGm0EkQr/EDwtUZpEFMUSABBoJifnwc/wFcB+OD7oGwJ8H2F7/s8oMxDL4rf+Ud4ODj8XNk3BJeS3dAoD1Xa8tCQzTLDuDjctXqY8h0wW4pwB5c3Xo2cIbsjcc9a37f1oZbP59HDKf1IS/86OpjSF+gHrhKlApdJdzJOF4ujiXS4aGeOu8syudgWcjHTGfdXGzOMk2L2jRU4aG07W2uJ/DsYsEmmSXPC8ShwzC59tdkezph/7kCOjl6PmfrcVK9LY3oi5zDiVnlZNEZjqeOyn87YNV4UdsszZMiQIUOGDBky/Ic4R4MGc/RxlpvMMcutTfn3kG+9+Tgb9Eneiwwu0WCWaa7YeUxvev5V3LY3pw07VrZuD/9ofLbH+E5yb1m+L3n2fSO6exXjOJnyK3sm+2fxGw=='

test('an old workbook gives the formula where a 0 only stands for what was not counted', async () => {
  const old = Buffer.from(inflateSync(Buffer.from(ZERO_XLS, 'base64')))
  // A 0 in the new format counts as a result unless the workbook asks to be counted anew, as the
  // test above shows. In this old file the 0 must not be passed on as one, nor the missing text of
  // the second formula as an empty cell.
  expect(await officeToMarkdown(old)).toContain('| 3 | =SUM(A1:A2) | =IF(A1>3,"late","ok") |')
})

test('a workbook says what it hides, and what is remarked on a cell', async () => {
  const sheet = utils.aoa_to_sheet([
    ['Name', 'Pay'],
    ['Ana', 5],
    ['Bo', 6],
  ])
  // Rows and columns count from 0 here, so these are row 2, with Ana, and column B.
  sheet['!rows'] = [{}, { hidden: true }]
  sheet['!cols'] = [{}, { hidden: true }]
  utils.cell_add_comment(sheet['B3'] as CellObject, 'net')
  const book = utils.book_new(sheet, 'Staff')
  book.Workbook = { Sheets: [{ name: 'Staff', Hidden: 1 }] }
  // What is hidden is still given, with a mark: the sheet in its heading, the column by its letter
  // before the table, the row in its first cell. The remark on B3 follows the 6 it belongs to.
  expect(await officeToMarkdown(write(book, { type: 'buffer', bookType: 'xlsx' }) as Buffer)).toBe(
    '## Staff (hidden sheet)\n\n[Hidden columns: B]\n\n| Name | Pay |\n| --- | --- |\n| [hidden row] Ana | 5 |\n| Bo | 6 [Comment: net] |',
  )
})

test('a workbook says where merged cells go on from above', async () => {
  const sheet = utils.aoa_to_sheet([['Class 7b'], ['', 'Mon', 'Tue'], [1, 'Sports', 'Art'], [2]])
  // The first range runs over all 16,384 columns, yet the table must stay as wide as its three
  // columns with content. A cell merged to the right is left blank; the one below `Sports` is
  // named as merged, or it would look as if nothing were planned there.
  sheet['!merges'] = ['A1:XFD1', 'B3:B4'].map((range) => utils.decode_range(range))
  const book = utils.book_new(sheet, 'Plan')
  expect(await officeToMarkdown(write(book, { type: 'buffer' }) as Buffer)).toBe(
    '## Plan\n\n| Class 7b |  |  |\n| --- | --- | --- |\n|  | Mon | Tue |\n| 1 | Sports | Art |\n| 2 | [merged with above] |  |',
  )
})

test('a workbook comes with the notes in boxes over its cells, each with its sheet', async () => {
  const book = utils.book_new(utils.aoa_to_sheet([['Sports']]), 'Plan')
  utils.book_append_sheet(book, utils.aoa_to_sheet([['Art']]), 'Next')
  const parts = unzipSync(write(book, { type: 'buffer', bookType: 'xlsx' }) as Buffer)
  const box = (text: string) =>
    `<xdr:sp><xdr:txBody><a:p><a:r><a:t>${text}</a:t></a:r></a:p></xdr:txBody></xdr:sp>`
  // The second box stands in a fallback, which is for programs that can't show the real thing. Its
  // text must not turn up in the result.
  const drawing = `<xdr:wsDr xmlns:xdr="urn:x" xmlns:a="urn:a" xmlns:mc="urn:m">${box('None on Friday')}<mc:Fallback>${box('A slicer')}</mc:Fallback></xdr:wsDr>`
  // Only `sheet1.xml` is related to the drawing, so the box belongs under Plan, before the heading
  // of Next. The XML of the sheet itself is unchanged: the relationship is the sole link.
  const withBox = {
    ...parts,
    'xl/drawings/drawing1.xml': strToU8(drawing),
    'xl/worksheets/_rels/sheet1.xml.rels': strToU8(
      relations([['r9', 'drawing', '../drawings/drawing1.xml']]),
    ),
  }
  expect(await officeToMarkdown(Buffer.from(zipSync(withBox)))).toBe(
    '## Plan\n\n| Sports |\n| --- |\n\n[Text box] None on Friday\n\n## Next\n\n| Art |\n| --- |',
  )
})

test('a workbook from before Excel 97 has its Chinese letters', async () => {
  const book = utils.book_new(utils.aoa_to_sheet([['NAME', 12.5]]), 'Sums')
  const bytes = write(book, { type: 'buffer', bookType: 'biff5' }) as Buffer
  // Four bytes replace the four of `NAME`, so the length stored for the text still holds. In the
  // Chinese encoding two bytes make one letter, which gives two letters.
  bytes.write('c3fbb3c6', bytes.indexOf('NAME'), 'hex')
  // The bytes searched for are the head of the record that names the code page: its type, 0x42,
  // and its length, 2. The value follows after these four bytes, and 936 is the Windows code page
  // for simplified Chinese.
  bytes.writeUInt16LE(936, bytes.indexOf('42000200', 0, 'hex') + 4)
  expect(await officeToMarkdown(bytes)).toContain('| 名称 | 12.5 |')
})

test('a raised or struck figure in a cell does not run into its neighbour', async () => {
  // Without `xml:space` the blank after the raised 6 could be dropped as mere layout, and the 6
  // would touch what comes next.
  const run = (look: string, text: string) => `<r><rPr>${look}</rPr><t xml:space="preserve">${text}</t></r>`
  // `<strike val="0"/>` switches the line off, so 89 must come out plain next to the struck 99.
  // Without marks the cell would read `Sales 106 9989`.
  const runs = `${run('', 'Sales 10')}${run('<vertAlign val="superscript"/>', '6 ')}${run('<strike/>', '99')}${run('<strike val="0"/>', '89')}`
  const book = utils.book_new(utils.aoa_to_sheet([['Sales 2023#']]), 'Sums')
  // A text can be kept in a list shared by the workbook or in the cell itself. The first case
  // changes the entry in the list, the second swaps the whole cell for one with its text inline.
  for (const bookSST of [true, false]) {
    const parts = unzipSync(write(book, { type: 'buffer', bookType: 'xlsx', bookSST }) as Buffer)
    const name = bookSST ? 'xl/sharedStrings.xml' : 'xl/worksheets/sheet1.xml'
    const texts = strFromU8(parts[name]!)
    const text = bookSST ? runs : `<c r="A1" t="inlineStr"><is>${runs}</is></c>`
    parts[name] = strToU8(texts.replace(bookSST ? /<t.*2023#<\/t>/ : /<c .*2023#.*<\/c>/, text))
    expect(await officeToMarkdown(Buffer.from(zipSync(parts)))).toContain('| Sales 10^6 ~~99~~89 |')
  }
})

test('a position that was struck from a list says so, and its figures keep their looks', async () => {
  const number = (v: number, z = 'General') => ({ t: 'n', v, z })
  // Day 46,000 is 9 December 2025. The row is used twice, so the first can show that plain cells
  // stay plain while the second is struck.
  const screed = [{ t: 's', v: 'Screed' }, number(5000), number(0.035, '0.0%'), number(46_000, 'dd.mm.yyyy')]
  const book = utils.book_new(utils.aoa_to_sheet([screed, screed]), 'Offer')
  const parts = unzipSync(write(book, { type: 'buffer', bookType: 'xlsx' }) as Buffer)
  const change = (name: string, edit: (text: string) => string) =>
    (parts[name] = strToU8(edit(strFromU8(parts[name]!))))
  // Set while the styles are changed and read while the sheet is, so the styles must come first.
  // With 0 left in it, the second row would keep its old look.
  let count = 0
  change('xl/styles.xml', (styles) =>
    styles
      .replace('</fonts>', '<font><strike val="true"/><sz val="12"/></font></fonts>')
      .replace(/<cellXfs.*<\/cellXfs>/s, (cells) => {
        // The looks are doubled: the copies have the same number formats but point to font 1. That
        // is the struck one as long as the library writes a single font, number 0, before it.
        const looks = cells.match(/<xf [^>]*>/g)!
        count = looks.length
        return `<cellXfs>${[...looks, ...looks.map((xf) => xf.replace(/fontId="\d+"/, 'fontId="1"'))].join('')}</cellXfs>`
      }),
  )
  change('xl/worksheets/sheet1.xml', (sheet) =>
    sheet.replace(/<c r="[A-D]2"[^>]*/g, (cell) => {
      // A cell without a style uses look 0. Adding `count` leads to the copy of the same look:
      // with four looks, 2 becomes 6.
      const look = Number(/ s="(\d+)"/.exec(cell)?.[1] ?? 0)
      return `${cell.replace(/ s="\d+"/, '')} s="${look + count}"`
    }),
  )
  expect(await officeToMarkdown(Buffer.from(zipSync(parts)))).toBe(
    '## Offer\n\n| Screed | 5000 | 3.5% | 09.12.2025 |\n| --- | --- | --- | --- |\n| ~~Screed~~ | ~~5000~~ | ~~3.5%~~ | ~~09.12.2025~~ |',
  )
})

test('a struck position of an old workbook says so', async () => {
  const book = utils.book_new(utils.aoa_to_sheet([['Screed', 5000, 12.5, true]]), 'Offer')
  const bytes = write(book, { type: 'buffer', bookType: 'biff8' }) as Buffer
  expect(await officeToMarkdown(bytes)).toContain('| Screed | 5000 | 12.5 | TRUE |')
  // In a font record of this format the name starts 14 bytes after the flags, and 8 is the flag
  // for struck text. The cells use this font, so one change strikes the whole row; the check
  // before it shows that nothing was marked until then.
  bytes.writeUInt16LE(8, bytes.indexOf(Buffer.from('Arial', 'utf16le')) - 14)
  expect(await officeToMarkdown(bytes)).toContain('| ~~Screed~~ | ~~5000~~ | ~~12.5~~ | ~~TRUE~~ |')
})

test('a raised figure in a cell of an old workbook does not run into the one before it', async () => {
  const book = utils.book_new(utils.aoa_to_sheet([['20231###']]), 'Sums')
  const bytes = write(book, { type: 'buffer', bookType: 'biff8', bookSST: true }) as Buffer
  // Its last letters make room for where the raised one begins, and in which font.
  const placeOf = (text: string) => bytes.indexOf(Buffer.from(text, 'utf16le'))
  // The text took 19 bytes: two for its length, one for flags and 16 for eight letters. The new
  // one takes as many: two for the length of 5, one for flags, two for the number of runs, ten for
  // `20231` and four for a run that starts at letter 4 with font 0. No later record moves.
  bytes.write('05000901003200300032003300310004000000', placeOf('20231###') - 3, 'hex')
  // The field for raised text stands 8 bytes before the name of the font, and 1 means superscript.
  bytes.writeUInt16LE(1, placeOf('Arial') - 8)
  expect(await officeToMarkdown(bytes)).toContain('| 2023^1 |')
})

test('an old workbook is one also with a text document embedded', async () => {
  const {
    read,
    write: writeParts,
    utils: parts,
  } = CFB as Record<string, (...args: unknown[]) => Buffer> & {
    utils: { cfb_add: (file: unknown, path: string, content: Buffer) => void }
  }
  const book = utils.book_new(utils.aoa_to_sheet([['North']]), 'Sums')
  const file = read!(write(book, { type: 'buffer', bookType: 'biff8' }), { type: 'buffer' })
  // A `WordDocument` stream at the top marks an old text document. This one lies in a storage of
  // its own, as an embedded object does, so the file must still be read as a workbook.
  parts.cfb_add(file, '/MBD0001/WordDocument', Buffer.from('text'))
  expect(await officeToMarkdown(writeParts!(file, { type: 'buffer' }))).toContain('| North |')
})

test('an old text document keeps raised figures and struck texts apart, wide letters, and columns below merged cells', async () => {
  const bytes = readFileSync(new URL('fixtures/changed-prices.doc', import.meta.url))
  const [, text = ''] = (await officeToMarkdown(bytes)).split('\n\n')
  // The cell below 2023 belongs to a merged one and has no text. Both tabs have to stay, or the 7
  // would move from 2024 to 2023.
  expect(text.split('\n').map((line) => line.trimEnd())).toEqual([
    'Sales 2023^1, was ~~99~~89, wide 15',
    '2022\t2023\t2024',
    'North\t\t7',
  ])
  // A copy, so that the change of letters below doesn't reach `bytes`, which is changed in another
  // way afterwards.
  const words = Buffer.from(bytes)
  // Four letters replace the four of `s 99`, which keeps the positions of the struck text. The
  // first is from the private area of Unicode and has no meaning outside its font, so it is
  // expected as the replacement character.
  words.write('\ue041 ü旧', bytes.indexOf('s 99', 0, 'utf16le'), 'utf16le')
  expect(await officeToMarkdown(words)).toContain('wa\uFFFD ~~ü旧~~89')
  // The file begins so, and in it the text; the flag says that it takes a password.
  const start = bytes.indexOf('eca5', 0, 'hex')
  // Sets one bit and leaves the other flags of that byte alone. This changes `bytes` itself, so it
  // has to be the last check.
  bytes[start + 11]! |= 1
  await expect(officeToMarkdown(bytes)).rejects.toThrow('protected by a password')
})

test('a text that many cells share is not written out without end', async () => {
  // The file holds the text once, as the cells share it, and stays small. Written out, 2500 times
  // 30,000 letters would be 75 million, so the limit has to go by the result and not by the size
  // of the file.
  const sheet = utils.aoa_to_sheet(Array.from({ length: 2500 }, () => ['x'.repeat(30_000)]))
  const bytes = write(utils.book_new(sheet, 'Notes'), { type: 'buffer', bookType: 'xlsx', bookSST: true })
  await expect(officeToMarkdown(bytes as Buffer)).rejects.toThrow('too large')
})

test('a text document gives the figures of its charts, each with what it belongs to', async () => {
  const points = (...values: string[]) =>
    values.map((value, i) => `<c:pt idx="${i}"><c:v>${value}</c:v></c:pt>`).join('')
  // A series of this kind brings its own positions. North has a value at 1 and South at 2, so each
  // gets a table of its own; in a shared one, the values could end up at the wrong position.
  const series = (name: string, at: string, value: string) =>
    `<c:ser><c:tx>${points(name)}</c:tx><c:xVal>${points(at)}</c:xVal><c:yVal>${points(value)}</c:yVal></c:ser>`
  const word = 'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"'
  // Nothing in the document refers to the chart, yet its figures must follow after the text. The
  // value 1.234 is what calls for the note on notation, as it could be read as more than a
  // thousand.
  const document = pack({
    '_rels/.rels': relations([['r1', 'officeDocument', 'word/document.xml']]),
    'word/document.xml': `<w:document ${word}><w:body><w:p><w:r><w:t>Sales</w:t></w:r></w:p></w:body></w:document>`,
    'word/charts/chart1.xml': `<c:chart xmlns:c="urn:c" xmlns:a="urn:a"><c:title><a:p><a:r><a:t>In thousands</a:t></a:r></a:p></c:title>${series('North', '1', '5')}${series('South', '2', '1.234')}</c:chart>`,
  })
  expect(await officeToMarkdown(document)).toBe(
    'Sales\n\n[Chart of this document]\n\nIn thousands\n\n[Numbers in this chart are in English notation: 1.234 is a little over 1, and 1,234 over a thousand. Texts and comments are as typed]\n\n|  | North |\n| --- | --- |\n| 1 | 5 |\n\n|  | South |\n| --- | --- |\n| 2 | 1.234 |',
  )
})

test('a presentation gives its slides in order, with titles, texts, tables, diagrams, charts and notes', async () => {
  const text = (line: string, before = '') => `<a:p>${before}<a:r><a:t>${line}</a:t></a:r></a:p>`
  const struck = '<a:r><a:rPr strike="sngStrike"/><a:t>99</a:t></a:r>'
  // The kind names the role of a shape, such as a title or a slide number. Without one, the shape
  // is plain text.
  const shape = (lines: string, kind = '') =>
    `<p:sp><p:nvSpPr><p:nvPr>${kind && `<p:ph type="${kind}"/>`}</p:nvPr></p:nvSpPr><p:txBody>${lines}</p:txBody></p:sp>`
  const namespaces = `xmlns:a="urn:a" xmlns:p="urn:p" xmlns:r="urn:r"`
  const slide = (content: string) =>
    `<p:sld ${namespaces}><p:cSld><p:spTree>${content}</p:spTree></p:cSld></p:sld>`
  const cell = (line: string) => `<a:tc><a:txBody>${text(line)}</a:txBody></a:tc>`
  const points = (...values: string[]) =>
    values.map((value, i) => `<c:pt idx="${i}"><c:v>${value}</c:v></c:pt>`).join('')
  // The list of slides names `r2` first, so `slide2.xml` opens the result and `slide1.xml` becomes
  // Slide 2, named by its place as it has no title. One target is relative and the other starts at
  // the root. In the table, `replace` changes the first `>`, the end of the opening cell tag,
  // which is where the merge has to stand.
  const presentation = pack({
    'ppt/presentation.xml': `<p:presentation ${namespaces}><p:sldIdLst><p:sldId id="256" r:id="r2"/><p:sldId id="257" r:id="r1"/></p:sldIdLst></p:presentation>`,
    'ppt/_rels/presentation.xml.rels': relations([
      ['r1', 'slide', 'slides/slide1.xml'],
      ['r2', 'slide', '/ppt/slides/slide2.xml'],
    ]),
    'ppt/slides/slide1.xml': slide(
      shape(text('7'), 'sldNum') +
        `<a:tbl><a:tr>${cell('A')}${cell('A').replace('>', ' hMerge="1">')}${cell('B')}</a:tr><a:tr>${cell('C')}${cell('D')}${cell('B').replace('>', ' vMerge="1">')}</a:tr></a:tbl>`,
    ),
    'ppt/slides/slide2.xml': slide(
      shape(text('Welcome'), 'ctrTitle') + shape(text('one') + text('89', struck)),
    ),
    'ppt/slides/_rels/slide2.xml.rels': relations([
      ['r1', 'notesSlide', '../notesSlides/notesSlide1.xml'],
      ['r2', 'chart', '../charts/chart1.xml'],
      ['r3', 'diagramData', '../diagrams/data1.xml'],
    ]),
    'ppt/diagrams/data1.xml': `<dgm:dataModel ${namespaces} xmlns:dgm="urn:d"><dgm:pt><dgm:t>${text('Order')}</dgm:t></dgm:pt></dgm:dataModel>`,
    'ppt/charts/chart1.xml': `<c:chart xmlns:c="urn:c"><c:ser><c:tx>${points('Sales')}</c:tx><c:cat><c:formatCode>yyyy\\-mm</c:formatCode>${points('45292', '45323')}</c:cat><c:val><c:formatCode>0%</c:formatCode>${points('0.125', '0.3')}</c:val></c:ser></c:chart>`,
    'ppt/notesSlides/notesSlide1.xml': slide(shape(text('smile'), 'body')),
  })
  // The slide number 7 is left out. Diagram, chart and notes follow in this order, though the
  // relationships name the notes first. The chart's values go through their formats: day 45292 is
  // 1 January 2024 and gives `2024-01`, and 0.125 gives `12.5%`, as whole percents would hide the
  // half.
  expect(await officeToMarkdown(presentation)).toBe(
    '## Welcome\n\none\n\n~~99~~89\n\nOrder\n\n|  | Sales |\n| --- | --- |\n| 2024-01 | 12.5% |\n| 2024-02 | 30% |\n\n### Notes\n\nsmile\n\n## Slide 2\n\n| A |  | B |\n| --- | --- | --- |\n| C | D | [merged with above] |',
  )
})

test('a text under the name of a document stays as it is, in whatever encoding', async () => {
  // With `latin1`, each escape becomes one byte, so the cell holds four bytes that are two Chinese
  // letters. The page doesn't name its encoding, which has to be found from the bytes.
  const page = Buffer.from('<table><tr><td>\xb1\xb1\xbe\xa9<td>007</table>', 'latin1')
  expect(await officeToMarkdown(page)).toBe('<table><tr><td>北京<td>007</table>')
})

test('says what is wrong with a file that is no document or cut off', async () => {
  await expect(officeToMarkdown(Buffer.from('{\\rtf1 a}'))).rejects.toThrow('save it as .docx')
  await expect(officeToMarkdown(pack({ 'a.txt': 'a' }))).rejects.toThrow('This is no Office document')
  // The list of contents of a zip stands at its end, so 40 bytes from the start lack it. Any error
  // will do here, as long as the file isn't taken for an empty document.
  await expect(officeToMarkdown(pack({ 'word/document.xml': '<w' }).subarray(0, 40))).rejects.toThrow()
})

test('a part that is larger than it says takes no more room than that', async () => {
  const xml = `<w:document xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"><w:body><w:p><w:r><w:t>${'a'.repeat(20_000_000)}</w:t></w:r></w:p></w:body></w:document>`
  const bytes = pack({
    '_rels/.rels': relations([['r1', 'officeDocument', 'word/document.xml']]),
    'word/document.xml': xml,
  })
  const size = Buffer.alloc(4)
  // The text is plain ASCII, so its length in letters is its size in bytes, as the zip states it.
  size.writeUInt32LE(xml.length)
  // The size stands in more than one place of the zip. Each hit is overwritten with 900, so the
  // next search finds another, and the loop ends when none is left.
  for (let at = bytes.indexOf(size); at !== -1; at = bytes.indexOf(size)) bytes.writeUInt32LE(900, at)
  // Both a shortened text and an error are accepted. What counts is that the 20 million letters
  // don't come out.
  const read = await officeToMarkdown(bytes).catch((error: Error) => error.message)
  expect(read.length).toBeLessThan(2000)
})

test('a text document has its notes with the numbers that Word shows', async () => {
  const namespace = 'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"'
  const paragraph = (text: string, more = '') => `<w:p>${more}<w:r><w:t>${text}</w:t></w:r></w:p>`
  // The mark `w:customMarkFollows` says that the author typed a sign of their own for this note.
  const refer = (text: string, id: number, mark = '') =>
    `<w:p><w:r><w:t>${text}</w:t></w:r><w:r><w:footnoteReference ${mark} w:id="${id}"/></w:r></w:p>`
  // The notes have the ids 2 to 5, none of which is the number a reader sees. `See A` has a second
  // paragraph, to show how a longer note is kept together.
  const notes = ['Thanks', 'See A', 'See B', 'See C'].map(
    (text, i) =>
      `<w:footnote w:id="${i + 2}">${paragraph(text)}${i === 1 ? paragraph('and D') : ''}</w:footnote>`,
  )
  const convert = (options: string) =>
    officeToMarkdown(
      pack({
        '_rels/.rels': relations([['r1', 'officeDocument', 'word/document.xml']]),
        'word/_rels/document.xml.rels': relations([['r1', 'footnotes', 'footnotes.xml']]),
        'word/settings.xml': `<w:settings ${namespace}><w:footnotePr>${options}</w:footnotePr></w:settings>`,
        'word/footnotes.xml': `<w:footnotes ${namespace}>${notes.join('')}</w:footnotes>`,
        'word/document.xml': `<w:document ${namespace}><w:body>${refer('Title', 2, 'w:customMarkFollows="1"')}${refer('One', 3)}${refer('Two', 4)}<w:p><w:pPr><w:sectPr><w:cols/></w:sectPr></w:pPr></w:p>${refer('Three', 5)}<w:sectPr><w:cols/></w:sectPr></w:body></w:document>`,
      }),
    )
  // The note with its own sign takes no number, so id 3 is the first to count and becomes 1. The
  // second paragraph of that note is indented by four spaces, which in Markdown keeps it within
  // the note.
  expect(await convert('')).toBe(
    'Title[^*]\n\nOne[^1]\n\nTwo[^2]\n\nThree[^3]\n\n[^*]: Thanks\n[^1]: See A\n\n    and D\n[^2]: See B\n[^3]: See C',
  )
  // The section ends after Two, so Three starts again at 1. Its label names the section, or it
  // would be the same as that of One.
  expect(await convert('<w:numRestart w:val="eachSect"/>')).toContain('Three[^1 in section 2]')
})
