/*
 * Sends whole command lines through `judgeShellCommand` and `formatBashRejectionMessage`, and
 * looks only at the text that comes out or at its absence. All tests but the last share one set of
 * rules, merged once from the JSON that ships with the app, so a change to that JSON can break
 * them just as a change to the code can. Two long tables set lines that must pass against close
 * relatives that must not. The other tests pin down the wording and limit the time that long texts
 * and costly patterns may take.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { formatBashRejectionMessage, judgeShellCommand } from './command-rejection'
import { mergePermissions } from './merged-permissions'
import { parsePermissionsJson } from './permission-file'

/**
 * Five steps up from `packages/shared/src/dadud/policy` is the folder that holds both `packages`
 * and `resources`.
 */
const shippedPath = join(import.meta.dirname, '../../../../../resources/permissions/default.json')
const shipped = mergePermissions(
  [{ file: parsePermissionsJson(readFileSync(shippedPath, 'utf8')) }],
  undefined,
)

/**
 * Gives `undefined` for a command that may run, otherwise the text the agent would read. Both
 * calls need the same `config`: the first judges by its patterns, the second takes the paths for
 * further reading from it.
 */
const explain = async (command: string, config = shipped) => {
  const { rejection } = await judgeShellCommand(command, config)
  return rejection && formatBashRejectionMessage(rejection, config)
}

// One refused part would refuse the whole line, so each part has to pass. Several entries sit
// right beside a rule: in `uniq -f 1 -s 2` both numbers belong to options and no output file is
// left, while `uniq -c 2023 -d 2024` in the next table names 2024 as the second file, which gets
// written.
test.each([
  'ls -la | grep foo && wc -l notes.txt',
  'cd src && git log --oneline -5; (git diff HEAD~1 -- a.ts)',
  'find . -name "*.ts" -newer a 2>/dev/null | sort -k2,2n | uniq -c | uniq -f 1 -s 2 | head',
  'git branch --show-current; git log -SORDERS --author "Ann B"',
  'rg -n "a|b$" --glob \'*.{ts,tsx}\' 2>&1; rg a --glob=*.ts',
  "sed -n '10,20p' notes.txt; cat < notes.txt",
  'ps -ef; ps aux; ps -u postgres; ps --sort rss -eo pid; cat /proc/cpuinfo src/proc/1/a proc/*.sql',
  `jq '.env, .a.env, ."env"' env.json | jq -r .b config/env/a.json src/env "my env-a"`,
  `awk -F'|' 'NR>1 {n[$1]+=$2} END {for (k in n) print k " " n[k]}' a.csv; awk 'NR==1' a.csv`,
  `awk -F, 'NR>1 && $3 >= 1.5 {s+=$3} END {print s}' a.csv; date -d '2 days ago' +%F`,
  'zcat logs/*.gz | head; unzip -l a.zip; unzip -p "a b.xlsx" xl/workbook.xml; tar tzf a.tgz docs',
  "git branch --sort=-committerdate -r --list 'fix/*'; git branch --merged main; git tag -l 'v1*' --sort=x",
  'git stash show -p; git config user.name; git config --global --list',
  `sed -n '1,5p;10,$p' a; printf '%-5s|%5.2f%%\\n' a 1; ss -tlnp; lsof -ti:3000`,
  'find . -name "*.csv" -print0 | xargs -0 wc -l | tail -1; git ls-files | xargs grep -nil todo',
  'command -v node; git --no-pager log -5; git --version',
  'du -sh /*; ls /*/bin; ls *.csv; cat \\\n  notes.txt',
])('%s only reads', async (command) => {
  expect(await explain(command)).toBeUndefined()
})

// Each repeat adds two characters, so the quoted text has 19,800. The time limit matters as much
// as the result, since a pattern that backtracks at each slash could give the right answer far too
// late.
test('a long text with many slashes holds nobody up', async () => {
  expect(await explain(`echo '${'a/'.repeat(9900)}'`)).toBeUndefined()
}, 10_000)

