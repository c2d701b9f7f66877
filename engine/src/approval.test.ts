/*
 * Checks what decideApproval answers for a call: allow, ask or refuse. The answer depends on the
 * mode, on whether the app or a terminal is there, on the tool and its arguments, on the user's
 * permission rules and on the keys in session.alwaysAllowed. The tests make those keys with
 * coverageKey, to stand for an "always" of the user. Rules are kept outside the session, so tests
 * that set them empty the list at their end; otherwise the next ones would meet them.
 */
import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { dirname } from 'node:path'
import { expect, test } from 'vitest'
import { coverageKey, decideApproval, forgetEdits } from './approval'
import { createSession, type ApprovalMode } from './sessions/session'
import { setPermissionRules } from './settings/permission-rules'
import { getSettingsPath } from './settings/settings-file'
import { editTool } from './tools/edit'
import { grepTool } from './tools/grep'
import { readFileTool } from './tools/read-file'
import { runShellCommandTool } from './tools/run-shell-command'
import type { Tool, ToolArguments } from './tools/tool'

/**
 * Makes a tool without rule names or a target, so that its name and the given fields decide. It
 * counts as the app's own unless the fields say otherwise.
 */
function appTool(name: string, fields: Partial<Tool> = {}): Tool {
  return {
    name,
    description: '',
    kind: 'other',
    parameters: {},
    ruleNames: [],
    title: () => name,
    target: () => undefined,
    isFromApp: true,
    run: () => Promise.resolve(''),
    ...fields,
  }
}

const ownTool = (name: string) => appTool(`mcp__session__${name}`)
/**
 * A tool of a trusted server that is not the app's. isReadOnly is what differs: true is a plain
 * statement, 'by name' a guess from how the tool is called.
 */
const trusted = (isReadOnly: Tool['isReadOnly']) =>
  appTool('mcp__crm__query', { isReadOnly, isTrusted: true, isFromApp: false })
const edit = { path: 'a.txt', old_text: 'a', new_text: 'b' }

// Columns: what is called, the mode, who is there, the expected decision, the tool and its
// arguments. Relative paths start at the home folder, the session's cwd. The first two rows show
// the role of the app: in plan mode an edit is refused in a terminal, but asked about when the app
// is there.
test.each<[string, ApprovalMode, 'the app' | 'a terminal', string, Tool, ToolArguments?]>([
  ['an edit', 'plan', 'a terminal', 'refuse', editTool, edit],
  ['an edit', 'plan', 'the app', 'ask', editTool, edit],
  ['an edit', 'auto-edit', 'the app', 'allow', editTool, edit],
  ['the start of a shell', 'auto-edit', 'the app', 'ask', editTool, { ...edit, path: '.bashrc' }],
  ['an edit', 'auto-edit', 'a terminal', 'allow', editTool, edit],
  ['the start of a shell', 'auto-edit', 'a terminal', 'ask', editTool, { ...edit, path: '.bashrc' }],
  ['the start of a shell', 'yolo', 'a terminal', 'allow', editTool, { ...edit, path: '.bashrc' }],
  ['a secret', 'plan', 'the app', 'refuse', readFileTool, { path: '/proc/self/environ' }],
  ['a secret', 'default', 'the app', 'ask', readFileTool, { path: '/proc/self/environ' }],
  ['a key', 'plan', 'the app', 'ask', readFileTool, { path: '.ssh/id_rsa' }],
  ['a key', 'auto-edit', 'a terminal', 'ask', grepTool, { pattern: 'a', path: '.aws' }],
  ['a key', 'yolo', 'the app', 'allow', readFileTool, { path: '.ssh/id_rsa' }],
  ['a key', 'plan', 'the app', 'ask', appTool('mcp__files__get', { isReadOnly: true }), { path: '~/.netrc' }],
  ['a submitted plan', 'plan', 'the app', 'allow', ownTool('SubmitPlan')],
  ['a submitted plan', 'default', 'the app', 'allow', ownTool('SubmitPlan')],
  ['a new status', 'plan', 'a terminal', 'refuse', ownTool('set_session_status')],
  ['a new status', 'auto-edit', 'the app', 'ask', ownTool('set_session_status')],
  ['the test of a source', 'plan', 'the app', 'ask', ownTool('source_test')],
  ['the test of a source', 'yolo', 'the app', 'allow', ownTool('source_test')],
  ['a trusted tool that says so', 'plan', 'the app', 'allow', trusted(true)],
  ['a trusted tool that sounds like reading', 'plan', 'the app', 'ask', trusted('by name')],
  ['a trusted tool that sounds like reading', 'default', 'the app', 'allow', trusted('by name')],
  // Another server can't borrow the rights of the app's tools by their names.
  ['a false tool', 'default', 'the app', 'ask', { ...ownTool('SubmitPlan'), isFromApp: false }],
])('%s in %s mode, in %s: %s', (_what, mode, place, decision, tool, args = {}) => {
  const session = Object.assign(createSession({ cwd: homedir(), mcpServers: [] }), { mode })
  // toMatchObject lets further fields pass, such as isForUser or a warning; the tests with toEqual
  // compare the whole answer.
  expect(decideApproval(tool, args, session, place === 'the app')).toMatchObject({ decision })
})

