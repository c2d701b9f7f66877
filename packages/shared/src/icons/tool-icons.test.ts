/*
 * Follows a command line from its text to the icon that is shown for it: the program names are
 * taken out, matched with the tools in the user's file, and the icon is encoded. The last test
 * covers the small copies of large pictures, with real files and a mocked resizer.
 */
import { existsSync, mkdtempSync, utimesSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { extractCommandNames } from './command-names'
import { encodeIconToDataUrlAsync } from './icon-data-url'
import { resolveToolIcon } from './tool-icons'

// Assignments before a command are skipped, and so are prefix commands with their flags: 'A=1 sudo
// -E /usr/bin/git push' leaves 'git'. For timeout the first word after it is skipped when it
// starts with a digit. A shell with -c counts as the first program of its script, without -c as
// itself.
test.each([
  ['git status && make test | grep ok; ls', ['git', 'make', 'grep', 'ls']],
  ['echo "a && b" \'c | d\' & wait', ['echo']],
  ['A=1 sudo -E /usr/bin/git push', ['git']],
  ['timeout 30 make B=2', ['make']],
  ['bash -lc "docker ps -a"', ['docker']],
  ['bash build.sh', ['bash']],
  ['A=1 B=2', []],
  ['"/opt/my tools/psql" -c x', ['psql']],
])('%s runs %j', (line, names) => expect(extractCommandNames(line)).toEqual(names))

test('a command gets the icon of the first tool in it that has one', () => {
  const folder = mkdtempSync(join(homedir(), 'icons-'))
  const tool = (id: string, ...commands: string[]) => ({
    id,
    displayName: id.toUpperCase(),
    icon: `${id}.svg`,
    commands,
  })
  // The first tool has no icon file, the second entry is invalid and gets dropped, and the last
  // one also claims 'git' but comes too late.
  const tools = [tool('gone', 'ls'), { id: 7 }, tool('git', 'git'), tool('other', 'git')]
  writeFileSync(join(folder, 'tool-icons.json'), JSON.stringify({ version: 1, tools }))
  writeFileSync(join(folder, 'git.svg'), '<svg/>')
  const iconDataUrl = `data:image/svg+xml;base64,${btoa('<svg/>')}`
  expect(resolveToolIcon('ls; git log', folder)).toEqual({ id: 'git', displayName: 'GIT', iconDataUrl })
  expect(resolveToolIcon('ls', folder)).toBeUndefined()
})

test('a large picture is shrunk once, and again when it has changed', async () => {
  const path = join(mkdtempSync(join(homedir(), 'icons-')), 'icon.jpg')
  // 60,000 bytes are above the limit of 51,200, so without a resizer there is no URL.
  writeFileSync(path, Buffer.alloc(60_000))
  expect(await encodeIconToDataUrlAsync(path)).toBeUndefined()
  const resize = vi.fn(async () => Buffer.from('small'))
  const small = `data:image/png;base64,${btoa('small')}`
  expect(await encodeIconToDataUrlAsync(path, { resize })).toBe(small)
  expect(await encodeIconToDataUrlAsync(path, { resize })).toBe(small)
  expect(resize).toHaveBeenCalledOnce()
  expect(existsSync(path.replace('.jpg', '.thumb.png'))).toBe(true)
  // `utimesSync` takes seconds. A minute ahead makes the picture surely newer than the copy just
  // written.
  const later = Date.now() / 1000 + 60
  utimesSync(path, later, later)
  await encodeIconToDataUrlAsync(path, { resize })
  expect(resize).toHaveBeenCalledTimes(2)
})
