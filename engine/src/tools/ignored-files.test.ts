/*
 * Runs glob, grep and the file reader on real files in fresh folders below the home folder and
 * compares the lines that come back. The tests share a working folder, a session and the user's
 * settings, so their order counts. The first leaves .orvanignore switched off, on which later ones
 * with .csv files rely, and the one about keys leaves the settings file unreadable.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join, relative } from 'node:path'
import { expect, test, vi } from 'vitest'
import { decideApproval } from '../approval'
import { createSession } from '../sessions/session'
import { setPermissionRules } from '../settings/permission-rules'
import { getSettingsPath, updateSettings } from '../settings/settings-file'
import { globTool } from './glob'
import { grepTool } from './grep'
import { readFileTool } from './read-file'
import type { Tool, ToolContext } from './tool'

const cwd = mkdtempSync(join(homedir(), 'work-'))
const context = { session: createSession({ cwd, mcpServers: [] }), signal: new AbortController().signal }
const search = async (tool: Tool, args: object) =>
  ((await tool.run({ ...args }, context as ToolContext)) as string).split('\n')

test('searches leave out what .orvanignore names, from every folder and for every pattern', async () => {
  for (const path of ['a.csv', 'salaries.csv', 'sub/b.csv', 'sub/raw/c.csv', 'sub/salaries.csv']) {
    mkdirSync(join(cwd, path, '..'), { recursive: true })
    writeFileSync(join(cwd, path), 'total')
  }
  // A bare name counts at every depth, so both salaries.csv go; a leading slash counts from the
  // folder of the ignore file, so sub/raw goes with c.csv. Two of the five files are left.
  writeFileSync(join(cwd, '.orvanignore'), '# private\nsalaries.csv\n/sub/raw/\n')
  expect(await search(globTool, { pattern: '*.csv' })).toEqual(['a.csv', 'sub/b.csv'])
  // So models leave out a folder, which then is the session's own.
  for (const path of ['', null])
    expect(await search(globTool, { pattern: '*', path })).toEqual(await search(globTool, { pattern: '*' }))
  expect(await search(globTool, { pattern: '**/*.csv', path: 'sub' })).toEqual(['sub/b.csv'])
  expect(await search(grepTool, { pattern: 'total', glob: '*.csv' })).toEqual([
    './a.csv:1:total',
    './sub/b.csv:1:total',
  ])

  writeFileSync(join(cwd, '.orvanignore'), '*.csv\n!a.csv\n')
  expect(await search(grepTool, { pattern: 'total' })).toEqual(['./a.csv:1:total'])

  updateSettings('user', cwd, (settings) => {
    settings.context = { fileFiltering: { respectOrvanIgnore: false } }
  })
  expect(await search(globTool, { pattern: '*.csv' })).toHaveLength(5)
})

test.each(['*', '**/*', 'app/**'])('all files of %s are without the ignored ones', async (pattern) => {
  const path = mkdtempSync(join(cwd, 'whole-'))
  for (const name of ['.git', 'app/src', 'app/dist']) {
    mkdirSync(join(path, name), { recursive: true })
    writeFileSync(join(path, name, 'a.txt'), 'word')
  }
  writeFileSync(join(path, '.gitignore'), 'dist\n')
  const found = await search(globTool, { pattern, path })
  expect(found.filter((file) => file.endsWith('.txt'))).toEqual([expect.stringMatching(/app\/src\/a\.txt$/)])
  expect(await search(grepTool, { pattern: 'word', path, glob: pattern })).toEqual([
    `${path}/app/src/a.txt:1:word`,
  ])
})

