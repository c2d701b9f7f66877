/*
 * Calls the script tools through the session's tool pool and lets real subprocesses run, then
 * checks the text of the answers and the files on disk. The tests share one workspace and one
 * session, so files made by one remain for the next. Apart from the last test, which only compares
 * a macOS profile as text, they expect a system where bwrap works. Environment changes go through
 * vi.stubEnv and are undone after each test.
 */
import { ensureSessionDir } from '@lumet/shared/sessions/session-folders'
import {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { homedir } from 'node:os'
import { delimiter, dirname, join } from 'node:path'
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import { createSessionToolPool } from '../session-tool-pool'
import { buildDarwinSandboxProfile } from './isolation'

/**
 * Several tests write under homedir(), among them .ssh/id_rsa and .netrc, so the run needs a home
 * directory of its own.
 */
const workspace = mkdtempSync(join(homedir(), 'workspace-'))
const folder = ensureSessionDir(workspace, 's1')
const data = join(folder, 'data')
const pool = createSessionToolPool({ id: 's1' }, workspace)

// Lies in the session folder but outside data, so a script may read it and must not be able to
// change it.
beforeAll(() => writeFileSync(join(folder, 'session.jsonl'), '{}'))
afterEach(() => vi.unstubAllEnvs())

/**
 * The later spread wins, so a test names only the arguments that differ from these defaults.
 */
const transform = (script: string, args: object = {}) =>
  pool.callTool('mcp__session__transform_data', {
    ...{ language: 'node', script, inputFiles: [], outputFile: 'out.json' },
    ...args,
  })
const run = (script: string, args: object = {}) =>
  pool.callTool('mcp__session__script_sandbox', { language: 'node', script, ...args })

test('a script turns files of the session into one that a table can show', async () => {
  writeFileSync(join(folder, 'long_responses/rows.csv'), '城市\n北京\n')
  // Input paths come first among the arguments and the output path last, which is why the scripts
  // below use argv.at(-1).
  const script = `const fs = require('fs'), [input, output] = process.argv.slice(2)
    fs.writeFileSync(output, JSON.stringify(fs.readFileSync(input, 'utf8').trim().split('\\n')))`
  const { content } = await transform(script, { inputFiles: ['long_responses/rows.csv'] })
  expect(content).toContain(`Output written to: ${data}/out.json`)
  expect(JSON.parse(readFileSync(join(data, 'out.json'), 'utf8'))).toEqual(['城市', '北京'])
  // runScript deletes its script file in a finally block, so the folder stays but is empty.
  expect(readdirSync(join(folder, '.sandbox-scripts'))).toEqual([])

  // An earlier answer shows it.
  expect((await transform(script)).content).toContain('out.json is there already')
  const next = { outputFile: 'next.json' }
  expect((await transform('console.log("idle")', next)).content).toContain('file was not created: next.json')
  // The dot names the data folder itself. The script does write something there, but a folder must
  // not pass for the output file.
  const aside = `require('fs').writeFileSync(process.argv.at(-1) + '/aside', '')`
  expect((await transform(aside, { outputFile: '.' })).content).toContain('output file was not created: .')
  // Writes half of next.json and then fails. The last run of this test uses the same name and must
  // succeed, so what a failed run leaves may not block it.
  const half = `require('fs').writeFileSync(process.argv.at(-1), '['); throw new Error("no rows")`
  expect((await transform(half, next)).content).toMatch(
    /^\[ERROR\] Script failed \(exit code 1\):[^]*no rows[^]*filesystem=enforced \(bwrap\)/,
  )
  // The cause often stands at the end of a long error text, so both its beginning and its end must
  // survive the shortening.
  const long = `console.error('First' + 'x'.repeat(5000) + 'KeyError: city'); process.exit(1)`
  expect((await transform(long, next)).content).toMatch(/First[^]*KeyError: city/)
  // Prints 600 characters and a line break, above the 500 that the answer shows.
  const whole = `require('fs').writeFileSync(process.argv.at(-1), '[]'); console.log('12'.repeat(300))`
  const { content: written } = await transform(whole, next)
  expect(written).toContain(`Output written to: ${data}/next.json`)
  expect(written).toContain('[stdout truncated to 500 characters]')
})

test('no file from elsewhere goes in, and none comes out elsewhere', async () => {
  // The link lies inside the session folder while its target doesn't: links must be followed
  // before the check.
  symlinkSync('/etc/passwd', join(folder, 'link'))
  for (const file of ['/etc/passwd', 'link', '../other/session.jsonl']) {
    expect((await run('', { inputFiles: [file] })).content).toContain('must be within the session directory')
  }
  // Within the session folder, so it passes the first check and is stopped by the one for
  // existence.
  expect((await run('', { inputFiles: ['gone'] })).content).toBe('[ERROR] input file not found: gone')
  expect((await transform('', { outputFile: '../session.jsonl' })).content).toContain(
    'outputFile must be within',
  )
})

test('a script has neither network nor secrets, and can not harm the session or the app', async () => {
  vi.stubEnv('GITHUB_TOKEN', 'secret')
  const server = createServer((_request, response) => response.end())
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const { port } = server.address() as AddressInfo
  // Placed in the home directory, since /run is covered by an empty file system inside. The EPERM
  // expected below thus comes from the socket filter and not from a missing file.
  const socket = join(homedir(), 'service')
  const service = createServer().listen(socket)
  const script = `const fs = require('fs')
    const attempt = (name, work) => { try { console.log(name, work()) } catch (error) { console.log(name, error.code) } }
    attempt('token', () => process.env.GITHUB_TOKEN)
    attempt('session', () => fs.writeFileSync(${JSON.stringify(join(folder, 'session.jsonl'))}, ''))
    // The app writes the next script beside it.
    attempt('script', () => fs.renameSync(__dirname, __dirname + '2'))
    attempt('app', () => process.kill(${process.pid}, 'SIGKILL'))
    attempt('services', () => fs.readdirSync('/run').length)
    require('net').connect(${JSON.stringify(socket)}).on('error', ({ code }) => console.log('service', code))
    fetch('http://127.0.0.1:${port}').then(() => console.log('online'), () => console.log('offline'))`
  // The servers are closed only after the run; otherwise the script would be offline merely
  // because nobody listened.
  const { content } = await run(script)
  server.close()
  service.close()
  expect(content).toContain('service EPERM')
  // EROFS shows that everything outside the data folder is mounted read-only. ESRCH shows that the
  // app's process id doesn't exist in the script's own process namespace.
  expect(content).toContain('stdout:\ntoken undefined\nsession EROFS\nscript EROFS\napp ESRCH\n')
  // /run is empty inside, or holds just media where the system has that folder, hence 0 or 1.
  expect(content).toMatch(/services [01]\n[^]*offline/)
})

test("a script sees neither the user's keys nor the app's", async () => {
  const ofApp = ['credentials.enc', 'desktop/panes/Default/Cookies'].map((path) => `.lumet-dadud/${path}`)
  const keys = ['.ssh/id_rsa', '.netrc', ...ofApp, '.orvan/settings.json']
  // Shares a folder with settings.json but is no key: it must stay readable, so hiding the whole
  // folder would fail the test.
  const notes = '.orvan/notes/a.md'
  for (const path of [...keys, notes]) {
    mkdirSync(dirname(join(homedir(), path)), { recursive: true })
    writeFileSync(join(homedir(), path), 'secret')
  }
  const script = `for (const path of ${JSON.stringify([...keys, notes])})
    try { console.log(require('fs').readFileSync(require('os').homedir() + '/' + path, 'utf8')) }
    catch ({ code }) { console.log(code) }`
  // Five keys, each of which gives an error code, then the note with its content. Any code will
  // do, because hidden files and hidden folders fail in different ways.
  expect((await run(script)).content).toMatch(/stdout:\n(E[A-Z]+\n){5}secret\n/)
})

test('a run ends in time, however much it prints and whatever it leaves behind', async () => {
  // Never ends by itself, so the exit code is null after the kill. The output passes 20,000
  // characters long before that, and the check of the length leaves less than 1,000 for the rest
  // of the report.
  const endless = await run('for (;;) console.log("x".repeat(1000))', { timeoutMs: 500 })
  expect(endless.isError).toBe(true)
  expect(endless.content).toContain('exitCode: null')
  expect(endless.content).toContain('timedOut: true')
  expect(endless.content).toContain('[stdout truncated to 20000 characters]')
  expect(endless.content.length).toBeLessThan(21_000)

  const startedAt = Date.now()
  const args = { language: 'node', script: 'for (;;);', timeoutMs: 15_000 }
  // The script's own limit is 15 seconds, so an end within 5 can only come from the abort signal.
  await pool.callTool('mcp__session__script_sandbox', args, AbortSignal.timeout(300))
  expect(Date.now() - startedAt).toBeLessThan(5000)

  // The sleep inherits the script's streams and sits in a group of its own. Without a limit on the
  // wait, it could hold the run open for 60 seconds.
  const leaving = `require('child_process').spawn('sleep', ['60'], { stdio: 'inherit', detached: true }).unref()`
  // The script ignores a million characters of stdin. The broken pipe that can follow must not
  // turn its exit code 0 into a failure.
  const { content } = await run(leaving, { stdin: 'x'.repeat(1_000_000) })
  expect(content).toMatch(/^exitCode: 0\n/)
})

test('Python runs through uv, which fetches it first where it is missing', async () => {
  const uv = join(homedir(), 'uv')
  const log = join(homedir(), 'uv.log')
  // Stands in for the real one, and has no Python at first.
  writeFileSync(
    uv,
    `#!/bin/sh
case "$1 $2" in
  "python find") test -e ${log} ;;
  "python install") echo "$3" > ${log} ;;
  *) shift 4; exec python3 "$@" ;;
esac`,
  )
  // The first lookup fails because the log is missing, and the install then writes the version
  // there. For the run itself, shift 4 drops run, --no-project, --python and 3.12, leaving the
  // script's path for python3.
  chmodSync(uv, 0o755)
  vi.stubEnv('LUMET_UV', uv)
  const script = 'import sys, os\nprint(sys.stdin.read(), os.environ["TMPDIR"])'
  // The umlaut and the sharp s check that stdin and stdout keep UTF-8 intact.
  const { content } = await run(script, { language: 'python3', stdin: 'Grüße' })
  expect(content).toContain(`stdout:\nGrüße ${data}/.tmp`)
  expect(readFileSync(log, 'utf8')).toBe('3.12\n')
})

test('nothing runs unconfined, nor by a program that an installed app does not know', async () => {
  const mark = join(data, 'mark')
  const script = `require('fs').writeFileSync(${JSON.stringify(mark)}, '')`
  // The runtime is resolved before isolation, so Node must be found without the search path for
  // the run to get as far as the check for bwrap.
  vi.stubEnv('LUMET_NODE', process.execPath)
  // Leaves no bwrap to be found, so there is no means of isolation.
  vi.stubEnv('PATH', ['', homedir()].join(delimiter))
  expect((await run(script)).content).toContain('script_sandbox requires filesystem isolation')
  vi.unstubAllEnvs()
  vi.stubEnv('LUMET_IS_PACKAGED', 'true')
  // Node may well be on the search path again here, but a packaged app doesn't look there.
  expect((await run(script)).content).toContain('Node runtime unavailable in packaged app')
  // A bare name is refused before any lookup, whether or not such a program exists.
  vi.stubEnv('LUMET_NODE', 'node')
  expect((await run(script)).content).toContain(
    'Node runtime from env is not an absolute/bundled path (node)',
  )
  // One check for the three runs above: had any of them started the script, the file would be
  // there.
  expect(existsSync(mark)).toBe(false)
})

test('on macOS, no name of a folder adds a rule to the profile', () => {
  // The name tries to close its quotes and add a rule. Escaped quotes and backslashes keep it
  // inside the text, and the final denial of the network still follows. As the folder doesn't
  // exist, its real path can't be found and there is a single rule for writing.
  expect(buildDarwinSandboxProfile('/a "b")) (allow network*) \\')).toBe(
    '(version 1) (deny default) (allow process*) (allow sysctl-read) (allow file-read*) (deny file-write*) ' +
      '(allow file-write* (subpath "/a \\"b\\")) (allow network*) \\\\")) (deny network*)',
  )
})
