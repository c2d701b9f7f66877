// What programs make of the words behind their names, as far as it decides what else a line starts, and where.

/** Windows starts `psql` and `psql.exe` alike. */
export const toBaseName = (program: string) => program.replace(/^.*[\\/]|\.(exe|cmd|bat)$/gi, '')

export const SHELLS = /^((ba|da|k|z|a|fi|pw)?sh|busybox-sh)$/

/** Programs whose first word that is no option is the command that they start. */
export const STARTERS =
  /^(sudo|doas|pkexec|env|xargs|nohup|exec|command|builtin|eval|timeout|time|nice|ionice|setsid|stdbuf|watch|busybox|toybox|trap|caffeinate|rlwrap|winpty|unbuffer|npx|pnpx|bunx|uvx)$/

/** Those of them that join their words to a line of the shell. */
export const JOINING = /^(eval|watch)$/

/** Programs that take something else first, such as a host, a user or a folder. */
export const LATE_STARTERS =
  /^(ssh|su|runuser|sg|chroot|unshare|nsenter|setpriv|flock|parallel|script|strace|ltrace|taskset|chrt|systemd-run|bwrap|firejail)$/

/** What these start sees other files. */
export const ELSEWHERE = /^(ssh|docker(-compose)?|podman|nerdctl|kubectl|oc|lxc|heroku)$/

/** They run programs that stand in the line, in which the names of files are quoted. */
export const INTERPRETERS = /^(python|pypy|node|bun|deno|ruby|perl|php|Rscript|duckdb)[\d.]*$/

/** These take the rest of the line along, unlike `-C`. */
export const ENTERS_FOLDER = /^(cd|chdir|sl|pushd|popd|set-location|push-location)$/i

/** They take no value. */
export const XARGS_FLAGS = /^(-[0rtx]+|-[nLP]\d+|--(null|no-run-if-empty))$/

const XARGS_VALUE_OPTION = /^-[adEILnPs]$/
const STARTER_VALUE_OPTION = /^(-[gus]|--(user|group|signal))$/
const GIT_VALUE_OPTION = /^(-[Cc]|--git-dir|--work-tree)$/

/** How many words stand before what is no option. */
function countOptions(words: readonly string[], withValue: RegExp, option = /^-/): number {
  let count = 0
  while (option.test(words[count] ?? '')) count += withValue.test(words[count]!) ? 2 : 1
  return count
}

/** Where the command of git stands among the words behind it. */
export const findGitCommand = (words: readonly string[]) => countOptions(words, GIT_VALUE_OPTION)

/** Where the command stands that a starter is given: behind its options, numbers and variables. */
export const findStarted = (starter: string, words: readonly string[]) =>
  countOptions(words, starter === 'xargs' ? XARGS_VALUE_OPTION : STARTER_VALUE_OPTION, /^-|^[\d{%]|^\w+=/)

const CHANGING =
  /^(rm|rmdir|shred|unlink|truncate|mv|cp|ln|install|rsync|dd|tee|touch|chmod|chown|patch|git (rm|mv|restore|checkout(?! -b)))( |$)/

/** These print what they make of a file, unless an option puts it in its place. */
const PRINTING = /^(sed|perl)$/
const IN_PLACE = /^(-\w*i|--in-place)/

/** Whether a command changes the files that it is given. */
export const isChanging = (command: readonly string[]) =>
  CHANGING.test(command.join(' ')) ||
  (PRINTING.test(command[0]!) && command.some((word) => IN_PLACE.test(word)))

/** Of what is copied, only the last is changed, unless an option names the place. */
export function listChanged([name = '', ...words]: readonly string[]): readonly string[] {
  if (name === 'dd') return words.filter((word) => word.startsWith('of='))
  const isLast = /^(cp|install)$/.test(name) && !words.some((word) => /^(-\w*t|--target)/.test(word))
  return isLast ? words.slice(-1) : words
}

/** `rm a -rf` is `rm -rf a`, and `git push a --force` is `git push --force a`. */
export const TAKES_LATE_OPTIONS = /^(rm|git)$/

export function putOptionsFirst(command: readonly string[]): string[] {
  const start = command[0] === 'git' ? 2 : 1
  const end = command.indexOf('--')
  const words = command.slice(start, end < 0 ? undefined : end)
  const isOption = (word: string) => word.startsWith('-')
  const others = words.filter((word) => !isOption(word))
  return [
    ...command.slice(0, start),
    ...words.filter(isOption),
    ...others,
    ...(end < 0 ? [] : command.slice(end)),
  ]
}
