import {
  parse,
  type Command,
  type CompoundList,
  type PipelineNode,
  type AndOr,
  type Redirection,
  type Script,
  type Word,
  type WordPart,
} from 'unbash'
import { expandPath } from '../../utils/paths'
import { findDangerousArgument, getDangerousAwkReason, isAwk } from './dangerous-arguments'
import { findShownSecrets, showsProcesses } from './process-secrets'
import {
  refuse,
  validateCommands,
  type BashRules,
  type ShellValidationResult,
  type Walk,
} from './shell-validation'

/** Nobody needs more in order to read, and some of the checks take long for a long line. */
const MAX_LENGTH = 20_000

/** Judges what bash would do with the line: every command in it has to match a pattern, and nothing else may happen. */
export function validateBashCommand(line: string, rules: BashRules): ShellValidationResult {
  return validateCommands(rules, (walk) => {
    if (line.length > MAX_LENGTH)
      refuse({ type: 'parse_error', error: `It is longer than ${MAX_LENGTH} characters` })
    checkLineContinuations(line)
    const script = parse(line)
    const [error] = script.errors ?? []
    if (error) refuse({ type: 'parse_error', error: error.message })
    walkList(script, walk)
  })
}

/** Bash joins such lines before it reads them, and only then sees `$(` or `<(`. Behind a blank no sign is cut in two. */
function checkLineContinuations(line: string): void {
  if (!/[^\s\\]\\\n/.test(line)) return
  const explanation = 'A line continuation inside a word can hide what the command does'
  refuse({ type: 'parameter_expansion', explanation })
}

function walkList({ commands }: Script | CompoundList, walk: Walk): void {
  for (const { command, background } of commands) {
    if (background) {
      const explanation =
        'Background execution (&) runs commands asynchronously which could hide malicious activity'
      refuse({ type: 'background_execution', explanation })
    }
    const { folders } = walk
    walkNode(command, walk)
    // Where `cd` failed, the next line runs all the same.
    walk.folders = joinFolders(folders, walk.folders)
  }
}

/** Nobody needs more; each step may double them. */
const MOST_FOLDERS = 100

function joinFolders(...lists: (readonly string[])[]): readonly string[] {
  const folders = [...new Set(lists.flat())]
  if (folders.length > MOST_FOLDERS)
    refuse({ type: 'parse_error', error: 'It goes through too many folders' })
  return folders
}

/** For a shell within the line: the rest neither follows its `cd`, nor reads what it is given. */
function walkInside(walk: Walk, isFed: boolean, go: () => void): void {
  const { folders, isFed: wasFed } = walk
  walk.isFed ||= isFed
  go()
  Object.assign(walk, { folders, isFed: wasFed })
}

function walkNode(node: PipelineNode | AndOr, walk: Walk): void {
  switch (node.type) {
    case 'AndOr': {
      const { isCertain } = walk
      let visited = walk.folders
      for (const [i, command] of node.commands.entries()) {
        // Only behind `&&` is it certain that `cd` did what it should.
        if (node.operators.slice(0, i).includes('||')) walk.folders = visited
        walkNode(command, walk)
        visited = joinFolders(visited, walk.folders)
        walk.isCertain &&= node.operators[i] === '&&' && hardlyFails(command)
      }
      walk.isCertain = isCertain
      walk.folders = visited
      return
    }
    case 'Pipeline': {
      const [only, ...others] = node.commands
      if (only && others.length === 0) {
        const { folders } = walk
        walkNode(only, walk)
        // `! cd a && b` runs b where `cd` failed.
        walk.folders = joinFolders(folders, walk.folders)
        return
      }
      for (const [i, command] of node.commands.entries())
        walkInside(walk, i > 0, () => walkNode(command, walk))
      return
    }
    case 'Subshell':
      return walkInside(walk, false, () => walkList(node.body, walk))
    case 'Redirected':
      walkInside(walk, node.redirects.some(givesInput), () => walkNode(node.command, walk))
      for (const redirect of node.redirects) checkRedirect(redirect, walk)
      return
    case 'Command':
      return checkCommand(node, walk)
    default:
      return refuse({
        type: 'parse_error',
        error: `Unsupported shell construct: "${node.type}". Only simple commands, pipelines, logical expressions (&&/||), and subshells are supported in Plan mode`,
      })
  }
}

/** Whoever puts these first makes no condition of them. */
const hardlyFails = (node: PipelineNode) =>
  node.type === 'Command' && /^(cd|echo)$/.test(node.name?.value ?? '')

const givesInput = (redirect: Redirection) =>
  redirect.type !== 'Redirect' ||
  (redirect.operator.startsWith('<') && redirect.target?.value !== '/dev/null')

