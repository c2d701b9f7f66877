/*
 * Exercises the file channels through the registered handlers, against real files in the home
 * folder: watching, reading, previews, attachments, search and folder listings. The setup creates
 * an empty config and one workspace, whose id the attachment helper sends along. Later tests add
 * files to the same home folder, so names must not clash. Only storeAttachment is also called
 * directly, where a test needs its own converter.
 */
import { execFileSync } from 'node:child_process'
import {
  appendFileSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  symlinkSync,
  truncateSync,
  writeFileSync,
} from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { createEmptyConfig, saveConfig } from '@lumet/shared/config/global-config'
import { ensureConfigDir } from '@lumet/shared/config/config-defaults'
import { addWorkspace } from '@lumet/shared/config/workspaces/workspace-registry'
import type { DirectoryListingResult, FileSearchResult } from '@lumet/shared/protocol/file-requests'
import type { StoredAttachment } from '@lumet/shared/sessions/message-types'
import sharp from 'sharp'
import { beforeAll, expect, test, vi } from 'vitest'
import { storeAttachment } from '../../services/attachments/store-attachment'
import { setImageProcessor } from '../../services/images/image-utilities'
import { createHeadlessPlatform } from '../../runtime/headless-platform'
import { createHandlerCalls } from '../fixtures/handler-calls'

const { call, callAs, invokeClient, log, push } = createHandlerCalls()
const platform = { ...createHeadlessPlatform(), logger: log }
const home = homedir()
let workspaceId: string

beforeAll(() => {
  ensureConfigDir()
  // The config must exist before addWorkspace registers the workspace in it. The image processor
  // is set here too, for the tests that resize pictures.
  saveConfig(createEmptyConfig())
  const { id } = addWorkspace({ name: 'Sales', rootPath: join(home, '.lumet-dadud', 'workspaces', 'sales') })
  workspaceId = id
  setImageProcessor(platform.imageProcessor)
})

const drawImage = (width: number, height: number, format: 'png' | 'jpeg' = 'png') =>
  sharp({ create: { width, height, channels: 3, background: 'teal' } })
    .toFormat(format)
    .toBuffer()

/**
 * Reads workspaceId when called, not when defined, so it works only after beforeAll has run.
 */
const store = (fields: object) =>
  callAs<StoredAttachment>({ workspaceId }, 'file:storeAttachment', 's1', fields)
/**
 * The size has to equal the number of decoded bytes, or storing is refused; a later test provokes
 * that with 200 against 3. The fields come last and can override the rest.
 */
const asAttachment = (bytes: Buffer, fields: object) => ({
  path: 'picture',
  base64: bytes.toString('base64'),
  size: bytes.length,
  ...fields,
})

test('a client hears of changes in the file that it shows last, also when it goes on at once', async () => {
  await expect(call('file:watch', '/etc/hosts')).rejects.toThrow('Access denied')
  const files = ['a.log', 'b.log'].map((name) => join(home, name))
  // Both calls start without waiting for the first, as when a user clicks on quickly. The second
  // path must win.
  await Promise.all(files.map((path) => call('file:watch', path)))
  // A watcher may not be ready at the first write, so the appends are repeated until a push
  // arrives. Both files are written in each round, which gives the later check that a.log stays
  // silent its meaning.
  await vi.waitFor(() => {
    for (const path of files) appendFileSync(path, 'more')
    expect(push).toHaveBeenCalled()
  }, 10_000)
  await call('file:unwatch')
  expect(push).toHaveBeenCalledWith('file:changed', { to: 'client', clientId: 'ana' }, files[1])
  expect(push).not.toHaveBeenCalledWith('file:changed', expect.anything(), files[0])
})

