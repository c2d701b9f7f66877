/**
 * Options with which a program that otherwise reads writes files or runs others, whatever the patterns say. Short ones
 * may stand together, and long ones may be cut short.
 */
const DANGEROUS_COMMAND_ARGS: Record<string, RegExp> = {
  find: /^-(exec|execdir|ok|okdir|delete|fprint0?|fprintf|fls)$/,
  fd: /^(-[^-]*[xX]|--exec)/,
  git: /^(-c$|--o(?!neline$|thers$|urs$)|--ext(?!ended)|--exe|--upl|--sub[a-z]*=d|--config-env)/,
  'git grep': /^(-c$|-[^-]*O|--op|--ext-|--exec)/,
  rg: /^--(pre|hostname-bin)(=|$)/,
  // A list of files may name any, and the agent may have written it.
  sort: /^(-[^-]*o|--o|--co|--fil)/,
  tree: /^-[^-]*[oR]/,
  file: /^(-[^-]*[Cf]|--[cf])/,
  // Its programs show the variables of whoever runs it, and may stand in files.
  jq: /^(-[^-]*[fL]|--from|--lib)|\$\s*(#.*\n\s*)*ENV|(?<![.\w"$-]|(?<!\/)\/)env(?![\w"-]|\/(?!\/)|\.json)|\b(include|import)\s*["#]/,
  date: /^(-[^-]*s|--s)/,
  awk: /^(-[filE]|--(fil|i|l|e|s))/,
  // What follows the first of its commands may write or run. To a pattern, the blank between them ends a word.
  sed: /^[\d,$;p]*p\s/,
  // The index of an array is computed, and a command in it runs.
  test: /^-[vR]$/,
}

export const isAwk = (name: string): boolean => /^[gmn]?awk$/i.test(name)

function findRules(name: string, subcommand = ''): string[] {
  if (isAwk(name)) return ['awk']
  if (name !== 'git') return [name]
  if (subcommand === 'grep') return ['git grep']
  // Behind an option of git itself, any word may be the subcommand.
  return subcommand.startsWith('-') ? ['git', 'git grep'] : ['git']
}

/** A number behind `-f`, `-s` or `-w` belongs to the option. `-` is a file, too. */
const isUniqFile = (word: string, i: number, others: readonly string[]) =>
  !/^--?[^-]/.test(word) && !/^-[a-zA-Z]*[fsw]$/.test(others[i - 1] ?? '')

/** `globs` are the words with a wildcard that may stand for an option. */
export function findDangerousArgument(
  words: readonly string[],
  globs: readonly string[],
): string | undefined {
  const name = words[0]?.toLowerCase().replace(/^.*\//, '') ?? ''
  const written = name === 'uniq' ? words.slice(1).filter(isUniqFile)[1] : undefined
  if (written !== undefined) return `"${name}" writes what it finds to its second file, "${written}"`
  const rules = findRules(name, words[1]).flatMap((key) =>
    Object.hasOwn(DANGEROUS_COMMAND_ARGS, key) ? DANGEROUS_COMMAND_ARGS[key]! : [],
  )
  if (rules.length === 0) return undefined
  const found = words.slice(1).find((word) => rules.some((rule) => rule.test(word)))
  if (found !== undefined)
    return `"${found}" allows arbitrary command execution or file modification within "${name}"`
  const [glob] = globs
  if (glob === undefined) return undefined
  const remedy = glob.startsWith('-') ? 'put it in quotes' : `write "./${glob}" or put it in quotes`
  return `"${glob}" may stand for a file whose name is an option of "${name}"; ${remedy}`
}

const AWK_RULES: [RegExp, string][] = [
  [/\bsystem\s*\(/i, 'awk system() executes arbitrary shell commands'],
  [/\|\s*getline\b/i, 'awk command pipes to getline execute external commands'],
  [/\bprintf?\b[^\n;}]*\|(?!\|)/i, 'awk print-to-command pipes execute external commands'],
  [/\bprintf?\b[^\n;}]*>/i, 'awk print redirects write files'],
  [/\/inet[46]?\//, 'some awk programs open a network connection for a file of such a name'],
]

export function getDangerousAwkReason([name = '', ...script]: readonly string[]): string | undefined {
  if (!isAwk(name)) return undefined
  const text = script.join(' ')
  return AWK_RULES.find(([rule]) => rule.test(text))?.[1]
}
