/*
 * Checks validateFilePath first with real files and links, then with tables of paths, and
 * sanitizeFilename with a table of names. The first test needs the disk, because only a real link
 * can show that the target is judged and not the name. The paths in the tables needn't exist: when
 * realpath fails, the guard judges the path as it stands.
 */
import { mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import { validateFilePath } from './file-path-guard'
import { sanitizeFilename } from './sanitize-filename'

/**
 * The guard answers with real paths, so expected values built on a home reached through a link
 * wouldn't match.
 */
const home = realpathSync(homedir())
// The test's home lies in the temporary folder, which is always allowed.
const outside = mkdtempSync(join(process.cwd(), 'node_modules', '.guard-test-'))
// Moves the temporary folder into the home. Otherwise the home's sibling in the table of refusals
// would lie in an allowed folder.
vi.stubEnv('TMPDIR', join(home, 'tmp'))
afterAll(() => rmSync(outside, { recursive: true }))

const OUTSIDE = 'Access denied: file path is outside allowed directories'
const SENSITIVE = 'Access denied: cannot read sensitive files'
const RELATIVE = 'Only absolute file paths are allowed'

test('a path is judged by where it really leads', async () => {
  for (const folder of ['.ssh', 'docs']) mkdirSync(join(home, folder))
  for (const file of ['.ssh/config', 'docs/report.md']) writeFileSync(join(home, file), '')
  writeFileSync(join(outside, 'data.csv'), '')
  // The name matches none of the sensitive patterns; only the target does.
  symlinkSync(join(home, '.ssh/config'), join(home, 'harmless.txt'))
  symlinkSync(outside, join(home, 'linked'))

  await expect(validateFilePath('~/docs/../docs/report.md')).resolves.toBe(join(home, 'docs/report.md'))
  // A missing file isn't refused here; its path comes back, and the later read reports the error.
  await expect(validateFilePath(join(home, 'not-there.md'))).resolves.toBe(join(home, 'not-there.md'))
  // So a Mac writes it, and no model.
  const fromMac = join(home, 'docs', 'Jörg.md'.normalize('NFD'))
  writeFileSync(fromMac, '')
  // Asked for with a composed ö, the file is found under its stored name, where o and the accent
  // are separate characters.
  await expect(validateFilePath('~/docs/Jörg.md')).resolves.toBe(fromMac)
  await expect(validateFilePath('~/harmless.txt')).rejects.toThrow(SENSITIVE)
  await expect(validateFilePath('~/linked/data.csv')).rejects.toThrow(OUTSIDE)
  // A workspace may itself be reached through a link.
  await expect(validateFilePath('~/linked/data.csv', [join(home, 'linked')])).resolves.toBe(
    realpathSync(join(outside, 'data.csv')),
  )
})

// '~/../etc/hosts' counts as relative because normalizing comes before the tilde is replaced and
// leaves 'etc/hosts'. The path beginning with the home and '-other' shares the home's spelling but
// isn't inside it.
test.each([
  ['docs/report.md', RELATIVE],
  ['~/../etc/hosts', RELATIVE],
  [`${homedir()}-other/x`, OUTSIDE],
  ['/etc/hosts', OUTSIDE],
  ['~/project/.env', SENSITIVE],
  ['~/project/.env.local', SENSITIVE],
  ['~/config/gcp-credentials.json', SENSITIVE],
  ['~/Secrets.yaml', SENSITIVE],
  ['~/certs/site.key', SENSITIVE],
  ['~/.orvan/settings.json', SENSITIVE],
  ['~/.orvan/channels/weixin.json', SENSITIVE],
  ['~/.lumet-dadud/config.json', SENSITIVE],
  ['~/.lumet-dadud/config.json.damaged', SENSITIVE],
  ['~/.lumet-dadud/credentials.enc', SENSITIVE],
  ['~/.lumet-dadud/tavrel_config.json.enc', SENSITIVE],
  ['~/.lumet-dadud/workspaces/a/messaging/whatsapp-auth/creds.json', SENSITIVE],
])('%s is refused', async (path, message) => {
  await expect(validateFilePath(path)).rejects.toThrow(message)
})

// Near misses of the patterns: '.envrc' has neither an end nor a dot after '.env', and 'secretary'
// has no dot after 'secret'.
test.each([
  '~/project/.envrc',
  '~/secretary/notes.txt',
  '~/keys/readme.md',
  '~/.orvan/ontology/settings.json',
  '~',
])('%s is allowed', (path) => expect(validateFilePath(path)).resolves.toContain(home))

// The long names show that bytes count, and that the extension survives the cut: 65 characters of
// three bytes and '.csv' make 199 bytes, and one more character would make 202.
test.each([
  ['../../etc/passwd', '_._etc_passwd'],
  ['report..final...docx', 'report.final.docx'],
  ['.hidden', 'hidden'],
  ['a:b?.txt\u0007', 'a_b_.txt'],
  ['   ', 'unnamed'],
  ['x'.repeat(250), 'x'.repeat(200)],
  [`${'销'.repeat(80)}.csv`, `${'销'.repeat(65)}.csv`],
  ['Jörg.xlsx'.normalize('NFD'), 'Jörg.xlsx'],
])('the file name %j becomes %j', (name, safe) => {
  expect(sanitizeFilename(name)).toBe(safe)
})
