import { existsSync } from 'node:fs'
import {
  forEachChild,
  parse,
  type AndOr,
  type Command,
  type SyntaxNode,
  type Word,
  type WordPart,
} from 'unbash'
import { listWorkFolders, toPath } from './command-folders'
import { LEFT_OUT } from './file-filters'
import { followReading, RUNS_COMMAND } from './file-reading'
import type { Search } from './file-search'
import type { GitReading, KeptByGit } from './git-questions'
import { findGitReading, findStaging } from './git-reading'
import { fillVariables } from './line-variables'
import {
  ELSEWHERE,
  ENTERS_FOLDER,
  findGitCommand,
  findStarted,
  INTERPRETERS,
  isChanging,
  JOINING,
  listChanged,
  LATE_STARTERS,
  SHELLS,
  putOptionsFirst,
  STARTERS,
  TAKES_LATE_OPTIONS,
  toBaseName,
  XARGS_FLAGS,
} from './program-kinds'

/** What a line of the shell starts, each command also by its mere name and without its quotes. */
export interface StartedCommands {
  certain: Set<string>
  /** What may be started: by a program that may take its arguments for a command, or a shell that reads them. */
  possible: Set<string>
  /** Whether it also starts what only the shell knows, such as `$TOOL`. */
  hasUnknown: boolean
  /** Every word, any of which may name a file. */
  words: Set<string>
  /** Those in which the shell puts the names of files in place of wildcards. */
  wildcards: Set<string>
  /** What it reads or copies with all that lies below. */
  searched: readonly Search[]
  keptByGit: readonly KeptByGit[]
  /** Those that name what the line surely changes. */
  changed: Set<string>
  /** Each in which it may work; known where it is told in which it begins. */
  folders: Set<string>
}

type Kind = 'certain' | 'possible'