test('who chooses again to be asked about edits is asked about each, but not about other calls', () => {
  const session = createSession({ cwd: homedir(), mcpServers: [] })
  const calls = [
    [editTool, edit],
    [runShellCommandTool, { command: 'make test' }],
  ] as const
  for (const [tool, args] of calls) session.alwaysAllowed.add(coverageKey(tool, args, session))
  forgetEdits(session)
  const decisions = calls.map(([tool, args]) => decideApproval(tool, args, session, true).decision)
  expect(decisions).toEqual(['ask', 'allow'])
})

test('while nobody can tell what the rules forbid, the user is asked in every mode', () => {
  const session = createSession({ cwd: homedir(), mcpServers: [] })
  session.mode = 'yolo'
  session.alwaysAllowed.add(coverageKey(editTool, edit, session))
  // Yolo mode and a remembered key both speak for the edit here, so the change below comes from
  // the broken file alone.
  expect(decideApproval(editTool, edit, session, true)).toEqual({ decision: 'allow' })
  const file = getSettingsPath('user', '')
  mkdirSync(dirname(file), { recursive: true })
  // The comma after the list makes this invalid JSON, so the deny rule can't be read.
  writeFileSync(file, '{ "permissions": { "deny": ["Edit"], } }')
  expect(decideApproval(editTool, edit, session, true)).toEqual({
    decision: 'ask',
    isForUser: true,
    problem: expect.stringContaining('not valid JSON') as string,
  })
  rmSync(file)
})

test('who allows all edits does not mean the files that say what runs, unless by name', () => {
  // The pattern ** covers the whole folder, yet .bashrc and the settings file still ask. .profile
  // is allowed because the second rule names it.
  setPermissionRules('user', homedir(), 'allow', ['Edit(**)', 'Edit(~/.profile)'])
  const session = createSession({ cwd: homedir(), mcpServers: [] })
  const decide = (path: string) => decideApproval(editTool, { ...edit, path }, session, true).decision
  expect(['a/b.txt', '.profile', '.bashrc', 'a/.orvan/settings.json'].map(decide)).toEqual([
    ...['allow', 'allow'],
    ...['ask', 'ask'],
  ])
  setPermissionRules('user', homedir(), 'allow', [])
})

test('"always" for a command holds in the folder where it was to run', () => {
  const session = createSession({ cwd: '/b', mcpServers: [] })
  // From /b these are /b, /b/a and /a. The last two share a name, so keys made of the folder's
  // name alone would be two and not three.
  const keys = ['.', 'a', '../a'].map((directory) =>
    coverageKey(runShellCommandTool, { command: 'make', directory }, session),
  )
  expect(new Set(keys).size).toBe(3)
})

test('"always" for a file of the app leaves it to the app to check what is written', () => {
  const session = createSession({ cwd: homedir(), mcpServers: [] })
  const call = [editTool, { ...edit, path: '.lumet-dadud/config.json' }, session] as const
  session.alwaysAllowed.add(coverageKey(...call))
  // Without isForUser, asking leaves the call to the app. In a terminal there is no app to check
  // it, and the remembered answer is enough.
  expect(decideApproval(...call, true)).toEqual({ decision: 'ask' })
  expect(decideApproval(...call, false)).toEqual({ decision: 'allow' })
})

