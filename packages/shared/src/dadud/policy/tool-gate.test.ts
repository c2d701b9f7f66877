/*
 * Drives one ToolGate with tool calls and checks whether it allows them, asks the user or refuses,
 * in the permission modes of a single session. The workspace is built on disk once when the module
 * loads, with links that lead out of its folders, because the verdicts depend on where paths
 * really go. A fresh gate before each test drops remembered approvals, while files written by one
 * test stay for the later ones. Most calls go through judge, which sets the mode, normalises the
 * input and shortens the verdict to one string. Tests that need the whole verdict, or fields such
 * as limits and allowed, call the gate directly.
 */
import { spawnSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { basename, join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import type { PermissionMode } from '../permission-mode'
import { setPermissionMode } from '../permission-mode-state'
import { EXPORT_TOOL } from '../permission-request'
import { toPolicyInput, ToolGate, type ToolGateOwner } from './tool-gate'

/**
 * The workspace lies below the home folder, so `~`, `/` and paths from homedir() can be told apart
 * from it. A later test creates `.ssh` and `docs` in the home folder with a plain mkdirSync, which
 * throws if they exist, so homedir() has to be a fresh folder.
 */
const root = mkdtempSync(join(homedir(), 'workspace-'))
const session = join(root, 'sessions/s1')
const plans = join(session, 'plans')
const project = join(root, 'project')
for (const folder of [plans, project, join(root, 'sources/crm')]) mkdirSync(folder, { recursive: true })
// Both links stand in the session's own folder but lead into the project. A path such as
// `plans/out/a.md` therefore looks like a plan by its text, and only resolving the link shows that
// the write lands in the project.
symlinkSync(project, join(plans, 'out'))
symlinkSync(project, join(session, 'data'))
mkdirSync(join(project, '.git'))
// A relative link target is resolved from the folder that holds the link, so `docs/config` in the
// project is really `.git/config`.
symlinkSync('.git', join(project, 'docs'))
// The target is written a few lines below; a link may be created before what it points to exists.
symlinkSync(join(root, 'permissions.json'), join(project, 'notes.json'))
writeFileSync(join(root, 'sources/crm/guide.md'), '# CRM')
// Some entries overlap on purpose of the tables below. `list_secrets` matches the MCP pattern
// `^mcp__tavrel__list_` and is blocked all the same, so blockedTools wins there. `Write` is listed
// as blocked too, yet writes to the plans folder and to `/tmp/reports` go through. The Bash
// pattern is anchored at both ends, so `git status -s` fits it and `git push` does not.
writeFileSync(
  join(root, 'permissions.json'),
  JSON.stringify({
    allowedBashPatterns: ['^(ls|echo|git (status|grep)|cd|cat|tail|grep|rg|diff|jq)( .*)?$'],
    allowedMcpPatterns: ['^mcp__tavrel__list_'],
    allowedApiEndpoints: [{ method: 'POST', path: '^/search$' }],
    allowedWritePaths: ['/tmp/reports/**'],
    blockedTools: ['WebSearch', 'Write', 'list_secrets'],
  }),
)

let gate: ToolGate
let place: ReturnType<ToolGateOwner['getPlace']>
// The gate gets its place through a closure, so a test can reassign `place` or change a field of
// it and the existing gate sees that on its next call. `x` is the one slug listed as an API
// source: `mcp__x__api_x` is judged by method and path, while `mcp__y__api_y` is refused as an MCP
// write.
beforeEach(() => {
  const folders = { workspaceRootPath: root, workingDirectory: project }
  place = { sessionId: 's1', ...folders, activeSourceSlugs: [], apiSourceSlugs: ['x'] }
  gate = new ToolGate({ getPlace: () => place, debug: () => {} })
})

/**
 * Gives `allow` or `prompt` as they are, but for a block the first line of its reason, so the
 * expectations need not repeat the lines about the mode that follow it. The mode is stored per
 * session outside the gate and survives beforeEach, which is why it is set on each call.
 */
async function judge(
  mode: PermissionMode,
  toolName: string,
  input: Record<string, unknown> = {},
): Promise<string> {
  setPermissionMode('s1', mode)
  // The base folder handed over is `project` even when a test has moved `place`; those tests pass
  // absolute paths or plain commands.
  const verdict = await gate.runPreToolUseChecks({ toolName, input: toPolicyInput(toolName, input, project) })
  return verdict.type === 'block' ? verdict.reason.split('\n')[0]! : verdict.type
}

const outside = /target not in allowed folders/
/**
 * Without a directory the command counts as run in the working folder of `place`, so `keys/id_rsa`
 * means the one in the project.
 */
const bash = (command: string, directory?: string) => ({ command, directory })

// Rows differ in one detail from a neighbour that gets another verdict. `../../s2/plans/a.md` from
// the plans folder ends in `sessions/s2/plans`, which belongs to another session. With two
// redirections, one bad target is enough to refuse. Git is blocked in the plans folder, where the
// agent may write in this mode, since git starts programs that a repository's configuration names.
// `pro[c]` and `/pro*` can expand to `/proc`, so patterns count as what they may match. Methods
// compare without regard to case, and a call without a method passes like a read.
test.each<[string, Record<string, unknown>, string | RegExp]>([
  ['Write', { path: join(plans, 'new/plan.md'), content: 'a' }, 'allow'],
  ['Write', { path: '/tmp/reports/a/b.md', content: 'a' }, 'allow'],
  ['Write', { path: 'notes.md', content: 'a' }, outside],
  ['Edit', { path: join(plans, '../../s2/plans/a.md') }, outside],
  ['Edit', { path: join(plans, 'out/a.md') }, outside],
  ['Write', { path: join(session, 'data/a.md') }, outside],
  ['Write', {}, /^File modifications are blocked/],
  ['Bash', bash(`echo hi > ${plans}/a.md`), 'allow'],
  ['Bash', bash(`echo hi > ${plans}/a.md > b.md`), outside],
  ['Bash', bash(`echo hi > ${plans}/out/b.md`), outside],
  ['Bash', bash(`rm -rf b > ${plans}/a.md`), /not in the read-only allowlist/],
  ['Bash', bash('echo hi > /tmp/reports/a.md'), outside],
  ['Bash', bash('git status'), 'allow'],
  ['Bash', bash('git status', plans), /^Git is blocked/],
  ['Bash', bash('ls environ', '/proc/self'), /^What other programs were given/],
  ['Bash', bash('cd / && ls pro[c]/1/environ'), /^What other programs were given/],
  ['Bash', bash('cd /pro* && ls 1/environ'), /^What other programs were given/],
  ['Bash', bash(`cd ${session}; cd plans/x && git status`), /^Git is blocked/],
  ['Bash', {}, /^Bash command is missing/],
  ['WebSearch', {}, /^WebSearch is blocked/],
  ['mcp__tavrel__list_tables', {}, 'allow'],
  ['mcp__tavrel__list_secrets', {}, /is blocked/],
  ['mcp__tavrel__write_table_node', {}, /^MCP write operations are blocked/],
  ['mcp__session__set_session_status', {}, /^Session configuration changes/],
  ['mcp__session__source_test', {}, 'prompt'],
  ['mcp__x__api_x', { path: '/a' }, 'allow'],
  ['mcp__x__api_x', { method: 'post', path: '/search' }, 'allow'],
  [
    'mcp__x__api_x',
    { method: 'post', path: '/search/../admin' },
    /^API post \/search\/\.\.\/admin is blocked/,
  ],
  ['mcp__x__api_delete_user', {}, /^MCP write operations are blocked/],
  ['mcp__y__api_y', {}, /^MCP write operations are blocked/],
  ['mcp__y__Read', {}, /^MCP write operations are blocked/],
  ['ExitPlanMode', {}, 'prompt'],
  ['WebFetch', {}, 'prompt'],
])('in Plan mode, %s %j: %s', async (toolName, input, outcome) => {
  // A string has to equal the whole verdict, whereas a RegExp is wrapped in a matcher that toEqual
  // applies to the text of the reason.
  expect(await judge('safe', toolName, input)).toEqual(
    typeof outcome === 'string' ? outcome : expect.stringMatching(outcome),
  )
})

// The two outcomes belong to `ask` and `auto-edit`, in that order. Automatic editing covers plain
// files in the project and the plans, but still asks for `.git`, for permission and configuration
// files, and for links that reach them: `docs/config` and `notes.json` look harmless by name.
// `~/.bashrc` and `~root/.bashrc` have to be expanded as home folders, or they would pass as files
// inside the project.
test.each<[string, Record<string, unknown>, string, string]>([
  ['Write', { path: 'a.md' }, 'prompt', 'allow'],
  ['Write', { path: '.git/config' }, 'prompt', 'prompt'],
  ['Write', { path: 'docs/config' }, 'prompt', 'prompt'],
  ['Edit', { path: 'notes.json' }, 'prompt', 'prompt'],
  ['Edit', { path: join(root, 'permissions.json') }, 'prompt', 'prompt'],
  ['Write', { path: join(homedir(), '.lumet-dadud/config.json') }, 'prompt', 'prompt'],
  ['Write', { path: join(plans, 'a.md') }, 'prompt', 'allow'],
  [EXPORT_TOOL, { file_path: join(plans, 'a.csv') }, 'prompt', 'allow'],
  [EXPORT_TOOL, { file_path: '~/.bashrc' }, 'prompt', 'prompt'],
  [EXPORT_TOOL, { file_path: '~root/.bashrc' }, 'prompt', 'prompt'],
  ['Bash', bash('ls'), 'allow', 'allow'],
  ['Bash', bash('rm a'), 'prompt', 'prompt'],
  ['Bash', bash('git status'), 'allow', 'allow'],
  ['Bash', bash('git status', plans), 'prompt', 'prompt'],
  ['mcp__tavrel__list_tables', {}, 'allow', 'allow'],
  ['mcp__tavrel__write_table_node', {}, 'prompt', 'prompt'],
  ['mcp__x__api_x', { method: 'DELETE', path: '/search' }, 'prompt', 'prompt'],
])('%s %j, asking before edits: %s; editing automatically: %s', async (toolName, input, asking, editing) => {
  // The same call is judged in three modes by one gate; the last one asks about none of these
  // rows, protected files included.
  expect(await judge('ask', toolName, input)).toBe(asking)
  expect(await judge('auto-edit', toolName, input)).toBe(editing)
  expect(await judge('allow-all', toolName, input)).toBe('allow')
})

// The commands listed here all begin with a program from the read-only allowlist, so it is the
// files they reach that turn the verdict into a prompt.
test('whatever may print a key is asked about, though it only reads', async () => {
  const home = homedir()
  mkdirSync(join(home, '.ssh'))
  mkdirSync(join(home, 'docs'))
  writeFileSync(join(home, '.ssh/id_rsa'), '')
  writeFileSync(join(home, '.netrc'), '')
  writeFileSync(join(home, 'docs/a.txt'), '')
  // Because of this link `keys/../.netrc` is `~/.netrc`: the system follows `keys` to `~/.ssh`
  // first and then goes up, whereas shortening the text would give `.netrc` in the project. It
  // also separates `grep -R` and `rg -L`, which follow links while searching the project, from a
  // plain `rg`, which does not and is allowed below.
  symlinkSync(join(home, '.ssh'), join(project, 'keys'))
  // The last part of the home path lets one command leave the home folder and come back, as in
  // `home/../name/.ssh/id_rsa`.
  const name = basename(home)
  for (const command of [
    'cat ~/.ssh/id_rsa',
    'cat ~/docs/../.ssh/id_rsa',
    "cat ~/'.ss'h/id_rsa | tail -5",
    'cat ~/.s*/id*',
    `cat ${home}/../${name}/.ssh/id_rsa`,
    'cat < ~/.ssh/id_rsa',
    'cat keys/id_rsa',
    'cat k*/id_rsa',
    'cat keys/../.netrc',
    'cd ~; cat .ssh/id_rsa',
    'cd ~/.ssh && cat id_rsa',
    'cat ~root/.ssh/id_rsa',
    'grep -f.ssh/id_rsa a',
    'grep -rn BEGIN ~',
    'grep --recursive BEGIN /',
    'rg --hidden BEGIN ~/docs/..',
    'grep -Rn BEGIN .',
    'rg -nL BEGIN',
    'cd ~ && git grep --no-index BEGIN',
    'diff -r . ~/docs',
    'diff -r ~ /tmp',
    `jq --slurpfile a "${home}/.ssh/id_rsa" . a`,
  ]) {
    // `-f.ssh/id_rsa` has a relative path glued to its option, so it reaches the key only when run
    // from the home folder.
    const directory = command.startsWith('grep -f') ? home : undefined
    const outcomes = [
      await judge('safe', 'Bash', { command, directory }),
      await judge('ask', 'Bash', { command, directory }),
      await judge('allow-all', 'Bash', { command, directory }),
    ]
    // The command is part of the compared array so that a failure names it; the other loops do the
    // same.
    expect([command, ...outcomes]).toEqual([command, 'prompt', 'prompt', 'allow'])
  }
  // The counterpart, where asking would be needless: `-r` of `ls` only reverses the order. The
  // same letter misleads in the table after it, since `rg -r docs ssh` takes `docs` as the
  // replacement text and so searches the current folder, and in `grep -rnA 3 ssh` the 3 belongs to
  // `-A`, which leaves no path to narrow the search.
  for (const command of ['cat ~/docs/*', 'ls -ltr ~', 'grep -rn ssh ~/docs', 'rg "a.*b" .', 'cat *.md'])
    expect([command, await judge('safe', 'Bash', { command })]).toEqual([command, 'allow'])
  // Who works in the home folder itself is asked only where a search goes through all of it.
  for (const [command, outcome] of [
    ['grep -rn ssh docs', 'allow'],
    ['grep -r --include=*.txt "a ~5 b" docs', 'allow'],
    ['diff -r docs docs', 'allow'],
    ['grep -rn ssh', 'prompt'],
    ['grep -rnA 3 ssh', 'prompt'],
    ['rg -r docs ssh', 'prompt'],
    ['grep -r ssh docs .', 'prompt'],
  ])
    expect([command, await judge('safe', 'Bash', bash(command!, home))]).toEqual([command, outcome])
})

// How far an approval reaches depends on the command. Some hold for other files, as `shellcheck a`
// does for `shellcheck b`; others hold for their argument alone, as `docker restart a` does not
// cover `docker restart b`. All are remembered in one gate before the first question, so none of
// them may widen another.
test('"always allow" covers the same program, alone or beside others that only read', async () => {
  for (const command of [
    'shellcheck a',
    'pytest a',
    'eslint --fix a.ts',
    'eslint -o a.txt a.ts',
    'sqlfluff lint a.sql',
    'git commit',
    'git merge a',
    'git config user.name a',
    'git clean -n',
    'docker volume ls',
    'docker restart a',
    'terraform plan',
    'vault read a',
    './check',
    'make all',
    'npm run lint',
    'sqlite3 a.db .tables',
    'tee a.txt',
    'rm a',
    'bash a.sh',
    'python3.12 a.py',
    'uv run dbt build',
    'shellcheck x; curl x',
    'curl -s https://a.example/x',
    'git fetch',
    'kubectl get pods',
    'cargo build',
    'cargo clippy',
    'dbt run',
    'dbt test -s a --target dev',
    'clickhouse-client -q "SELECT 1"',
    'flyway info',
    'alembic current',
    'pgbench -S shop',
    'rails db:version',
    'rails test',
    'mix test',
    'task lint',
  ])
    gate.remember({ toolName: 'Bash', input: { command } })
  // The quoted `'END'` keeps the shell from expanding the message, so its backticks and `$c` are
  // mere text. An approval for `curl` extends to another path on the same host, and one for `dbt
  // test` to another selection as long as the target stays `dev`.
  const allowed = [
    'shellcheck b',
    'pytest -xvs b',
    'eslint --fix src/b.ts',
    'sqlfluff lint b.sql',
    `shellcheck --rcfile=${project}/a ./b`,
    'ls && shellcheck x',
    'ls /etc && shellcheck x',
    'git commit -m "Remove a"',
    `git commit -m "$(cat <<'END'\nRemove a\n\nIt's \`b\` & $c now.\nEND\n)"`,
    'git fetch origin main',
    'kubectl get pods -o yaml',
    'dbt run --select a',
    'dbt test --target dev --select b',
    'mix test test/a_test.exs',
    'curl https://a.example/y',
  ]
  // Near misses of the approvals above. Without quotes around `END`, the `$(rm a)` in the message
  // would run. A plain `dbt test` asks because it drops the approved `--target dev`. In the
  // address with a backslash before `@`, parsers disagree about whether the host is `a.example` or
  // `b.example`. Options that name an output, a configuration, a server or another folder ask even
  // if the program is approved, and so does a `cd` out of the project first.
  const others = [
    'pytest --basetemp=src',
    'pytest --lf',
    'eslint -o a.ts a.ts',
    'sqlfluff fix a.sql',
    'shellcheck a > b',
    'shellcheck $(rm a)',
    'git push',
    `git commit -m "$(cat <<'END'\na\nEND\nrm a)"`,
    'git commit -m "$(cat <<END\n$(rm a)\nEND\n)"',
    'git merge --abort',
    'git commit --amend --no-edit',
    'git config core.pager rm',
    'git clean -fdx',
    'docker volume prune -af',
    'docker restart b',
    'terraform destroy -auto-approve',
    'vault delete a',
    "make --eval='$(shell rm a)'",
    'npm run other',
    "sqlite3 a.db '.shell rm a'",
    'tee b.txt',
    'bash b.sh',
    'python3.12 b.py',
    'uv run b.py',
    'curl https://a.example/y https://b.example',
    'curl https://a.example/y b.example',
    'curl -o a https://a.example/y',
    "curl 'https://a.example\\@b.example/y'",
    './git commit',
    'cd ../sources && ./check',
    'cd ../sources && shellcheck a',
    `cd ${plans} && git commit`,
    `cd ${plans}; shellcheck a`,
    `shellcheck -P${plans}`,
    `shellcheck --rcfile=${plans}/a`,
    'shellcheck /home/ann',
    'shellcheck -P..',
    'shellcheck ~/a.sh',
    'git fetch https://b.example/?a=secret',
    'kubectl get secrets -o yaml',
    'kubectl get pods --server=https://b.example',
    `cargo build --config 'build.rustc-wrapper="evil"'`,
    'cargo clippy --fix',
    'wget -i https://a.example/list',
    `dbt run --full-refresh`,
    'dbt run --empty',
    'dbt run --select a --target prod',
    'dbt run --project-dir ../prod',
    'dbt test -s a --target prod',
    'dbt test',
    'DBT_TARGET=prod dbt run',
    'clickhouse-client -q "DROP TABLE a"',
    'flyway clean',
    'alembic downgrade base',
    'pgbench -f a.sql shop',
    'rails db:reset',
    'rails test -e production',
    'mix ecto.drop',
    'task reset-database',
    'cd ~root && git status',
    'cd ../sources && git commit',
  ]
  for (const command of allowed)
    expect([command, await judge('ask', 'Bash', { command })]).toEqual([command, 'allow'])
  for (const command of others)
    expect([command, await judge('ask', 'Bash', { command })]).toEqual([command, 'prompt'])
  // The user has moved the chat to another project, where another program may go by that name.
  place.workingDirectory = join(root, 'sources')
  // The same command was allowed in the loop above by the same gate; only the working folder has
  // changed.
  expect(await judge('ask', 'Bash', { command: 'shellcheck b' })).toBe('prompt')
})

// `npm run build` comes approved from outside, and the rest of the line still has to be harmless
// by itself: reading its output through `tail` is fine, but writing it to a file, feeding it input
// or running it again after `cd ..` brings the question back.
test.each([
  ['cd packages && npm run build 2>&1 | tail -5', 'allow'],
  ['npm run build && git status', 'allow'],
  ['npm run build; rm a', 'prompt'],
  ['npm run build > a', 'prompt'],
  ['echo a | npm run build', 'prompt'],
  ['npm run build && cd .. && npm run build', 'prompt'],
])('what the rules of the user allow by itself, they allow as a part of %j: %s', async (command, outcome) => {
  setPermissionMode('s1', 'ask')
  // `allowed` goes with this single call and is not stored in the gate, unlike what `remember`
  // keeps.
  const call = { toolName: 'Bash', input: { command }, allowed: ['npm run build'] }
  expect(await gate.runPreToolUseChecks(call)).toEqual({ type: outcome })
})

// The remembered lines teach what may be taken out of them. `./late` ran unconditionally after a
// `;` and later holds alone. `./deploy` stood behind a test, `||` or a possible `exit`, so
// approving those lines does not approve it alone. `rm '*'` names one file called `*`, which says
// nothing about `rm *`.
test('"always allow" for a command holds in every line that else only reads', async () => {
  // All three lie inside the project, but a folder with its own `.git` and one in `node_modules`
  // count as other projects, so `npm test` asks there and is allowed in `packages/x`.
  for (const folder of ['packages/x', 'packages/other/.git', 'node_modules/y'])
    mkdirSync(join(project, folder), { recursive: true })
  // `cd away` keeps to the project by its text and yet ends in the workspace root above it.
  symlinkSync(root, join(project, 'away'))
  for (const command of [
    'npm test 2>&1 | tail -5',
    './check',
    'cd packages/x && ./run | tail',
    'cd packages/x && dbt run',
    'A=1 node a.js',
    'npx vitest run a.test.ts',
    "rm '*'",
    'bash',
    'export A=1',
    'make all && make install',
    'grep -q a b && ./deploy',
    'echo a || ./deploy',
    '! ./check && ./deploy',
    'test -f a || exit 1; ./deploy',
    'cat a; ./check; ./late | tail',
  ])
    gate.remember({ toolName: 'Bash', input: { command } })
  // Wrappers such as `time timeout 60`, a harmless variable such as `NO_COLOR=1` and output sent
  // to `/dev/null` change nothing about what was approved. `A=1 node a.js` keeps its variable as a
  // part of the approval, so the same line with `A=2` or without one asks again.
  const allowed = [
    'npm test',
    `cd ${project} && NO_COLOR=1 npm test 2>&1 | grep -i fail; echo "$? \${PIPESTATUS[0]}"`,
    'cd packages/x && time timeout 60 npm test > /dev/null',
    './check && npm test || exit 1',
    './late',
    '(cd packages/x && ./run); ./check',
    'A=1 node a.js | cat',
    'npx vitest run b.test.ts | tail',
  ]
  // `./run` was approved behind `cd packages/x &&`, which guarantees the folder. With `;`, `||`,
  // `!` or a pipe the shell may run it somewhere else, so those forms ask.
  const others = [
    // Another project's, or another program by that name.
    'cd .. && npm test',
    'cd away && npm test',
    'cd packages/other && npm test',
    'cd node_modules/y && npm test',
    'cd packages/x && ./check',
    'cd packages/x; ./run',
    'cd packages/x || ./run',
    '! cd packages/x && ./run',
    'cd packages/x | ./run',
    './run',
    'dbt run',
    // Another setting of the shell.
    'PATH=/tmp npm test',
    'NO_COLOR=$(rm a) npm test',
    'A=2 node a.js',
    'node a.js',
    'export A=1; npm test',
    'timeout 5 export A=1; npm test',
    // Something to read, somewhere to write, or more that runs.
    'echo rm a | bash',
    'echo rm a | (bash)',
    'bash < a',
    'npm test > a',
    'npm test | tee a',
    'npm test & ./check',
    'npm test\nrm a',
    'rm *',
    'timeout 5 find . -delete',
    'make install',
    './deploy',
    'cat $?',
  ]
  // The keys of the object are the expected verdicts, so both lists share one loop.
  for (const [outcome, commands] of Object.entries({ allow: allowed, prompt: others }))
    for (const command of commands)
      expect([command, await judge('ask', 'Bash', { command })]).toEqual([command, outcome])
  const input = { command: 'npm test' }
  // The approval for `npm test` was remembered without limits. Asking with `a` first matters: it
  // is allowed, and the change to `b` then ends the approval. An approval remembered with `a`
  // after that does not hold under `b` either.
  const ask = (limits: string) => gate.runPreToolUseChecks({ toolName: 'Bash', input, limits })
  expect(await ask('a')).toEqual({ type: 'allow' })
  // The user has forbidden something else meanwhile.
  expect(await ask('b')).toEqual({ type: 'prompt' })
  // Nor does it hold when the question was older.
  gate.remember({ toolName: 'Bash', input, limits: 'a' })
  expect(await ask('b')).toEqual({ type: 'prompt' })
})

test('"always allow" covers git that reads, where it is asked about for what the repository has it start', async () => {
  const workingDirectory = mkdtempSync(join(root, 'repository-'))
  // `init` has to come first, so that `config` writes to this repository. Naming an external diff
  // program there is what makes `git status`, allowed at once in the project, a question here.
  for (const args of [['init'], ['config', 'diff.external', 'compare']])
    spawnSync('git', args, { cwd: workingDirectory })
  place = { ...place, workingDirectory }
  expect(await judge('ask', 'Bash', { command: 'git status' })).toBe('prompt')
  // Approved as part of a pipe, `git status` holds alone and with another option.
  gate.remember({ toolName: 'Bash', input: { command: 'git status | cat' } })
  expect(await judge('ask', 'Bash', { command: 'git status -s' })).toBe('allow')
})

// Three methods answer different questions about one command. evaluateToolCall says whether the
// mode forbids it, so in `ask` it is allowed although requiresBashPermission is true.
// checkBashCommand gives the text of a rejection or undefined, and in `auto-edit` it rejects what
// evaluateToolCall lets pass, leaving the user to decide.
test.each([
  ['allow-all', true, undefined, false],
  ['safe', false, 'not in the read-only allowlist', false],
  ['ask', true, undefined, true],
  ['auto-edit', true, 'not in the read-only allowlist', true],
] as const)('asked about "rm a", %s mode answers by itself', async (mode, allowed, rejection, mustAsk) => {
  setPermissionMode('s1', mode)
  expect((await gate.evaluateToolCall('Bash', { command: 'rm a' })).allowed).toBe(allowed)
  const text = await gate.checkBashCommand('rm a')
  if (rejection) expect(text).toContain(rejection)
  else expect(text).toBeUndefined()
  expect(await gate.requiresBashPermission('rm a')).toBe(mustAsk)
  // A command from the allowlist passes in each of the four modes without a rejection or a
  // question.
  expect([await gate.checkBashCommand('ls'), await gate.requiresBashPermission('ls')]).toEqual([
    undefined,
    false,
  ])
})

// Making the workspace root the working folder puts its own files within reach of automatic
// editing. `messages.json` is plain content and passes, whereas the other paths ask although they
// lie in the same workspace.
test('who edits a workspace freely still asks about what gives rights in it', async () => {
  place = { ...place, workingDirectory: root }
  const edit = (path: string) => judge('auto-edit', 'Write', { file_path: join(root, path) })
  expect(await edit('messages.json')).toBe('allow')
  for (const path of ['messaging/bindings.json', 'automations.json', 'sessions/s2/session.jsonl'])
    expect(await edit(path)).toBe('prompt')
})

test('"always allow" for one file covers each tool that edits files', async () => {
  gate.remember({ toolName: 'Write', input: { file_path: join(project, 'a.md') } })
  expect(await judge('ask', 'Edit', { file_path: join(project, 'b.md') })).toBe('allow')
  expect(await judge('ask', 'Edit', { file_path: join(homedir(), '.bashrc') })).toBe('prompt')
  expect(await judge('ask', EXPORT_TOOL, { file_path: join(homedir(), 'a.csv') })).toBe('prompt')
  // `b.md` was allowed by the approval a few lines up, so a prompt after this call shows that the
  // approval is gone.
  gate.permissions.forgetEdits()
  expect(await judge('ask', 'Edit', { file_path: join(project, 'b.md') })).toBe('prompt')
})

// The approval for `texts/mug.txt` reaches neither the parent nor a subfolder, and beside it
// `package.json` and `Makefile` still ask. The files need not exist, since the gate goes by their
// paths.
test('"always allow" for a file outside of the working folder covers those of its kind beside it', async () => {
  const edit = (path: string) => judge('ask', 'Edit', { file_path: join(homedir(), path) })
  gate.remember({ toolName: 'Write', input: { file_path: join(homedir(), 'texts/mug.txt') } })
  expect(await edit('texts/lamp.txt')).toBe('allow')
  for (const path of ['lamp.txt', 'texts/old/lamp.txt', 'texts/package.json', 'texts/Makefile'])
    expect(await edit(path)).toBe('prompt')
  expect(await judge('ask', EXPORT_TOOL, { file_path: join(homedir(), 'texts/a.csv') })).toBe('prompt')
  // For one that says what runs, it holds alone.
  gate.remember({ toolName: 'Write', input: { file_path: join(homedir(), '.profile') } })
  expect([await edit('.profile'), await edit('.bashrc')]).toEqual(['allow', 'prompt'])
  // Without this the approval for `texts` would still cover `lamp.txt`, and the last check could
  // not show that automatic editing alone stops at the working folder.
  gate.permissions.forgetEdits()
  expect(await judge('auto-edit', 'Edit', { file_path: join(homedir(), 'texts/lamp.txt') })).toBe('prompt')
})

// The export is approved without naming a file, so what it covers is settled when the next one is
// judged: a new file in the project passes, and the same kind of name asks once the file is on
// disk.
test('"always allow" for one export covers no file that is there, nor one outside of the working folder', async () => {
  gate.remember({ toolName: EXPORT_TOOL, input: {} })
  expect(await judge('ask', EXPORT_TOOL, { file_path: join(project, 'a.csv') })).toBe('allow')
  writeFileSync(join(project, 'budget.csv'), 'mine')
  expect(await judge('ask', EXPORT_TOOL, { file_path: join(project, 'budget.csv') })).toBe('prompt')
  expect(await judge('ask', EXPORT_TOOL, { file_path: join(homedir(), '.bashrc') })).toBe('prompt')
})

// `guide.md` was written when the workspace was built. toEqual also makes sure that a new file
// brings no `request` at all, so the hint cannot appear by mistake.
test.each([EXPORT_TOOL, 'Write'])('who is asked about %s learns that the file exists', async (toolName) => {
  setPermissionMode('s1', 'ask')
  const ask = (name: string) =>
    gate.runPreToolUseChecks({ toolName, input: { file_path: join(root, 'sources/crm', name) } })
  expect(await ask('guide.md')).toEqual({ type: 'prompt', request: { replacesFile: true } })
  expect(await ask('new.csv')).toEqual({ type: 'prompt' })
})

// The description shows both the path that was asked for and its target; a path that is no link
// gets no description.
test('who is asked about a link sees where it leads', async () => {
  setPermissionMode('s1', 'ask')
  const ask = (path: string) =>
    gate.runPreToolUseChecks({ toolName: 'Write', input: { file_path: join(project, path) } })
  expect(await ask('notes.json')).toMatchObject({
    request: { description: `${project}/notes.json → ${join(root, 'permissions.json')}` },
  })
  expect(await ask('a.md')).toEqual({ type: 'prompt' })
})

// The checks run in `allow-all`, so a block can come only from the unread guide. The reminder is
// given once per source, not per tool: after `find` was held back, `list` passes.
test('a source is used once its guide was read, or after one reminder', async () => {
  expect(await judge('allow-all', 'mcp__crm__find')).toContain(
    `read the file at ${join(root, 'sources/crm/guide.md')} first`,
  )
  expect(await judge('allow-all', 'mcp__crm__list')).toBe('allow')
  gate.prerequisites.resetReadState()
  // The relative path is resolved from the given folder, so it has to be recognised as the same
  // guide that the reminder names by its absolute path.
  gate.prerequisites.trackReadTool({ path: '../sources/crm/guide.md' }, project)
  expect(await judge('allow-all', 'mcp__crm__find')).toBe('allow')
  // A colleague has changed it since.
  utimesSync(join(root, 'sources/crm/guide.md'), 1, 1)
  // The new modification time is one second after the epoch and thus older than the one seen at
  // reading, so the change has to be noticed without the file looking newer. One reminder follows
  // again, and then the source is free.
  expect(await judge('allow-all', 'mcp__crm__find')).toContain('first, then retry')
  expect(await judge('allow-all', 'mcp__crm__find')).toBe('allow')
})

// Unlike the guide of a source, a skill gets no pass after one reminder: `make` is held back until
// both files were read. A `cat` that goes through the gate counts as reading, and the message then
// names the remaining file alone.
test('the instructions of a mentioned skill are read first', async () => {
  const skills = ['/skills/a/SKILL.md', '/skills/b/SKILL.md']
  gate.prerequisites.registerSkillPrerequisites(skills)
  expect(await judge('allow-all', 'Bash', { command: 'make' })).toContain(skills.join(', '))
  expect(await judge('allow-all', 'Bash', { command: `cat ${skills[0]}` })).toBe('allow')
  expect(await judge('allow-all', 'Bash', { command: 'make' })).toMatch(/: \/skills\/b\/SKILL\.md$/)
  gate.prerequisites.trackReadTool({ path: skills[1] }, '/')
  expect(await judge('allow-all', 'Bash', { command: 'make' })).toBe('allow')
})

// join shortens the path to the permissions file in the root. `(` is no valid regular expression,
// as its group is never closed.
test('no mode lets an invalid configuration file through', async () => {
  const path = join(root, 'project/../permissions.json')
  const refusal = await gate.findRefusal({
    toolName: 'Write',
    input: { file_path: path, content: '{"allowedBashPatterns":["("]}' },
  })
  expect(refusal).toMatch(/^Cannot write invalid config to permissions\.json\.[^]*allowedBashPatterns\[0\]/)
  // The gate works out what the file would hold after the edit and checks that. Replacing `^(ls`
  // by `((ls` leaves one group open, while `^(pwd|ls` on the next line stays balanced. Judging
  // writes nothing, so both edits start from the same file.
  expect(await judge('allow-all', 'Edit', { path, old_text: '"^(ls', new_text: '"((ls' })).toMatch(
    /^Cannot write invalid/,
  )
  expect(await judge('allow-all', 'Edit', { path, old_text: '"^(ls', new_text: '"^(pwd|ls' })).toBe('allow')

  // Git for Windows ends lines otherwise than models do.
  writeFileSync(path, '{\r\n  "allowedBashPatterns": []\r\n}\r\n')
  // The file now ends its lines with `\r\n` while old_text has `\n`, so a literal search would
  // find nothing; the refusal shows that the edit is matched all the same. The file keeps this
  // empty allowlist for the tests that follow.
  const edit = {
    path,
    old_text: '{\n  "allowedBashPatterns": []',
    new_text: '{\n  "allowedBashPatterns": ["("]',
  }
  expect(await judge('allow-all', 'Edit', edit)).toMatch(/^Cannot write invalid/)
})

// findRefusal is used here because judge would cut off the lines about the mode, which come after
// the first one.
test('a refusal says which mode holds, and a command for the administrator is asked about as such', async () => {
  setPermissionMode('s1', 'safe', { changedBy: 'user' })
  expect(await gate.findRefusal({ toolName: 'Write', input: {} })).toMatch(
    /\n\nEffective mode: Plan mode\nLast mode change: \w+ at .+ \(modeVersion=\d+\)$/,
  )
  setPermissionMode('s1', 'ask')
  const request = { type: 'admin_approval', appName: 'Visual Studio', rememberForMinutes: 10 }
  const judgeCommand = (command: string) => gate.runPreToolUseChecks({ toolName: 'Bash', input: { command } })
  // The name shown to the user is made from the cask, with hyphens turned into spaces and words
  // capitalised. Once a second command stands in the line, the request is dropped and an ordinary
  // question remains.
  expect(await judgeCommand('brew install --cask visual-studio')).toMatchObject({ type: 'prompt', request })
  expect(await judgeCommand('brew install --cask x; rm a')).toEqual({ type: 'prompt' })

  // The platform is replaced for this call so that the result does not depend on the machine, and
  // restored afterwards for the tests that follow.
  vi.spyOn(process, 'platform', 'get').mockReturnValue('darwin')
  // The command ends up inside a double-quoted AppleScript string, so its own quotes need a
  // backslash there; `\\"` in this template stands for `\"`.
  const command = `osascript -e 'do shell script "installer -pkg \\"a.pkg\\" -target /" with administrator privileges'`
  expect(await judgeCommand('installer -pkg "a.pkg" -target /')).toMatchObject({ modifiedInput: { command } })
  vi.restoreAllMocks()
})

// The refusal holds even in `allow-all` and for mere reading, and it names the command to use
// instead. The gate was built before the variable was set, so the setting has to be looked up
// later than in the constructor.
test('an agent that has the command-line tool is sent to it', async () => {
  vi.stubEnv('LUMET_FEATURE_LUMET_AGENTS_CLI', '1')
  setPermissionMode('s1', 'allow-all')
  const explain = (toolName: string, input: Record<string, unknown>) => gate.findRefusal({ toolName, input })
  const path = join(root, 'labels/config.json')
  expect(await explain('Read', { file_path: path })).toMatch(
    /^Direct Read operations in labels\/[^]*\n {2}lumet-dadud label list/,
  )
  expect(
    await explain('Write', { file_path: join(root, 'sources/crm/permissions.json'), content: '{}' }),
  ).toContain('lumet-dadud permission')
  expect(await explain('Bash', { command: 'cat ../automations.json' })).toContain(
    'lumet-dadud automation list',
  )
  // As `/etc/hosts` is read along with the configuration file, the tool could not replace the
  // whole command, and it passes. The tool's own call passes too, although it names a path that a
  // direct read is refused for.
  expect(await explain('Bash', { command: 'cat ../sources/crm/config.json /etc/hosts' })).toBeUndefined()
  expect(await explain('Bash', { command: `lumet-dadud label get ${path}` })).toBeUndefined()
  vi.unstubAllEnvs()
})
