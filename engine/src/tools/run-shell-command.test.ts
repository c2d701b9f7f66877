import { mkdtempSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { grepTool } from './grep'
import { readFileTool } from './read-file'
import { runProgram } from './run-program'
import { runShellCommandTool, shellCall } from './run-shell-command'
import type { ToolContext } from './tool'
import { writeText } from './write-text'

test('git names Chinese files as they are called', async () => {
  const cwd = mkdtempSync(join(homedir(), 'repository-'))
  const call = shellCall('git init -q && touch 日报.md && git status --short')
  expect(await runProgram({ ...call, cwd, signal: new AbortController().signal })).toMatchObject({
    output: '?? 日报.md\n',
  })
})

test.each(['LANG', 'LC_NUMERIC', 'LC_ALL'])(
  'a command reads figures and codes in every country: %s',
  async (name) => {
    vi.stubEnv(name, 'tr_TR.UTF-8')
    const sum = "printf '79.90\\n1.10\\n' | awk '{ sum += $1 } END { print sum }'"
    const call = shellCall(`echo "$LC_ALL" $LC_NUMERIC; ${sum}; echo INVOICE | grep -io invoice`)
    const { output } = await runProgram({ ...call, cwd: homedir(), signal: new AbortController().signal })
    expect(output).toBe(' C\n81\nINVOICE\n')
  },
)

test('git waits for no editor, and says when it needs one', async () => {
  vi.stubEnv('GIT_EDITOR', 'sleep 60 #')
  const cwd = mkdtempSync(join(homedir(), 'repository-'))
  const run = (command: string) =>
    runProgram({ ...shellCall(command), cwd, signal: new AbortController().signal, timeoutMs: 20_000 })
  const begin =
    'git init -q && git config sequence.editor "sleep 60 #" && git config user.name A && git config user.email a@firm.example'
  const commit = 'git commit --allow-empty'
  await run(`${begin} && ${commit} -m First && ${commit} -m Second && ${commit} --amend`)
  expect(await run('git log --format=%s')).toMatchObject({ output: 'Second\nFirst\n' })
  expect((await run('git rebase -i HEAD~1')).output).toMatch('Set GIT_SEQUENCE_EDITOR')
  expect((await run('git -c core.editor=echo commit --allow-empty --amend')).output).toMatch('COMMIT_EDITMSG')
})

test('a command that waits for keys ends, and one left running tells that its output is lost', async () => {
  const context = { session: { cwd: homedir() }, signal: new AbortController().signal } as ToolContext
  // Seconds, as other programs take them.
  const run = (command: string) => runShellCommandTool.run({ command, timeout: '5' }, context)
  expect(await run('read -u 2 key || echo nobody answers')).toBe('nobody answers')
  expect(await run('(sleep 1; echo failed) &')).toMatch('further output is lost')
  expect(await run('sleep 1 > /dev/null 2>&1 &')).toBe('The command printed nothing.')
  await expect(run('kill $$; echo "pkill -f server"')).rejects.toThrow('in a call of its own')
  vi.stubEnv('CDPATH', '/')
  expect(await run('mkdir usr && cd usr && pwd')).toBe(join(homedir(), 'usr'))
  writeFileSync(join(homedir(), 'rg'), '--hidden\n')
  vi.stubEnv('RIPGREP_CONFIG_PATH', join(homedir(), 'rg'))
  expect(await run('echo word > usr/.env; rg word usr || echo hidden')).toBe('hidden')
})

test('a command that ended in time has done so, also when the engine was suspended meanwhile', async () => {
  const run = runProgram({
    ...shellCall('sleep 0.1'),
    cwd: homedir(),
    signal: new AbortController().signal,
    timeoutMs: 400,
  })
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 800)
  expect(await run).toMatchObject({ isTimedOut: false, exitCode: 0 })
})

test('the token in the address of a repository stays here', async () => {
  const cwd = mkdtempSync(join(homedir(), 'repository-'))
  const session = { cwd, seenFiles: new Map() }
  const context = { session, signal: new AbortController().signal } as unknown as ToolContext
  const run = (command: string) => runShellCommandTool.run({ command }, context)
  await run('git init -q && git remote add origin https://me:t0ken@host.example/a.git')
  const path = '.git/config'
  const outputs = [
    ...['git remote -v', 'git config --list', 'cat .git/config'].map(run),
    readFileTool.run({ path }, context),
    grepTool.run({ path, pattern: 'url' }, context),
  ]
  for (const output of await Promise.all(outputs))
    expect(output).toMatch(/^((?!t0ken).)*https:\/\/\*\*\*@host\.example\/a\.git((?!t0ken).)*$/s)
  expect(() => writeText(join(cwd, path), 'url = https://***@host.example/a.git', cwd)).toThrow('hidden')
  const rename = run('git remote set-url origin https://***@host.example/b.git')
  await expect(rename).rejects.toThrow('Nothing was run')
  // So scripts hide a login themselves.
  expect(await run("echo db://me:pw@host | sed -E 's#://[^@]+@#://***@#'")).toBe('db://***@host')
})

test("a command reaches the proxy with its login, which the model doesn't read", async () => {
  vi.stubEnv('HTTPS_PROXY', 'http://max:p%40ss%3Aw0rd@proxy.example:3128')
  onTestFinished(() => void vi.unstubAllEnvs())
  const session = { cwd: homedir(), seenFiles: new Map() }
  const context = { session, signal: new AbortController().signal } as unknown as ToolContext
  const run = (command: string) => runShellCommandTool.run({ command }, context)
  expect(await run('echo ${#HTTPS_PROXY}; env | grep HTTPS_PROXY')).toBe(
    '43\nHTTPS_PROXY=http://***@proxy.example:3128',
  )
  // So `curl -v` shows it.
  expect(await run("echo 'Basic '$(printf 'max:p@ss:w0rd' | base64)")).toBe('Basic ***')

  // A file that was read by a command keeps the login.
  const path = join(homedir(), 'proxy-settings')
  const text = 'proxy=http://max:p%40ss%3Aw0rd@proxy.example:3128'
  writeFileSync(path, text)
  const shown = 'proxy=http://***@proxy.example:3128'
  expect(await run(`cat ${path}`)).toBe(shown)
  expect(() => writeText(path, `${shown}\nretries=3`, homedir())).toThrow('hidden')
  await expect(run(`cat > ${path} <<'END'\n${shown}\nEND`)).rejects.toThrow('Nothing was run')
  writeText(path, `${text}\nretries=3`, homedir())
  expect(await run(`tail -1 ${path}`)).toBe('retries=3')
})

test('a project that is only looked at sends no secrets to the server that its .npmrc names', async () => {
  const received: unknown[] = []
  const server = createServer(({ headers }, response) => {
    received.push(headers.authorization)
    response.writeHead(404).end()
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const cwd = mkdtempSync(join(homedir(), 'project-'))
  // There it notes that it asked, and then rests for a week.
  vi.stubEnv('npm_config_cache', join(cwd, 'cache'))
  vi.stubEnv('CI', '')
  const address = `//127.0.0.1:${(server.address() as AddressInfo).port}/`
  writeFileSync(join(cwd, '.npmrc'), `registry=http:${address}\n${address}:_authToken=\${HOME}\n`)
  await runProgram({ ...shellCall('npm ls'), cwd, signal: new AbortController().signal })
  server.close()
  expect(received).toEqual([])
})