test('"always" for messages to one session holds for no other', () => {
  const session = createSession({ cwd: homedir(), mcpServers: [] })
  const send = (sessionId: string, message: string) =>
    [ownTool('send_dadud_message'), { sessionId, message }, session] as const
  session.alwaysAllowed.add(coverageKey(...send('a', 'Hi')))
  expect(decideApproval(...send('a', 'Go on'), true)).toEqual({ decision: 'allow' })
  expect(decideApproval(...send('b', 'Go on'), true)).toEqual({ decision: 'ask' })
})

test('"always" holds until the user forbids more', () => {
  const session = createSession({ cwd: homedir(), mcpServers: [] })
  const call = [runShellCommandTool, { command: 'cat private/a' }, session] as const
  session.alwaysAllowed.add(coverageKey(...call))
  expect(decideApproval(...call, true)).toEqual({ decision: 'allow' })
  // A rule for Read also touches the command, because cat would read the file it names.
  setPermissionRules('user', '', 'deny', ['Read(private/*)'])
  const warning = expect.stringContaining('your permission rules keep from the agent') as string
  expect(decideApproval(...call, true)).toEqual({ decision: 'ask', isForUser: true, warning })
  // The command is the same, but adding its key changes the answer, so coverageKey must give
  // another key under the new rule.
  session.alwaysAllowed.add(coverageKey(...call))
  expect(decideApproval(...call, true)).toEqual({ decision: 'allow' })
  setPermissionRules('user', '', 'deny', [])
})

test('"always" reaches neither into plan mode nor to the next test of a source', () => {
  const session = createSession({ cwd: homedir(), mcpServers: [] })
  const sourceTest = ownTool('source_test')
  // By its name, it only reads; what it is given may say otherwise.
  const query = appTool('mcp__postgres__query', { isReadOnly: true, isFromApp: false })
  session.alwaysAllowed.add(coverageKey(editTool, edit, session)).add(coverageKey(sourceTest, {}, session))
  session.alwaysAllowed.add(coverageKey(query, {}, session))
  // Remembered with no arguments and still valid for a statement: the key of this tool leaves its
  // arguments out.
  expect(decideApproval(query, { sql: 'SELECT 1' }, session, true)).toEqual({ decision: 'allow' })
  expect(decideApproval(editTool, edit, session, true)).toEqual({ decision: 'allow' })
  expect(decideApproval(sourceTest, {}, session, true)).toEqual({ decision: 'ask' })
  session.mode = 'plan'
  expect(decideApproval(editTool, edit, session, true)).toEqual({ decision: 'ask' })
  const remove = [query, { sql: 'DELETE FROM orders' }, session] as const
  // The remembered key allowed SELECT 1 before; in plan mode it no longer counts, with or without
  // the app.
  expect(decideApproval(...remove, false)).toEqual({ decision: 'ask' })
  expect(decideApproval(...remove, true)).toEqual({ decision: 'ask' })

  // Whoever says it there is not asked again, while the app still judges.
  setPermissionRules('user', '', 'ask', ['mcp__postgres__*', 'Bash(git:*)'])
  for (const [tool, args] of [remove, [runShellCommandTool, { command: 'git log' }]] as const) {
    // isForUser marks a question that the user's own rule calls for. Once the key is remembered
    // the mark is gone, and what remains is the question for the app.
    expect(decideApproval(tool, args, session, true)).toEqual({ decision: 'ask', isForUser: true })
    session.alwaysAllowed.add(coverageKey(tool, args, session))
    expect(decideApproval(tool, args, session, true)).toEqual({ decision: 'ask' })
  }
  // Where no app judges, the user's answer to the ask rule is enough, even in plan mode.
  expect(decideApproval(...remove, false)).toEqual({ decision: 'allow' })
  setPermissionRules('user', '', 'ask', [])
})

test('a rule on all servers leaves the agent its plans', () => {
  const session = createSession({ cwd: homedir(), mcpServers: [] })
  setPermissionRules('user', '', 'deny', ['mcp__*'])
  // The rule mcp__* fits both names. The app's SubmitPlan is exempt, while another tool that
  // counts as the app's is refused.
  expect(decideApproval(ownTool('SubmitPlan'), {}, session, true)).toEqual({ decision: 'allow' })
  expect(decideApproval(appTool('mcp__crm__get'), {}, session, true)).toMatchObject({ decision: 'refuse' })
  setPermissionRules('user', '', 'deny', [])
})