/** They change at most how a program writes what it tells. */
const HOW_IT_TELLS = /^(NO_COLOR|FORCE_COLOR|CLICOLOR|COLUMNS|PYTHONUNBUFFERED)=\w*$/

/** `timeout 60 make` is `make`, which ends some time in any case. */
const isLimited = ([program, time, command]: readonly Word[]) =>
  program?.value === 'timeout' && /^\d+[smh]?$/.test(time?.value ?? '') && command !== undefined

/** `[ -f a ]` is `test -f a`. */
const nameTest = (words: string[]) =>
  words[0] === '[' && words.at(-1) === ']' ? ['test', ...words.slice(1, -1)] : words

/** Messages of several lines are given as `"$(cat <<'END' …)"`, which is no more than a text in quotes. */
function writeOutText<Item extends Command['suffix'][number] | Command['prefix'][number]>(
  item: Item,
): Item | Word {
  if (item.type !== 'Word' || item.parts?.length !== 1) return item
  const [part] = item.parts
  const [expansion, ...others] = part?.type === 'DoubleQuoted' ? part.parts : []
  if (expansion?.type !== 'CommandExpansion' || others.length > 0) return item
  const [line, ...lines] = expansion.script?.commands ?? []
  const command = line?.command
  if (command?.type !== 'Command' || line?.background || lines.length > 0) return item
  const [heredoc, ...words] = command.suffix
  const isPlain = command.name?.text === 'cat' && command.prefix.length + words.length === 0
  if (!isPlain || heredoc?.type !== 'HereDoc' || heredoc.operator !== '<<' || !heredoc.delimiter?.quoted)
    return item
  const value = heredoc.body.text.replace(/\n+$/, '')
  const text = `'${value.replaceAll("'", "'\\''")}'`
  return { ...item, text, value, parts: [{ type: 'SingleQuoted', text, value }] }
}

function checkCommand({ name, prefix, suffix }: Command, walk: Walk): void {
  const { consent } = walk
  let words: Word[] = name ? [name] : []
  if (name) checkWord(name)
  const settings: string[] = []
  let { isFed } = walk
  for (const given of [...prefix, ...suffix]) {
    const item = consent ? writeOutText(given) : given
    if (item.type === 'Assignment') {
      const { text, value, index } = item
      // Behind a command such as `export`, it stays.
      const isForCommand = name && !index && value.type === 'Word' && item.pos < name.pos
      if (!consent || !isForCommand) return refuseAssignment(text)
      checkWord(value)
      if (!HOW_IT_TELLS.test(text)) settings.push(text)
    } else if (item.type === 'Word') {
      checkWord(item, TAKES_STATUS.test(name?.value ?? ''))
      words.push(item)
    } else {
      checkRedirect(item, walk)
      isFed ||= givesInput(item)
    }
  }
  if (isLimited(words)) words = words.slice(2)
  // Without their quotes: "-delete" is -delete.
  const values = nameTest(words.map(({ value }) => value))
  const text = [...settings, ...words.map((word) => word.text)].join(' ')
  const { folders, isCertain } = walk
  if (!consent?.covers({ words: values, text, folders, isFed, isCertain })) {
    if (settings.length > 0) refuseAssignment(settings[0]!)
    checkArguments(words, values)
  }
  walk.commands.push(values)
  if (consent && /^(cd|chdir|pushd|popd)$/.test(values[0] ?? '')) enterFolder(words, walk)
}

function refuseAssignment(text: string): never {
  const explanation = `Environment variable assignment "${text}" modifies command behavior (e.g., PATH hijacking, LD_PRELOAD injection)`
  return refuse({ type: 'env_assignment', explanation })
}