test('files are read as text, as data and as previews, within the allowed folders', async () => {
  writeFileSync(join(home, 'note.txt'), 'Grüße')
  writeFileSync(join(home, 'big.png'), await drawImage(400, 200))
  expect(await call('file:read', '~/note.txt')).toBe('Grüße')
  // Two MiB of zero bytes: readable, but not text.
  writeFileSync(join(home, 'zeros'), Buffer.alloc(2 ** 21))
  await expect(call('file:read', '~/zeros')).rejects.toThrow('is not a text file')
  // In UTF-8 the word takes 7 bytes, with ü as the third and fourth. A limit of 3 cuts ü in half,
  // so only Gr is returned; a limit of 7 just fits and counts as whole.
  expect(await call('file:readStart', '~/note.txt', 3)).toEqual({ text: 'Gr', isWhole: false })
  expect(await call('file:readStart', '~/note.txt', 7)).toEqual({ text: 'Grüße', isWhole: true })
  expect(await call('file:readBinary', '~/note.txt')).toEqual(Buffer.from('Grüße'))
  expect(await call('file:readDataUrl', '~/note.txt')).toMatch(/^data:application\/octet-stream;base64,/)
  expect(await call('file:readDataUrl', '~/big.png')).toMatch(/^data:image\/png;base64,/)
  // Pairs of requested size and resulting width: 1000 is lowered to 256, 3 is raised to 16, and no
  // size gives 64. The source is 400 wide, so the upper limit really shows.
  for (const [maxSize, width] of [
    [1000, 256],
    [3, 16],
    [undefined, 64],
  ]) {
    const url = await call<string>('file:readPreviewDataUrl', '~/big.png', maxSize)
    expect((await sharp(Buffer.from(url.split(',')[1]!, 'base64')).metadata()).width).toBe(width)
  }
  await expect(call('file:read', '/etc/hosts')).rejects.toThrow(
    'Failed to read file: Access denied: file path is outside allowed directories',
  )
  // What the user chose for a draft may lie anywhere.
  expect(await call('file:readUserAttachment', '/etc/hosts')).toMatchObject({ type: 'text', name: 'hosts' })
  const large = join(homedir(), 'large.csv')
  writeFileSync(large, '')
  // Truncating upwards sets the length without writing the data, so large sizes cost little. 30 MB
  // is accepted as an attachment, while 400 MB exceeds the limit for binary reads.
  truncateSync(large, 30_000_000)
  expect(await call('file:readUserAttachment', large)).toMatchObject({ size: 30_000_000 })
  truncateSync(large, 400_000_000)
  await expect(call('file:readBinary', large)).rejects.toThrow('is larger than 150 MB')
  // A relative path, a folder, a missing file and a value that is no string all give null, not an
  // error.
  for (const path of ['note.txt', '/etc', '/etc/nothing', 7]) {
    expect(await call('file:readUserAttachment', path)).toBeNull()
  }
  invokeClient.mockResolvedValueOnce({ canceled: false, filePaths: ['/a'] })
  expect(await call('file:openDialog')).toEqual(['/a'])
})

test('an attached image is made to fit, and says so', async () => {
  const png = await drawImage(3000, 2000)
  const large = await store(asAttachment(png, { type: 'image', name: 'a.png', mimeType: 'image/png' }))
  expect(large).toMatchObject({ wasResized: true, originalSize: png.length, mimeType: 'image/png' })
  const { width, height } = await sharp(large.storedPath).metadata()
  // The longer side becomes 1568, and the other follows: 2000 × 1568 / 3000 is about 1045.
  expect([width, height]).toEqual([1568, 1045])
  expect(readFileSync(large.storedPath, 'base64')).toBe(large.resizedBase64)
  expect((await sharp(large.thumbnailPath).metadata()).width).toBe(200)

  const jpeg = await drawImage(1000, 800, 'jpeg')
  // At 1000 by 800 the picture already fits, so its bytes must be stored unchanged and no second
  // copy returned.
  const small = await store(asAttachment(jpeg, { type: 'image', name: 'b.jpg', mimeType: 'image/jpeg' }))
  expect(small).toMatchObject({ wasResized: false, size: jpeg.length })
  expect(small).not.toHaveProperty('resizedBase64')
  expect(readFileSync(small.storedPath)).toEqual(jpeg)

  // Orientation 6 asks viewers to turn the picture by a quarter. The stored pixels must themselves
  // measure 800 by 1000, so that readers ignoring the tag see it upright.
  const turned = await sharp(jpeg).withMetadata({ orientation: 6 }).toBuffer()
  const photo = await store(asAttachment(turned, { type: 'image', name: 'p.jpg', mimeType: 'image/jpeg' }))
  const upright = await sharp(photo.storedPath).metadata()
  expect(upright).toMatchObject({ width: 800, height: 1000, format: 'jpeg' })

  // Models refuse a whole chat for one drawing.
  const svg = Buffer.from('<svg xmlns="http://www.w3.org/2000/svg" width="64" height="32"/>')
  // At 64 by 32 nothing needs shrinking, so wasResized here reports the conversion to PNG.
  const drawing = await store(asAttachment(svg, { type: 'image', name: 'd.svg', mimeType: 'image/svg+xml' }))
  expect(drawing).toMatchObject({ mimeType: 'image/png', wasResized: true })
  expect(await call('file:readDataUrl', drawing.storedPath)).toBe(
    `data:image/png;base64,${drawing.resizedBase64}`,
  )

  const scan = await sharp([png, png], { join: { animated: true } })
    .tiff()
    .toBuffer()
  // PNG has no pages, so the count has to travel beside the picture.
  const pages = await store(asAttachment(scan, { type: 'image', name: 'e.tiff', mimeType: 'image/tiff' }))
  expect(pages).toMatchObject({ mimeType: 'image/png', pageCount: 2 })

  // The size matches the bytes, so the failure comes from the content and not from the size check.
  const broken = asAttachment(Buffer.from('no image'), {
    type: 'image',
    name: 'c.png',
    mimeType: 'image/png',
  })
  await expect(store(broken)).rejects.toThrow('Failed to store attachment: ')
})

