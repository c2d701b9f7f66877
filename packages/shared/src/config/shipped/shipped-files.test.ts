import { mkdirSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'

const testHome = homedir()
let assets: string
let user: string
beforeEach(() => {
  vi.resetModules()
  process.env.HOME = process.env.USERPROFILE = mkdtempSync(join(testHome, 'user-'))
  user = join(homedir(), '.lumet-dadud')
  assets = mkdtempSync(join(testHome, 'assets-'))
  // The resources of the current folder would count as shipped.
  vi.spyOn(process, 'cwd').mockReturnValue(testHome)
})

function ship(folder: string, files: Record<string, string>): void {
  mkdirSync(join(assets, 'resources', folder), { recursive: true })
  for (const [name, content] of Object.entries(files))
    writeFileSync(join(assets, 'resources', folder, name), content)
}

/** A process of its own, as far as these modules can tell. */
async function start() {
  const { setBundledAssetsRoot } = await import('../../utils/shipped-resources')
  setBundledAssetsRoot(assets)
  return { ...(await import('./shipped-guides')), ...(await import('./release-notes')) }
}

test('copies the guides once per run, over edited ones and beside those of the user', async () => {
  ship('docs', { 'sources.md': 'shipped', 'README.txt': 'all' })
  mkdirSync(join(user, 'docs'), { recursive: true })
  writeFileSync(join(user, 'docs', 'sources.md'), 'edited')
  writeFileSync(join(user, 'docs', 'mine.md'), 'mine')
  const { initializeDocs, DOC_REFS } = await start()
  initializeDocs()
  expect(readdirSync(join(user, 'docs'))).toEqual(['README.txt', 'mine.md', 'sources.md'])
  const sources = DOC_REFS.sources.replace('~', homedir())
  expect(readFileSync(sources, 'utf8')).toBe('shipped')
  writeFileSync(sources, 'edited')
  initializeDocs()
  expect(readFileSync(sources, 'utf8')).toBe('edited')
})

test('lists the newest release notes first, with a heading each', async () => {
  const versions = [
    '1.9.2',
    '1.10.0',
    '1.9.10',
    '2',
    '1.99.99',
    ...[1, 2, 3, 4, 5, 6, 7].map((n) => `0.${n}.0`),
  ]
  ship('release-notes', Object.fromEntries(versions.map((version) => [`${version}.md`, `of ${version}`])))
  ship('release-notes', { '2.md': '\n# Two', 'README.txt': 'ignored' })
  const notes = await start()
  const listed = notes.getReleaseNotesList().map((note) => note.version)
  expect(listed).toEqual([
    '2',
    '1.99.99',
    '1.10.0',
    '1.9.10',
    '1.9.2',
    '0.7.0',
    '0.6.0',
    '0.5.0',
    '0.4.0',
    '0.3.0',
  ])
  expect(notes.getLatestReleaseVersion()).toBe('2')
  expect(notes.getCombinedReleaseNotes()).toMatch(/^\n# Two\n\n---\n\n# v1\.99\.99\n\nof 1\.99\.99\n\n---\n/)
  notes.initializeReleaseNotes()

  assets = mkdtempSync(join(testHome, 'assets-'))
  const later = await start()
  expect(later.getLatestReleaseVersion()).toBe('2')
})

test('an installation that ships nothing has no guides and no notes', async () => {
  const { loadBundledDocs, getCombinedReleaseNotes, getLatestReleaseVersion } = await start()
  expect(loadBundledDocs().size).toBe(0)
  expect(getCombinedReleaseNotes()).toBe('')
  expect(getLatestReleaseVersion()).toBeUndefined()
})