test('a search in a folder finds what is there, though git leaves it out', async () => {
  const project = mkdtempSync(join(homedir(), 'project-'))
  for (const folder of ['.git', 'data']) mkdirSync(join(project, folder))
  writeFileSync(join(project, '.gitignore'), 'data/*\n')
  writeFileSync(join(project, 'data/a.csv'), 'word')
  // The path data is resolved against the session's folder, so this needs a session of its own;
  // grep then hands ripgrep ./data, not the whole path.
  const session = createSession({ cwd: project, mcpServers: [] })
  const found = await grepTool.run({ pattern: 'word', path: 'data' }, { ...context, session } as ToolContext)
  expect(found).toBe(`${project}/data/a.csv:1:word`)
})

test('a search knows where lines of Windows files end, and folders by every name', async () => {
  // In a glob, braces are a choice, so patternBelow writes the first folder as [{]1a-2b[}]. The
  // second lies outside the working folder and is searched by its whole path.
  for (const folder of [join(cwd, '{1a-2b}'), mkdtempSync(join(homedir(), 'away-'))]) {
    mkdirSync(join(folder, 'sub'), { recursive: true })
    const [path, file] = [folder, join(folder, 'sub', 'a.txt')]
    writeFileSync(file, 'sum\r\nsums\r\n')
    // For sum$ grep adds --crlf, so that $ fits before \r\n; for ^sum\r it does not, as the \r
    // must count as part of the line.
    for (const pattern of ['sum$', '^sum\\r']) {
      const found = await search(grepTool, { pattern, path, glob: 'sub/*.txt' })
      expect(found).toEqual([`${file}:1:sum`])
    }
    expect(await search(globTool, { pattern: 'sub/*.txt', path })).toEqual([expect.stringMatching(/a\.txt$/)])
  }
})

test('files are found by their names in small letters and capitals', async () => {
  const folder = mkdtempSync(join(cwd, 'case-'))
  // Needs a disk that tells capitals from small letters, or the first and last name would be one
  // file.
  const files = ['FIYAT.CSV', 'Fiyat 2.csv', 'fiyat.csv'].map((name) => join(folder, name))
  for (const file of files) writeFileSync(file, 'total')
  expect((await search(globTool, { pattern: '*fiyat*.csv', path: folder })).toSorted()).toEqual(
    files.map((file) => relative(cwd, file)).toSorted(),
  )
  expect(await search(grepTool, { pattern: 'total', path: folder, glob: '*.csv' })).toHaveLength(3)
})

test('a log is searched and read beyond the zeros that a power failure left in it', async () => {
  const folder = mkdtempSync(join(cwd, 'logs-'))
  const [log, image] = [join(folder, 'a.log'), join(folder, 'b.bin')]
  const before = 'ok\n'.repeat(100_000)
  writeFileSync(log, `${before}\0\0\0ALARM 1\nALARM 2\n`)
  // Here the zero comes at the very start, while in the log 300,000 bytes of plain text precede
  // it: only the log counts as text.
  writeFileSync(image, '\0\nALARM 3\n')
  expect(await search(grepTool, { pattern: 'ALARM', path: folder })).toEqual([
    `${log}:100001:ALARM 1`,
    `${log}:100002:ALARM 2`,
  ])
  // grep drops the three zeros; the reader puts one sign in their place.
  expect((await search(readFileTool, { path: log, offset: 100_001 }))[0]).toBe('\uFFFDALARM 1')
  await expect(search(readFileTool, { path: image })).rejects.toThrow('not a text file')
})

// Both patterns search for the same: withoutLead cuts ^.*Waldweg down to Waldweg. The second file
// is no UTF-8, and its Größe must still be readable.
test.each<[BufferEncoding, pattern: string]>([
  ['utf8', 'Waldweg'],
  ['latin1', '^.*Waldweg'],
])('of a long line, a search shows what it found: %s, %s', async (encoding, pattern) => {
  const path = join(mkdtempSync(join(cwd, 'long-')), 'a.txt')
  const much = 'Größe '.repeat(500)
  const text = `short Waldweg\n${much}im Waldweg 12 und Waldweg 14, ${much}Waldweg 16\r\nnext`
  writeFileSync(path, encoding === 'utf8' ? `\uFEFF${text}` : text, encoding)
  const [short, long, ...more] = await search(grepTool, { pattern, path })
  expect([short, more]).toEqual([`${path}:1:short Waldweg`, []])
  expect(long).toMatch(
    /^\S+:2:\[\.\.\.\] .*Größe im Waldweg 12 und Waldweg 14, Größe .* \[\.\.\.\] .*Größe Waldweg 16 \[\.\.\.\]$/,
  )
  expect(long!.length).toBeLessThan(1000)
})