test('an attachment stays in its folder, and leaves nothing behind when it fails', async () => {
  const text = {
    type: 'text',
    path: 'x',
    name: '../../notes.txt',
    mimeType: 'text/plain',
    size: 5,
    text: 'Hello',
  }
  const stored = await store(text)
  const folder = join(home, '.lumet-dadud', 'workspaces', 'sales', 'sessions', 's1', 'attachments')
  // The slashes of the given name must not survive, or the path would climb out of the folder.
  expect(stored.storedPath).toBe(join(folder, `${stored.id}__._notes.txt`))
  await expect(store({ ...text, size: 0 })).rejects.toThrow('Cannot attach empty file')
  // Four base64 characters decode to 3 bytes, which contradicts the claimed 200.
  await expect(store({ ...text, base64: 'AAAA', size: 200 })).rejects.toThrow('expected 200, got 3')

  const office = { ...text, type: 'office', name: 'r.docx' } as const
  const before = readdirSync(folder)
  // An empty conversion counts as a failure. The folder is compared before and after, because the
  // original may already have been written by then.
  const failing = storeAttachment(folder, office, platform, () => Promise.resolve(''))
  await expect(failing).rejects.toThrow('Failed to convert "r.docx" to readable format')
  expect(readdirSync(folder)).toEqual(before)
  const { markdownPath } = await storeAttachment(folder, office, platform, () => Promise.resolve('# R'))
  expect(readFileSync(markdownPath!, 'utf8')).toBe('# R')

  // A ZIP entry header has 30 bytes, the signature's 4 and 26 more, followed by the entry's name.
  // OpenDocument files begin with an entry called mimetype that holds their type.
  const start = Buffer.from(
    `PK\x03\x04${'\0'.repeat(26)}mimetypeapplication/vnd.oasis.opendocument.spreadsheet`,
  )
  const table = asAttachment(start, { type: 'unknown', name: 'a.ods', mimeType: 'application/octet-stream' })
  await expect(store(table)).rejects.toThrow('save it as .xlsx')
})

test('files are found by name, and folders listed for a choice', async () => {
  const root = join(home, 'tree')
  for (const folder of ['docs/reader', 'build/reader-cache', '.hidden']) {
    mkdirSync(join(root, folder), { recursive: true })
  }
  for (let i = 0; i < 60; i++) writeFileSync(join(root, 'docs', `n${i}.md`), '')
  writeFileSync(join(root, 'README.md'), '')
  symlinkSync(join(root, 'docs'), join(root, 'Alias'))
  const found = await call<FileSearchResult[]>('fs:search', root, 'read')
  // Case doesn't matter, and both files and folders are found. The match under build is left out,
  // and docs/reader isn't found a second time through the Alias link.
  expect(found.map(({ relativePath }) => relativePath)).toEqual(['docs/reader', 'README.md'])
  // 61 names match, the 60 numbered files and README.md, so the result shows the limit of 50.
  expect(await call('fs:search', root, '.MD')).toHaveLength(50)
  // A search in a missing folder finds nothing, whereas listing one is an error.
  expect(await call('fs:search', join(root, 'gone'), '')).toEqual([])

  const listing = await call<DirectoryListingResult>('fs:listDirectory', '~/tree')
  // README.md isn't counted, since only folders can be chosen. Alias counts because it links to
  // one.
  expect(listing).toMatchObject({ currentPath: root, parentPath: home, truncated: false, totalEntries: 4 })
  expect(listing.entries.map(({ name, isSymlink }) => [name, isSymlink])).toEqual([
    ['.hidden', false],
    ['Alias', true],
    ['build', false],
    ['docs', false],
  ])
  const top = await call<DirectoryListingResult>('fs:listDirectory', '/')
  expect(top).toMatchObject({ parentPath: null, breadcrumbs: [{ name: '/', path: '/' }] })
  await expect(call('fs:listDirectory', 'C:\\Users')).rejects.toThrow('Windows drive path')
  await expect(call('fs:listDirectory', '/gone')).rejects.toThrow('Directory not found: /gone')
})

test.skipIf(process.platform === 'win32')('pipes are refused, and the next file is read', async () => {
  // Opening a pipe that nobody writes to blocks the reader, so a handler must notice the file's
  // kind first. The ending .png keeps the image channels from refusing it by name.
  const pipe = join(home, 'pipe.png')
  execFileSync('mkfifo', [pipe])
  const channels = [
    'file:read',
    'file:readDataUrl',
    'file:readPreviewDataUrl',
    'file:readBinary',
    'file:readStart',
  ]
  for (const channel of channels) await expect(call(channel, pipe)).rejects.toThrow('not a regular file')
  writeFileSync(join(home, 'next.txt'), 'next')
  // Shows that no refused read still holds up the ones after it.
  expect(await call('file:read', join(home, 'next.txt'))).toBe('next')
})