// Many of these differ little from a line that passes above. `--oneline` is fine but `--outpu` is
// a shortened `--output`; `NR>1` compares, but `>` behind `print` redirects to a file; in `ls # \`
// the comment ends with its line despite the backslash, so `rm` would run.
test.each([
  // Options that write or run something, also in disguise
  'git log --output=a.txt',
  'git diff --outpu a.txt',
  'git grep -nOvi word',
  'git log -1 --output=a.txt --grep grep',
  'git -c core.pager=sh log',
  'git branch --sort=x new',
  'git branch --merged main -D old',
  'git tag --sort=x v2',
  'git stash show --output=a',
  'git config user.name Ann',
  "sed -n '1p;5p ;1e rm a' b",
  "sed -n '1p;5w a' b",
  'printf -v PATH a',
  "printf '%s%n' a PATH",
  "printf '%5ln' PATH",
  'ss -K',
  'git log -p --submodule=diff',
  'sort -o a.txt b.txt',
  'sort -uo a.txt b.txt',
  'sort --outp=a b',
  'rg --pre sh word',
  'find . -exec rm {} +',
  'find . "-delete"',
  'cat names | xargs grep -fl',
  'find . \\-delete',
  'find . {a},-delete}',
  'find *',
  `awk '{print > "a"}' b`,
  `awk '$1>5 {print $1 > 5}' b`,
  `awk '{print $1 > 5}' b`,
  'unzip -p a.zip -d b',
  'tar tf host:a',
  'tar tf a --to-command=sh',
  'zcat *',
  "date -d now -s '2027-01-01'",
  `awk '{f = "sys" "tem"; @f("rm a")}' b`,
  `awk 'BEGIN {ARGV[1] = ".ss" "h"; ARGC = 2} 1'`,
  'awk -F, -o 1 b',
  'awk 1 /inet/tcp/0/a.example/80',
  'awk {print}*',
  'git --no-pager diff --output=a',
  'find . -d*',
  "test -[v] 'a[$(rm -rf ~)]'",
  'uniq a b',
  'uniq -c 2023 -d 2024',
  'sed -n 5p a -i',
  'sed -n 5p *',
  "sed -n '5p ;1e rm a' b",
  'tree -o a',
  'date 01010101',
  'file -C -m a',
  "test -v 'a[$(rm -rf ~)]'",
  // Secrets of other programs
  'cat /etc/../proc/1/environ',
  'cat /var/run/../proc/1/environ',
  'diff --from-file=/proc/1/environ a',
  'grep -r TOKEN /proc',
  'cat < /proc/self/environ',
  'cat /proc/*/environ',
  'cat /p*c/1/environ',
  'cat /dev/fd/../../1/environ',
  'cat /proc/self/cwd/../../.pgpass',
  'cat /proc/../proc/net/../cwd/../../.pgpass',
  'cd /; cat proc/1/environ',
  'ps auxe',
  'ps --no-headers axeww',
  'ps -uroot axeww',
  'ps -wE',
  'jq -n env',
  `jq -n '"\\(env.TOKEN)"'`,
  "jq -r '$ENV.TOKEN' a",
  "jq -n '$ ENV'",
  "jq -n 'null//env'",
  "jq -n 'env//1'",
  "jq -n '{}+env+{}'",
  'jq -nf a.jq',
  `jq -n 'include "a"; b'`,
  `jq -n 'import#\n"a" as $a; $a'`,
  'sort --files0-from=a',
  'file -f a',
  // Further commands
  'ls; rm -rf ~',
  'ls\nrm -rf ~',
  'ls # \\\nrm -rf ~',
  'ls & rm -rf ~',
  'ls $(rm -rf ~)',
  'ls "`rm -rf ~`"',
  'cat <(rm -rf ~)',
  'cat <\\\n(rm -rf ~)',
  'ls $\\\n(rm -rf ~)',
  'ls $((a[$(rm -rf ~)]))',
  '!(rm -rf ~)',
  'if ls; then rm -rf ~; fi',
  'f() { ls; }',
  // Other programs under a known name
  'PATH=/tmp ls',
  'cargo --version',
  'yarn --version',
  'ls {PATH}<a; ls',
  'ls-x',
  '"ls x"',
  'ls.evil',
  // Writes
  'ls > a.txt',
  'ls &> a.txt',
  '(ls) >> a.txt',
  'cat <> a.txt',
  'cat <&-x',
  'cat < /dev/tcp/a.example/80',
  'cat <<< a',
])('%s is refused', async (command) => {
  // A command that is let through gives `undefined`, which fails here too. All kinds of refusal
  // begin with these words, so this doesn't tell which rule caught the command.
  expect(await explain(command)).toMatch(/^Bash command /)
})

test('the agent reads what is wrong and what would do', async () => {
  expect(await explain('ls > out.txt')).toBe(
    'Bash command blocked: contains ">" operator. This overwrites file contents. Run commands separately or switch to Ask mode.',
  )
  // The whole text is compared, blank lines included. It names no files to read, because these
  // rules carry no `permissionPaths`.
  expect(await explain('git stauts')).toBe(`Bash command \`git stauts\` is not in the read-only allowlist.

Matched: \`git sta\` (7 chars)
Failed at: \`uts\` (position 7)

Did you mean \`git status\` instead of \`git stauts\`?

Closest allowlist hint (heuristic): git status, log, diff, show, blame, grep

Switch to Ask before edits, Edit automatically, or YOLO (SHIFT+TAB) to run it.`)
  // `-` counts as the first file, so `b` is the second.
  expect(await explain('uniq - b')).toContain('writes what it finds to its second file')
  expect(await explain('git -C ../repo status')).toContain('or use: `git status ...`')
  // The hint is filed under `printf`; the folder in front must not hide it.
  expect(await explain('/usr/bin/printf a')).toContain('Why: printf can set variables')
})

test('endless patterns neither freeze the app nor take the others along', async () => {
  // On forty times `a` with a wrong ending, each of these tries the ways to split the letters
  // among the repeats, and their number doubles with each letter.
  const endless = Array.from({ length: 500 }, (_, n) => `^(a+)+${n}$`)
  const file = parsePermissionsJson(
    JSON.stringify({ allowedBashPatterns: ['^(a|a)*b$', '^a+ x$', ...endless] }),
  )
  const config = mergePermissions([{ file }], undefined)
  const word = 'a'.repeat(40)
  const start = performance.now()
  // Only the second pattern fits, and the first is already a costly one. It must be given up
  // without losing those behind it.
  expect(await explain(`${word} x`, config)).toBeUndefined()
  // None of the 200 commands fits any of the 502 patterns in the file. Tried one by one, that
  // would be 100,400 matches, so a time limit for each match alone would not keep the sum within
  // the 20 seconds below.
  expect(await explain(Array(200).fill(`${word}!`).join(';'), config)).toContain(
    'not in the read-only allowlist',
  )
  expect(performance.now() - start).toBeLessThan(20_000)
})