test('a search in much data on one line takes no longer', async () => {
  const path = join(mkdtempSync(join(cwd, 'long-')), 'a.json')
  writeFileSync(path, `[${'{"street": "Größe"}, '.repeat(1_000_000)}{"street": "Waldweg"}]`)
  expect(await search(grepTool, { pattern: 'Waldweg', path })).toEqual([
    expect.stringMatching(/"Waldweg"}\] \[\.\.\.\]$/),
  ])
})

test('a search that can not be done is not said to have found nothing', async () => {
  await expect(search(grepTool, { pattern: 'sum(', path: '.' })).rejects.toThrow('unclosed group')
  await expect(search(grepTool, { pattern: 'sum', path: 'gone' })).rejects.toThrow('gone does not exist')
})

test('a word that is no English one is found in older files, too, whatever they are called', async () => {
  const folder = mkdtempSync(join(cwd, 'old-'))
  const western = join(folder, 'west.csv')
  writeFileSync(western, Buffer.from('Österreich;1', 'latin1'))
  expect(await search(grepTool, { pattern: 'ÖSTER', path: folder, ignore_case: true })).toEqual([
    `${western}:1:Österreich;1`,
  ])
  // Świeża dostawa
  writeFileSync(western, Buffer.from('Œwie¿a dostawa'.replace('Œ', '\x8c'), 'latin1'))
  writeFileSync(join(folder, 'new.csv'), 'żółw;ó')
  expect(await search(grepTool, { pattern: 'śWIEŻA|ż', path: folder, ignore_case: true })).toEqual([
    `${folder}/new.csv:1:żółw;ó`,
    `${western}:1:Świeża dostawa`,
  ])
  // Read in an older encoding, the ó of new.csv ends with an ł too. That reading is dropped, as
  // its bytes are valid UTF-8, and the line comes once.
  expect(await search(grepTool, { pattern: 'ł', path: folder })).toHaveLength(1)
  // In UTF-8 ā is C4 81. Windows-1252 has Ä at C4 but no letter at 81, so the false find holds a
  // control sign and is dropped.
  writeFileSync(join(folder, 'new.csv'), 'tālāk')
  expect(await search(grepTool, { pattern: 'Ä', path: folder })).toEqual([expect.stringMatching(/^Nothing/)])
  writeFileSync(western, Buffer.from('91e58de3966688d5', 'hex'))
  expect(await search(grepTool, { pattern: '大阪', path: folder })).toEqual([`${western}:1:大阪貿易`])
  writeFileSync(join(folder, 'new.csv'), 'İzmir\nIŞIK')
  // With ignore_case, izmir is searched as [iIıİ]zm[iIıİ]r. The last pattern has a backslash and
  // brackets of its own and is passed on as it is.
  for (const [pattern, line] of [
    ['izmir', '1:İzmir'],
    ['ışık|x', '2:IŞIK'],
    ['\\p{Lu}ş[i-ı]k', '2:IŞIK'],
  ])
    expect(await search(grepTool, { pattern, path: folder, ignore_case: true })).toEqual([
      `${folder}/new.csv:${line}`,
    ])
  rmSync(western)
  rmSync(join(folder, 'new.csv'))
  const [older, newer] = [join(folder, '旧.txt'), join(folder, '新.txt')]
  // a,中文
  writeFileSync(older, Buffer.from('612cd6d0cec4', 'hex'))
  writeFileSync(newer, 'a,中文')
  // The a is the same byte in both files, so even the plain search finds the older one; its
  // Chinese must be readable all the same.
  for (const pattern of ['中文', 'a', 'a|中文']) {
    const found = await search(grepTool, { pattern, path: folder })
    expect(found.toSorted()).toEqual([`${newer}:1:a,中文`, `${older}:1:a,中文`])
  }
  // The bytes of 中 begin with D6 here, which is Ö in western encodings. Both readings fit the
  // pattern, and the Chinese one must win.
  expect(await search(grepTool, { pattern: '中|Ö', path: older })).toEqual([`${older}:1:a,中文`])
  expect(await search(readFileTool, { path: older })).toEqual(['a,中文'])
  setPermissionRules('user', cwd, 'deny', [`Read(${older})`])
  expect(await search(grepTool, { pattern: 'a', path: folder })).toEqual([`${newer}:1:a,中文`])
})

