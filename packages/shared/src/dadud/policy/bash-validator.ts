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
    walkNode(command, walk)
  }
}

function walkNode(node: PipelineNode | AndOr, walk: Walk): void {
  switch (node.type) {
    case 'AndOr':
    case 'Pipeline':
      for (const command of node.commands) walkNode(command, walk)
      return
    case 'Subshell':
      return walkList(node.body, walk)
    case 'Redirected':
      walkNode(node.command, walk)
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

function checkCommand({ name, prefix, suffix }: Command, walk: Walk): void {
  const words: Word[] = name ? [name] : []
  if (name) checkWord(name)
  for (const item of [...prefix, ...suffix]) {
    if (item.type === 'Assignment') {
      const explanation = `Environment variable assignment "${item.text}" modifies command behavior (e.g., PATH hijacking, LD_PRELOAD injection)`
      refuse({ type: 'env_assignment', explanation })
    }
    if (item.type !== 'Word') {
      checkRedirect(item, walk)
      continue
    }
    checkWord(item)
    words.push(item)
  }
  // Without their quotes: "-delete" is -delete.
  const values = words.map(({ value }) => value)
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
  walk.commands.push(values)
}

function isGlob({ type }: WordPart): boolean {
  return type === 'Glob' || type === 'ExtendedGlob'
}

/** The names of files that a wildcard stands for may begin with a dash. */
function mayStandForOption({ value, parts = [] }: Word): boolean {
  const beginsWithDash = value.startsWith('-') && !/^--[\w-]+=/.test(value)
  return parts.some((part, i) => isGlob(part) && (i === 0 || beginsWithDash))
}

function checkWord({ text, parts = [] }: Word): void {
  for (const part of parts) checkPart(part, text)
  const unquoted =
    parts.length > 0 ? parts.flatMap((part) => (part.type === 'Literal' ? part.text : [])) : [text]
  if (unquoted.some((piece) => piece.includes('{')) && /,|\.\./.test(text)) refuseBraces(text)
}

function refuseBraces(word: string): never {
  const explanation = `Brace expansion makes several words of one (found in: ${word})`
  return refuse({ type: 'brace_expansion', explanation })
}

function checkPart(part: WordPart, word: string): void {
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
      const explanation = `Variable expansion \${...} makes command behavior dependent on environment state (found in: ${word})`
      return refuse({ type: 'parameter_expansion', explanation })
    }
    case 'BraceExpansion':
      return refuseBraces(word)
    case 'DoubleQuoted':
    case 'LocaleString':
    case 'Glob':
    case 'ExtendedGlob':
      for (const inner of part.parts ?? []) checkPart(inner, word)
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
