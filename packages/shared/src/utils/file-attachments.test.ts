/*
 * Covers how a file is classified by its name, how its content is read into an attachment, and the
 * limits for images. The files are written to the home folder, from where paths with `~` are read,
 * too.
 */
import { mkdirSync, truncateSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { getFileType, getMimeType } from './file-attachments'
import { validateImageForDadud } from './image-limits'
import { MAX_FILE_SIZE, MAX_TEXT_SIZE, readFileAttachment } from './read-file-attachment'

// Only a dot inside the last part of the path counts, after `/` or `\`, and not one that begins
// the name: `.env` has no extension, `app.env` has one. An unknown extension still gives `text`,
// but with the general MIME type.
test.each([
  ['/a.b/report.PDF', 'pdf', 'application/pdf'],
  ['with-macros.xlsm', 'office', 'application/vnd.ms-excel.sheet.macroEnabled.12'],
  ['photo.JPG', 'image', 'image/jpeg'],
  ['/a.png/Dockerfile', 'text', 'application/octet-stream'],
  ['C:\\a.png\\notes', 'text', 'application/octet-stream'],
  ['data.parquet', 'text', 'application/octet-stream'],
  ['.env', 'text', 'application/octet-stream'],
  ['app.env', 'text', 'text/plain'],
])('%s is of type %s, %s', (path, type, mimeType) => {
  expect(getFileType(path)).toBe(type)
  expect(getMimeType(path)).toBe(mimeType)
})

test('reads images whole and cuts long texts', () => {
  writeFileSync(join(homedir(), 'a.png'), 'image')
  expect(readFileAttachment('~/a.png')).toEqual({
    type: 'image',
    path: join(homedir(), 'a.png'),
    name: 'a.png',
    mimeType: 'image/png',
    size: 5,
    base64: 'aW1hZ2U=',
  })
  const path = join(homedir(), 'a.txt')
  writeFileSync(path, 'x'.repeat(MAX_TEXT_SIZE))
  expect(readFileAttachment(path)?.text).toHaveLength(MAX_TEXT_SIZE)
  // The fish takes four bytes and begins at the last one allowed, so it is left out whole instead
  // of being cut in two. The file is just three bytes too long, hence the same rounded size twice.
  writeFileSync(path, 'x'.repeat(MAX_TEXT_SIZE - 1) + '🐟')
  expect(readFileAttachment(path)?.text).toMatch(/x\n\n\[File truncated - showing first 100KB of 100KB\]$/)
})

test('a file that its text does not hold whole comes with its bytes, too', () => {
  const path = join(homedir(), 'table.parquet')
  // Zero and bytes that are not valid UTF-8 would be lost in a text.
  const bytes = Buffer.from([0x50, 0x41, 0x52, 0x31, 0, 0xff, 0x80])
  writeFileSync(path, bytes)
  expect(readFileAttachment(path)?.base64).toBe(bytes.toString('base64'))
  // One byte over the limit cuts the text, so the bytes must hold the whole file.
  writeFileSync(path, 'x'.repeat(MAX_TEXT_SIZE + 1))
  expect(Buffer.from(readFileAttachment(path)!.base64!, 'base64')).toHaveLength(MAX_TEXT_SIZE + 1)
  writeFileSync(path, '中文')
  expect(readFileAttachment(path)?.base64).toBeUndefined()
})

test('refuses a file that is too large, and gives nothing for what is no file', () => {
  const path = join(homedir(), 'big.pdf')
  writeFileSync(path, '')
  // Sets the length without writing 20 MB of content. The single byte too many vanishes in the
  // rounded message.
  truncateSync(path, MAX_FILE_SIZE + 1)
  expect(() => readFileAttachment(path)).toThrow('File too large: big.pdf (20MB > 20MB limit)')
  mkdirSync(join(homedir(), 'folder'))
  expect(readFileAttachment('~/folder')).toBeUndefined()
  expect(readFileAttachment('~/missing')).toBeUndefined()
})

// The first case is one byte over 5 MB, the second one pixel over the longest side. In the third,
// the longer side shrinks to 1568 and the other follows: 2000 × 1568 / 3000 ≈ 1045.
test.each([
  [5_242_881, undefined, undefined, { valid: false, error: expect.stringContaining('(5.0MB)') as string }],
  [5_242_880, 8001, 10, { valid: false, errorCode: 'dimension_exceeded' }],
  [1, 3000, 2000, { valid: true, needsResize: true, suggestedSize: { width: 1568, height: 1045 } }],
])('an image of %i bytes, %s × %s: %j', (size, width, height, expected) => {
  expect(validateImageForDadud(size, width, height)).toMatchObject(expected)
})

test('an image at the limits is taken as it is', () => {
  expect(validateImageForDadud(5_242_880, 1568, 1568)).toEqual({ valid: true })
})