/** In the programs that stand in a line. */
const QUOTED = /(["'])([^"'\n]+)\1/g

/** Among them are the files that a program names. */
export const listQuoted = (program: string): string[] =>
  [...program.matchAll(QUOTED)].map(([, , text]) => text!)

/** Such as `-` and `$DIR`, which may lead back to where the line was. */
const ONLY_SHELL_KNOWS = /^~?[-+]|[$`*?[{]/

/** Shells within the line: the rest of it does not follow their `cd`. */
const INNER_SHELL = /^(Subshell|Coproc|CommandExpansion|ProcessSubstitution)$/

/** A command may begin at any of so many words, and start so many others; nobody needs more. */
const MOST_BEGINNINGS = 100

/** PowerShell starts what a variable names only behind these signs; a line may else begin with one that it sets. */
const CALLED_VARIABLE = /(^|[;|{(\n])\s*[&.]\s*["']?\$/

/** Whether the end of the program's name stands there as it is. */
function isNamed({ parts = [] }: Word): boolean {
  const pieces = parts.flatMap((part): readonly WordPart[] =>
    part.type === 'DoubleQuoted' ? part.parts : [part],
  )
  const last = pieces.findLastIndex((part) => !('value' in part) || part.type === 'Glob')
  return last < 0 || pieces.slice(last + 1).some((part) => 'value' in part && part.value.includes('/'))
}

/** As it stands in the line, with its redirections. */
function writeOut({ name, suffix }: Command): string {
  const pieces = [name, ...suffix].map((piece) => {
    if (!piece || piece.type === 'HereDoc') return ''
    return 'text' in piece ? piece.text : `${piece.operator} ${piece.target?.text ?? ''}`
  })
  return pieces.join(' ').trim()
}

/** Unless another command hears them, the words of these are only told or looked up. */
const OPENS_NONE = /^(echo|test|\[)$/

const isText = (word: string) => /[\s;&|]/.test(word)

const canEnter = (folder: string) => existsSync(`${folder}/.`)

const joinFolders = (...lists: (readonly string[])[]) => [...new Set(lists.flat())].slice(0, MOST_BEGINNINGS)

/** Where `cd` did not find its folder, the line is still where it was. */
const addMissed = (before: readonly string[], places: readonly string[]) =>
  places.every(canEnter) ? places : joinFolders(before, places)

export function listStartedCommands(line: string, folder?: string): StartedCommands {
  const isPowerShell = process.platform === 'win32'
  const reading = followReading()
  const keptByGit = new Map<string, KeptByGit>()
  const staged: KeptByGit[] = []
  const found: Omit<StartedCommands, 'searched' | 'keptByGit'> = {
    certain: new Set(),
    possible: new Set(),
    hasUnknown: false,
    words: new Set(),
    wildcards: new Set(),
    changed: new Set(),
    folders: new Set(folder === undefined ? [] : [folder]),
  }
  const known = new Set<string>()
  /** Each folder in which the next command may run. */
  let places: readonly string[] = [...found.folders]
  /** Those that another command writes to, and whether this is one. */
  const piped = new Set<SyntaxNode>()
  const heard = new Set<SyntaxNode>()
  let hasInput = false
  /** Whether what a command prints goes to another. */
  let isHeard = false
  let isToldNames = false
  let isInPart = false
  /** Words that only say what a search leaves out. */
  let leavingOut: string[] = []
  const unread = new Set<SyntaxNode>()
  /** In a container or on a server are other files. */
  let isElsewhere = false

  /** Where the name leads from there, as far as one can guess: a rule that forbids something must not miss it. */
  const guessFolders = (from: readonly string[], name: string) => {
    if (from.length >= MOST_BEGINNINGS) return from
    const folders = from.map((place) => toPath(name, place))
    for (const path of folders) if (found.folders.size < MOST_BEGINNINGS) found.folders.add(path)
    return ONLY_SHELL_KNOWS.test(name) ? addMissed([...found.folders], folders) : folders
  }

  const addKeptByGit = (reading: GitReading, folders: readonly string[]) => {
    const { question, from = ['.'] } = reading
    for (const folder of folders.flatMap((place) => from.map((name) => toPath(name, place))))
      if (keptByGit.size < MOST_BEGINNINGS)
        keptByGit.set(JSON.stringify([folder, question]), { ...reading, folder })
  }

  const addQuotedNames = ({ redirects }: Command, words: readonly string[]) => {
    const programs = redirects.flatMap((each) => (each.type === 'HereDoc' ? each.body.text : []))
    for (const text of [...words, ...programs]) for (const name of listQuoted(text)) found.words.add(name)
  }

  const addPossible = (words: readonly string[]) => {
    for (const [i, word] of words.slice(0, MOST_BEGINNINGS).entries()) {
      found.possible.add([toBaseName(word), ...words.slice(i + 1)].join(' '))
      if (isText(word)) readLine(word, 'possible')
    }
  }

  /** Gives whether the command may take lines of a shell from its input. */
  const readWords = ([program = '', ...words]: readonly string[], kind: Kind, depth = 0): boolean => {
    if (depth > MOST_BEGINNINGS) return (found.hasUnknown = true)
    const name = toBaseName(program)
    found[kind].add([name, ...words].join(' '))
    // Behind its command, `-C` tells git how much to show.
    const commandStart = name === 'git' ? findGitCommand(words) : undefined
    const command = [name, ...words.slice(commandStart)]
    found[kind].add(command.join(' '))
    if (TAKES_LATE_OPTIONS.test(name)) found[kind].add(putOptionsFirst(command).join(' '))
    const inside = listWorkFolders(words.slice(0, commandStart)).reduce(guessFolders, places)
    if (ENTERS_FOLDER.test(name)) {
      const target = words.filter((word) => !/^-./.test(word)).join(' ')
      places = guessFolders(places, target || (name === 'cd' ? '~' : '-'))
    }
    const mark = name === 'xargs' ? /(?:^| )-I ?(\S+)/.exec(words.join(' '))?.[1] : undefined
    isToldNames ||= name === 'xargs' && mark === undefined
    const isChange = isChanging(command)
    if (isChange) for (const word of listChanged(command)) found.changed.add(word)

    const isShell = SHELLS.test(name)
    const isStarter = STARTERS.test(name)
    if (!isElsewhere && kind === 'certain') {
      const folders = /^(git|tar)$/.test(name) ? inside : places
      const place = { folders, hasInput, isHeard, isToldNames, isStarter: isShell || isStarter, isChange }
      leavingOut.push(...reading.readCommand(command, place))
      if (OPENS_NONE.test(name) && !isHeard) leavingOut.push(...words)
      if (name === 'git') leavingOut.push(...command.filter((word) => LEFT_OUT.test(word)))
      const keeping = findGitReading(command, isToldNames)
      if (keeping) addKeptByGit(keeping, inside)
      if (keeping && !keeping.isChange) for (const one of staged) addKeptByGit(one, [one.folder])
      const staging = findStaging(command)
      if (staging) staged.push(...inside.map((folder) => ({ ...staging, folder })))
    }
    const isLateStarter =
      LATE_STARTERS.test(name) || words.slice(0, 2).some((word) => /^(exec|run)$/.test(word))
    if (!isShell && !isStarter && !isLateStarter) return false
    const textOption = words.findIndex((word) => /^(-\w*c|--command)$/.test(word))
    const outside = isElsewhere
    isElsewhere ||= [program, ...words.slice(0, Math.max(textOption, 0))].some((word) =>
      ELSEWHERE.test(toBaseName(word)),
    )
    if (textOption >= 0) readLine(words[textOption + 1] ?? '', kind)
    isElsewhere = outside
    if (isShell) return textOption < 0
    if (isLateStarter) addPossible(words)
    // `command -v` only looks for a program.
    if (!isStarter || (name === 'command' && /^-[vV]/.test(words[0] ?? ''))) return isLateStarter
    const start = findStarted(name, words)
    // Other marks may stand in the command's own name.
    const isSign = mark !== undefined && /^\W+$/.test(mark)
    const rest = words.slice(start).map((word) => (isSign ? word.replaceAll(mark, '{}') : word))
    if (rest.length === 0) return false
    // The first may as well be the value of the option before it.
    if (words[start - 1]?.startsWith('-') && !(name === 'xargs' && XARGS_FLAGS.test(words[start - 1]!)))
      addPossible(rest.slice(1))
    if (JOINING.test(name) || isText(rest[0]!)) readLine(rest.join(' '), kind)
    return readWords(rest, kind, depth + 1)
  }

  const readLine = (source: string, kind: Kind) => {
    const key = JSON.stringify([kind, isElsewhere, places, source])
    if (known.has(key)) return
    known.add(key)
    const start = places
    /** What a pipe may lead to a shell. */
    let texts: string[] = []
    let isInputRun = false
    const visitCommand = (command: Command, name: Word) => {
      const before = [leavingOut, isToldNames] as const
      leavingOut = []
      isToldNames = false
      readCommand(command, name)
      for (const word of leavingOut) {
        const last = command.args.findLast(
          (arg) => arg.type === 'Word' && arg.value === word && !unread.has(arg),
        )
        if (last) unread.add(last)
      }
      ;[leavingOut, isToldNames] = before
    }
    const readCommand = (command: Command, name: Word) => {
      found[kind].add(writeOut(command))
      found.hasUnknown ||= !isPowerShell && !isNamed(name)
      const words = [name, ...command.args].map((word) => (word.type === 'Word' ? word.value : word.text))
      // For `echo rm a | sh`, where no word is a line by itself.
      if (words[0] === 'echo' && words.length > 2) texts.push(words.slice(1).join(' '))
      for (const [i, word] of words.entries())
        if (RUNS_COMMAND.test(word)) readWords(words.slice(i + 1), kind)
      if (words.some((word) => INTERPRETERS.test(toBaseName(word)))) addQuotedNames(command, words)
      hasInput = piped.has(command)
      if (!readWords(words, kind)) return
      isInputRun = true
      for (const redirect of command.redirects) {
        if (redirect.type === 'HereDoc') readLine(redirect.body.text, kind)
        if (redirect.type === 'HereString') readLine(redirect.target?.value ?? '', kind)
      }
    }
    const visitPart = (node: SyntaxNode) => {
      isInPart = true
      reading.startPart()
      visit(node)
      isInPart = false
      reading.endPart()
    }
    const visit = (node: SyntaxNode) => {
      if (!isInPart && !/^(Script|Statement|AndOr)$/.test(node.type)) return visitPart(node)
      const before = places
      const wasHeard = isHeard
      isHeard ||= /^(Command|Process)(Expansion|Substitution)$/.test(node.type) || heard.has(node)
      if (node.type === 'AndOr') visitAndOr(node)
      else visitNode(node)
      isHeard = wasHeard
      if (INNER_SHELL.test(node.type) || (node.type === 'Statement' && node.background)) places = before
      // The lines of a condition or loop may not run.
      else if (node.type === 'CompoundList') places = joinFolders(before, places)
      else if (/^(Statement|Pipeline)$/.test(node.type)) places = addMissed(before, places)
    }
    /** Behind `||`, nobody knows which of the commands before it ran. */
    const visitAndOr = ({ commands, operators }: AndOr) => {
      const before = places
      let visited: readonly string[] = []
      let isCertain = true
      for (const [i, command] of commands.entries()) {
        visit(command)
        visited = joinFolders(visited, places)
        isCertain &&= operators[i] !== '||'
        if (!isCertain) places = addMissed(before, visited)
      }
      places = visited
    }
    const visitNode = (node: SyntaxNode) => {
      if (node.type === 'Word' && !unread.has(node)) found.words.add(node.value)
      if (node.type === 'Word' && !isPowerShell && node.parts?.some(({ type }) => type === 'Glob'))
        found.wildcards.add(node.value)
      if (node.type === 'Redirect' && node.target && node.operator.includes('>'))
        found.changed.add(node.target.value)
      if (node.type === 'Word' && isText(node.value)) texts.push(node.value)
      if (node.type === 'HereDocBody') texts.push(node.text)
      if (node.type === 'Command' && node.name) visitCommand(node, node.name)
      if (node.type !== 'Pipeline') return forEachChild(node, visit)
      for (const command of node.commands.slice(1)) piped.add(command)
      for (const command of node.commands.slice(0, -1)) heard.add(command)
      const outer = texts
      texts = []
      isInputRun = false
      const before = places
      const endPipe = reading.startPipe()
      for (const command of node.commands) {
        visit(command)
        if (node.commands.length > 1) places = before
      }
      endPipe()
      if (isInputRun) for (const text of texts) readLine(text, 'possible')
      texts = [...outer, ...texts]
    }
    found.hasUnknown ||= isPowerShell && CALLED_VARIABLE.test(source)
    // There, a backslash is a part of a path, also before a semicolon.
    const script = parse(isPowerShell ? source.replaceAll('\\', '/') : source)
    visit(script)
    // Broken for this one, it may still be a whole line to another shell.
    if (script.errors?.length)
      for (const part of source.split(/[;&|(){}\n]+/)) readWords(part.trim().split(/\s+/), kind)
    places = start
  }

  for (const one of isPowerShell ? [line] : fillVariables(line)) readLine(one, 'certain')
  return { ...found, searched: reading.listSearches(), keptByGit: [...keptByGit.values()] }
}