test('a search gives nothing of files that the user keeps from the agent, whatever their names', async () => {
  const folder = mkdtempSync(join(cwd, 'rules-'))
  for (const name of ['open', 'secret']) {
    mkdirSync(join(folder, name))
    writeFileSync(join(folder, name, 'a.txt'), 'word')
  }
  symlinkSync(join(folder, 'secret/a.txt'), join(folder, 'open/link.txt'))
  setPermissionRules('user', cwd, 'deny', [`Read(${folder}/secret/*)`])
  // Colour signs around the file names would keep the rule from fitting them, so such a ripgrep
  // setting must have no effect.
  writeFileSync(join(folder, 'colours'), '--color=always\n')
  vi.stubEnv('RIPGREP_CONFIG_PATH', join(folder, 'colours'))
  expect(await search(grepTool, { pattern: 'word', path: folder })).toEqual([`${folder}/open/a.txt:1:word`])
  const session = createSession({ cwd, mcpServers: [] })
  for (const tool of [readFileTool, grepTool])
    expect(
      decideApproval(tool, { pattern: '', path: join(folder, 'open/link.txt') }, session, true).decision,
    ).toBe('refuse')
})

test('a search from further up gives nothing of the keys that it meets', async () => {
  // Fails if the folder exists, so the tests need a home folder of their own. All of it is
  // searched below, so no other test may write BEGIN there.
  mkdirSync(join(homedir(), '.ssh'))
  writeFileSync(join(homedir(), '.ssh/id_rsa'), 'BEGIN KEY')
  writeFileSync(join(homedir(), 'notes.txt'), 'BEGIN')
  const found = (path: string) => search(grepTool, { pattern: 'BEGIN', path })
  expect(await found(homedir())).toEqual([`${homedir()}/notes.txt:1:BEGIN`])
  expect(await found('~/.ssh')).toEqual([`${homedir()}/.ssh/id_rsa:1:BEGIN KEY`])
  // Nor while the rules can't be read, and the user was asked about the search.
  writeFileSync(getSettingsPath('user', cwd), '{')
  expect(await found(homedir())).toEqual([`${homedir()}/notes.txt:1:BEGIN`])
})

// The pipe and the link stay in the shared folder, so a later search from there or from home would
// meet them.
test.each(['pipe', 'device'])('a %s in place of an ignore file holds up no search', async (kind) => {
  const folder = mkdtempSync(join(cwd, 'endless-'))
  mkdirSync(join(folder, 'sub', '.git'), { recursive: true })
  writeFileSync(join(folder, 'sub', 'a.txt'), 'word')
  const endless = join(folder, 'sub', '.gitignore')
  if (kind === 'pipe') execFileSync('mkfifo', [endless])
  else symlinkSync('/dev/zero', endless)
  expect(await search(grepTool, { pattern: 'word', path: folder })).toEqual([`${folder}/sub/a.txt:1:word`])
  await expect(search(grepTool, { pattern: 'word', path: endless })).rejects.toThrow('not a regular file')
})