function enterFolder([program, target, ...others]: readonly Word[], walk: Walk): void {
  const { text, value } = target ?? { text: '~', value: '~' }
  // A quoted `~` is a folder of that name.
  const isPlain = program?.value === 'cd' && others.length === 0 && !/^-|[*?[]/.test(value)
  if (!isPlain || (text !== value && /^~|\$/.test(value)))
    refuse({ type: 'parse_error', error: 'Only the shell knows to which folder it goes' })
  walk.folders = walk.folders.map((folder) => expandPath(value, folder))
}

function checkArguments(words: readonly Word[], values: readonly string[]): void {
  const command = values.join(' ')
  const program = values[0]?.toLowerCase() ?? ''
  // Awk would run the name of a file that stands where its program should.
  const explanation =
    getDangerousAwkReason(values) ??
    findDangerousArgument(
      values,
      words
        .slice(1)
        .filter((word) => mayStandForOption(word) || (isAwk(program) && word.parts?.some(isGlob)))
        .map(({ value }) => value),
    ) ??
    findShownSecrets(values) ??
    // A program whose name holds a blank would pass for another one with arguments.
    (/\s/.test(program) ? 'The name of the program contains a blank' : undefined)
  if (explanation) refuse({ type: 'unsafe_command', command, explanation })
}

function isGlob({ type }: WordPart): boolean {
  return type === 'Glob' || type === 'ExtendedGlob'
}

/** The names of files that a wildcard stands for may begin with a dash. */
function mayStandForOption({ value, parts = [] }: Word): boolean {
  const beginsWithDash = value.startsWith('-') && !/^--[\w-]+=/.test(value)
  return parts.some((part, i) => isGlob(part) && (i === 0 || beginsWithDash))
}

/** Whether a command failed is a number, which these only tell, compare or pass on. */
const TAKES_STATUS = /^(echo|test|\[|exit)$/
const STATUS = /^\$(\?|\{\?\}|\{PIPESTATUS\[[\d@*]\]\})$/

function checkWord({ text, parts = [] }: Word, takesStatus = false): void {
  for (const part of parts) checkPart(part, text, takesStatus)
  const unquoted =
    parts.length > 0 ? parts.flatMap((part) => (part.type === 'Literal' ? part.text : [])) : [text]
  if (unquoted.some((piece) => piece.includes('{')) && /,|\.\./.test(text)) refuseBraces(text)
}

function refuseBraces(word: string): never {
  const explanation = `Brace expansion makes several words of one (found in: ${word})`
  return refuse({ type: 'brace_expansion', explanation })
}

function checkPart(part: WordPart, word: string, takesStatus: boolean): void {
  switch (part.type) {
    case 'CommandExpansion': {
      const explanation = `Command substitution $(...) executes embedded commands (found in: ${word})`
      return refuse({ type: 'command_expansion', explanation })
    }
    case 'ProcessSubstitution': {
      const explanation = `Process substitution executes commands (found in: ${word})`
      return refuse({ type: 'process_substitution', explanation })
    }
    // The index of an array in an arithmetic one runs commands, too.
    case 'ArithmeticExpansion':
    case 'SimpleExpansion':
    case 'ParameterExpansion': {
      if (takesStatus && STATUS.test(part.text)) return
      const explanation = `Variable expansion \${...} makes command behavior dependent on environment state (found in: ${word})`
      return refuse({ type: 'parameter_expansion', explanation })
    }
    case 'BraceExpansion':
      return refuseBraces(word)
    case 'DoubleQuoted':
    case 'LocaleString':
    case 'Glob':
    case 'ExtendedGlob':
      for (const inner of part.parts ?? []) checkPart(inner, word, takesStatus)
      return
    default:
  }
}

const REDIRECT_EXPLANATIONS: Record<string, string> = {
  '>': 'overwrites file contents',
  '>>': 'appends to file',
  '>&': 'redirects file descriptors',
  '>|': 'forces overwrite (clobber)',
  '<<': 'here-document could inject arbitrary content',
}

/** Bash opens no file there, but a connection to the host that follows. */
const CONNECTION = /^\/dev\/(tcp|udp)\//

const WRITING_OPERATORS = ['>', '>>', '>|', '&>', '&>>']

function getRedirectExplanation(operator: string): string {
  return REDIRECT_EXPLANATIONS[operator] ?? `redirect operator "${operator}" modifies file I/O`
}

function checkRedirect(redirect: Redirection, { mayWrite, inputs }: Walk): void {
  const { operator: op } = redirect
  const explanation = getRedirectExplanation(op)
  if (redirect.type === 'HereDoc' || !redirect.target) return refuse({ type: 'redirect', op, explanation })
  const { target, descriptor } = redirect
  checkWord(target)
  const { value, parts = [] } = target
  // `{PATH}<file` sets a variable.
  if (descriptor?.type !== 'FileDescriptorVariable') {
    if (op === '<') inputs.push(value)
    if (value === '/dev/null' || (op === '<' && !CONNECTION.test(value) && !showsProcesses(value))) return
    if ((op === '<&' || op === '>&') && /^\d+$/.test(value)) return
    const isPlain = value.startsWith('/') && !parts.some(isGlob)
    if (WRITING_OPERATORS.includes(op) && isPlain && mayWrite?.(value)) return
  }
  const isWrite = WRITING_OPERATORS.includes(op)
  refuse({ type: 'redirect', op, ...(isWrite && { target: value }), explanation })
}
