/*
 * Plays the browser's part for PaneDownloads: a file named after its guid lies in the folder,
 * `begin` announces it and `progress` ends it. The tests then compare what was told with what is
 * on the disk. They leave their files in the home folder, so the one that counts files goes by a
 * name prefix of its own.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { zipSync } from 'fflate'
import { expect, test } from 'vitest'
import { PaneDownloads } from './pane-downloads'
import type { PaneDownload } from './shell-types'

test('downloads of one name that end together are both kept, and one that is lost is no longer awaited', async () => {
  const downloads = new PaneDownloads(homedir())
  // 100 characters of three bytes each in UTF-8 make 304 bytes with the ending, more than the 255
  // that many file systems allow for a name.
  const suggestedFilename = `${'销售报告'.repeat(25)}.csv`
  const told = new Map<string, PaneDownload>()
  const end = (guid: string) => downloads.progress({ guid, state: 'completed' })
  for (const guid of ['one', 'two', 'lost']) {
    if (guid !== 'lost') writeFileSync(join(homedir(), guid), guid)
    const params = { guid, url: 'https://example.com/report', suggestedFilename }
    void downloads.begin(
      params,
      (download) => told.set(guid, download),
      async () => true,
    )
  }
  // All three want the same name at once. `lost` has no file to move: its rename fails, the empty
  // placeholder is removed again and the error is passed on, so two files remain and not three.
  await Promise.all([end('one'), end('two'), expect(end('lost')).rejects.toThrow()])
  const files = readdirSync(homedir()).filter((name) => name.startsWith('销售'))
  expect(files).toHaveLength(2)
  expect(files.every((name) => name.endsWith('.csv'))).toBe(true)
  for (const guid of ['one', 'two']) expect(readFileSync(told.get(guid)!.path!, 'utf8')).toBe(guid)
  expect(told.get('lost')!.state).toBe('canceled')
})

test('an Office document that comes as a ZIP file gets its own ending', async () => {
  const downloads = new PaneDownloads(homedir())
  const parts = { '[Content_Types].xml': Buffer.from(''), 'xl/workbook.xml': Buffer.from('') }
  writeFileSync(join(homedir(), 'book'), zipSync(parts))
  const params = { guid: 'book', url: 'https://example.com/export', suggestedFilename: 'export.zip' }
  let name = ''
  void downloads.begin(
    params,
    (download) => (name = download.name),
    async () => true,
  )
  await downloads.progress({ guid: 'book', state: 'completed' })
  expect(name).toBe('export.xlsx')
})

test.each([true, false])(
  'one that breaks off is told apart from one that is refused (wanted: %s)',
  async (isWanted) => {
    const downloads = new PaneDownloads(homedir())
    const params = { guid: 'half', url: 'https://example.com/half', suggestedFilename: 'half.csv' }
    let told: PaneDownload | undefined
    // Awaited, unlike above: a canceled `progress` doesn't wait for the answer of `mayKeep`, so
    // `isRefused` has to be set before it.
    await downloads.begin(
      params,
      (download) => (told = download),
      async () => isWanted,
    )
    await downloads.progress({ guid: 'half', state: 'canceled' })
    expect(told).toMatchObject({ state: 'canceled', isRefused: !isWanted })
  },
)
