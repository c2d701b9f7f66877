import { mkdtempSync, readFileSync } from 'node:fs'
import { createServer, type IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createSession, type EngineSession } from '../sessions/session'
import { updateSettings } from '../settings/settings-file'
import { runHooks } from './run-hooks'

let session: EngineSession
beforeEach(() => {
  session = createSession({ cwd: mkdtempSync(join(homedir(), 'work-')), mcpServers: [] })
})
afterEach(() => updateSettings('user', '', (settings) => void delete settings.disableAllHooks))

function setHooks(event: string, ...definitions: object[]) {
  updateSettings('user', '', (settings) => void (settings.hooks = { [event]: definitions }))
}

const command = (text: string, more = {}) => ({ hooks: [{ type: 'command', command: text, ...more }] })
const bashCall = { tool_name: 'Bash', tool_input: { command: 'ls' } }

test('a command learns of the event, and what a failed one said is given back', async () => {
  setHooks(
    'PreToolUse',
    command('cat > "$ORVAN_PROJECT_DIR/event.json"'),
    { matcher: '^(Bash|Edit)$', ...command('echo "Not $WHAT"; exit 2', { env: { WHAT: 'today' } }) },
    { matcher: 'run_shell_command', ...command('echo By its own name; exit 1') },
    { matcher: '^(?!Bash)', ...command('echo wrong; exit 1') },
    { matcher: 'Read', ...command('echo wrong; exit 1') },
    { matcher: '(', ...command('exit 1') },
    { matcher: '[', ...command('exit 1', { async: true }) },
    command('sleep 5', { timeout: 100 }),
    // As a hand might have edited it.
    { hooks: [null] },
    { hooks: { type: 'command', command: 'echo Alone; exit 1' } },
    {},
  )
  const engineToolName = 'run_shell_command'
  expect((await runHooks(session, 'PreToolUse', { ...bashCall, engineToolName })).sort()).toEqual([
    'A hook of PreToolUse has the invalid expression (',
    'Alone',
    'By its own name',
    'Not today',
    'The hook took longer than 100 ms.',
  ])
  expect(JSON.parse(readFileSync(join(session.cwd, 'event.json'), 'utf8'))).toEqual({
    hook_event_name: 'PreToolUse',
    ...bashCall,
  })

  updateSettings('workspace', session.cwd, (settings) => {
    settings.disableAllHooks = true
    settings.hooks = { PreToolUse: [command('echo Of the workspace; exit 2')] }
  })
  const answers = await runHooks(session, 'PreToolUse', bashCall)
  expect(answers).toContain('Not today')
  expect(answers).not.toContain('Of the workspace')

  updateSettings('workspace', session.cwd, (settings) => void (settings.disableAllHooks = false))
  updateSettings('user', '', (settings) => void (settings.disableAllHooks = true))
  expect(await runHooks(session, 'PreToolUse', bashCall)).toEqual([])
})

test('an address gets only the variables that it may know, and is called once when that is asked for', async () => {
  const requests: { headers: IncomingMessage['headers']; body: unknown }[] = []
  const server = createServer((request, response) => {
    void text(request).then((body) => {
      requests.push({ headers: request.headers, body: JSON.parse(body) })
      response.writeHead(403).end('Closed')
    })
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  try {
    const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/hook`
    updateSettings('user', '', (settings) => void (settings.env = { HOOK_KEY: 'k1', MODEL_KEY: 'secret' }))
    const headers = { 'x-key': '${HOOK_KEY}', 'x-other': '${MODEL_KEY}' }
    setHooks('Stop', { hooks: [{ type: 'http', url, headers, allowedEnvVars: ['HOOK_KEY'], once: true }] })
    expect(await runHooks(session, 'Stop')).toEqual(['Closed'])
    expect(await runHooks(session, 'Stop')).toEqual([])
    expect(requests).toMatchObject([
      { headers: { 'x-key': 'k1', 'x-other': '${MODEL_KEY}' }, body: { hook_event_name: 'Stop' } },
    ])

    // What a workspace's settings name so themselves, they mean.
    updateSettings('workspace', session.cwd, (settings) => {
      settings.env = { HOOK_KEY: 'of-the-workspace' }
      settings.hooks = { Stop: [{ hooks: [{ type: 'http', url, headers, allowedEnvVars: ['HOOK_KEY'] }] }] }
    })
    await runHooks(session, 'Stop')
    expect(requests.at(-1)!.headers['x-key']).toBe('of-the-workspace')
  } finally {
    server.close()
  }
})
