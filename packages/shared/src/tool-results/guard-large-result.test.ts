/*
 * Drives `guardLargeResult` against a real folder: results of several kinds go in, then the
 * returned message and the files under the session folder are checked. `beforeEach` makes a new
 * session folder, so the counts and names read from it come from one test alone. The `guard`
 * helper fixes the tool name and the arguments, which reappear in file names and in the summary
 * prompt. The last test calls the file helpers directly.
 */
import { randomBytes } from 'node:crypto'
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { zipSync } from 'fflate'
import { beforeEach, expect, test } from 'vitest'
import { guardLargeResult } from './guard-large-result'
import { formatByteSize, saveBinaryResponse } from './result-files'

let sessionPath: string
beforeEach(() => {
  sessionPath = mkdtempSync(join(homedir(), 'session-'))
})
const guard = (result: string | Uint8Array, summarize?: (prompt: string) => Promise<string>) =>
  guardLargeResult(result, { sessionPath, toolName: 'mcp__files__read', input: { id: 1 }, summarize })

/**
 * Four signature bytes and 300 of filler: 304 bytes, or 408 characters as base64.
 */
const PNG = Buffer.concat([Buffer.from([0x89, 0x50, 0x4e, 0x47]), Buffer.alloc(300, 7)])
const base64 = PNG.toString('base64')

// For these, `undefined` is the right answer. 60,000 characters are estimated at exactly 15,000
// tokens, which still passes. The packed token is real gzip data, but short and without a MIME
// type beside it. The deep JSON has only 40,000 characters, and a failure to parse or walk it must
// not reach the caller.
test.each([
  ['plain text', 'x'.repeat(60_000)],
  ['text without Latin letters', Buffer.from('Ελληνικά '.repeat(50))],
  ['a signature that only looks like base64', Buffer.alloc(400, 'sign').toString('base64')],
  ['JSON with a page token', JSON.stringify({ next: Buffer.alloc(400, 'page').toString('base64') })],
  ['JSON with a packed page token', JSON.stringify({ next: gzipSync(randomBytes(300)).toString('base64') })],
  ['deep JSON', '['.repeat(20_000) + ']'.repeat(20_000)],
])('%s reaches the model as it is', async (_what, result) => {
  expect(await guard(result)).toBeUndefined()
})

test('a binary result becomes a file of its kind', async () => {
  const message = await guard(Buffer.concat([Buffer.from('%PDF'), Buffer.alloc(20)]))
  expect(message).toMatch(
    /^\[Binary content detected and saved\]\n\nFile: .*mcp_files_read_.*\.pdf\nSize: 24 B\nType: PDF/,
  )
  // Printable characters only, yet it must be saved as a PDF and not pass for text.
  expect(await guard(Buffer.from('%PDF-1.4\n1 0 obj <</Filter [/ASCII85Decode]>> endobj'))).toContain(
    'Type: PDF',
  )
  expect(await guard(base64)).toContain('Type: PNG')
  const [first] = readdirSync(join(sessionPath, 'downloads')).filter((name) => name.endsWith('.png'))
  expect(readFileSync(join(sessionPath, 'downloads', first!))).toEqual(PNG)
})

test('an Office document keeps its kind, also among the files of an archive', async () => {
  // Level 0 stores the parts unpacked. So the text of `mimetype` stands readable near the start,
  // and the part names of the nested `a.docx` stand readable inside the outer archive, which must
  // still count as ZIP.
  const zip = (...names: string[]) =>
    zipSync(Object.fromEntries(names.map((name) => [name, randomBytes(200)])), { level: 0 })
  const kinds = [
    [zip('[Content_Types].xml', 'xl/workbook.xml'), 'XLSX'],
    [zip('[Content_Types].xml', 'word/document.xml'), 'DOCX'],
    [zip('[Content_Types].xml', 'ppt/presentation.xml'), 'PPTX'],
    [
      zipSync({ mimetype: Buffer.from('application/vnd.oasis.opendocument.spreadsheet') }, { level: 0 }),
      'ODS',
    ],
    [zipSync({ 'a.docx': zip('[Content_Types].xml', 'word/document.xml') }, { level: 0 }), 'ZIP'],
  ] as const
  for (const [bytes, kind] of kinds) expect(await guard(bytes)).toContain(`Type: ${kind}\n`)
  expect(await guard(Buffer.from(kinds[0][0]).toString('base64'))).toContain('Type: XLSX')
})

test('files in a JSON result are saved once and linked', async () => {
  // The same image twice, once with a padded MIME type and once with none. The id is above 2^53,
  // so a plain `JSON.parse` would round it.
  const message = await guard(`[{"mimeType": " image/png ", "data": "${base64}"},
    {"id": 1827364518273645183, "data": "${base64}"}]`)
  expect(message).toContain('Assets extracted: 2')
  expect(message).toContain('image/png, from $[0].data)')
  expect(readdirSync(join(sessionPath, 'downloads', 'assets'))).toHaveLength(1)
  const linked = readdirSync(join(sessionPath, 'long_responses')).find((name) => name.includes('_linked'))
  const json = readFileSync(join(sessionPath, 'long_responses', linked!), 'utf8')
  expect(json).not.toContain(base64)
  expect(json).toContain('"id": 1827364518273645183,')
})

test('a long text is saved, and summarized where it can be', async () => {
  // One character over the limit: 60,001 / 4 rounds up to 15,001 tokens.
  const text = 'y'.repeat(60_001)
  expect(await guard(text)).toMatch(
    /^\[Response too large \(~15001 tokens\)\]\n\nFull data saved to: [^]*Preview:\ny+\.\.\.$/,
  )
  expect(await guard(text, async (prompt) => `Short: ${prompt.includes('{"id":1}')}`)).toMatch(
    /^\[Large response \(~15001 tokens\) summarized\][^]*\n\nShort: true$/,
  )
  expect(await guard(text, () => Promise.reject(new Error('no model')))).toContain('Preview:')
  // 400,001 characters count as 100,001 tokens, one more than a summary is asked for, so the
  // callback's answer must not appear.
  expect(await guard('z'.repeat(400_001), async () => 'Short')).toContain('Preview:')
  const files = readdirSync(join(sessionPath, 'long_responses'))
  expect(readFileSync(join(sessionPath, 'long_responses', files[0]!), 'utf8')).toBe(text)
  // The preview holds only the first 2,000 characters, so `has_more` has to come from the quoted
  // end.
  const page = JSON.stringify({ rows: 'y'.repeat(60_001), has_more: true })
  expect(await guard(page)).toContain('"has_more":true}')
  // A plain file in place of the session folder makes `mkdirSync` throw. The preview must still
  // arrive, without a path.
  rmSync(sessionPath, { recursive: true })
  writeFileSync(sessionPath, 'no folder')
  expect(await guard(text)).toMatch(/^\[Response too large \(~15001 tokens\)\]\n\nPreview:/)
})

test('no download takes the place of another', () => {
  const names = ['data.bin', 'data.bin', '.env', '.env'].map((name) => {
    const saved = saveBinaryResponse(sessionPath, name, PNG, null)
    return saved.type === 'file_download' && saved.filename
  })
  expect(names).toEqual(['data.bin', 'data-1.bin', '.env', '.env-1'])
  expect([0, 512, 1536, 500 * 1024 ** 2].map(formatByteSize)).toEqual(['0 B', '512 B', '1.5 KB', '500.0 MB'])
})
