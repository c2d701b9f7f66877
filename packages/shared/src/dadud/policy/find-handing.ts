import { escapePattern } from '@lumet/core/escape-pattern'
import { findFolderReader } from './folder-readers'

/** A folder from which `find` hands files to a program that may print them. */
export interface Handing {
  folder: string
  /** What stands before the rest of each path as `find` sees it. */
  prefix: string
  /** As `-maxdepth` counts, of what lies right in the folder: less where the shell names each to begin with. */
  firstDepth: number
  /** What chooses among the files, and does something with them. */
  expression: readonly string[]
}

const RUNS = /^-(exec|ok)(dir)?$/
const PRINTS = /^-print/
const ALL_OF_FOLDER = /(^|\/)\*\/?$/

/** They tell no more of a file than its name and size, or only change it. */
const SHOWS_NO_TEXT =
  /^(.*\/)?(ls|stat|du|wc|echo|printf|basename|dirname|realpath|test|\[|rm|touch|chmod|chown)$/

/** Given a folder, these print nothing. */
const READS_FILES_ONLY = /^(.*\/)?(cat|head|tail|less|more|sed|g?awk|xxd|od|strings|[ef]?grep)$/

function mayPrint(command: readonly string[], isFolder: boolean): boolean {
  const [program = ''] = command
  if (SHOWS_NO_TEXT.test(program)) return false
  const staysOut = READS_FILES_ONLY.test(program) && !command.some((word) => word.includes('{}/'))
  return !isFolder || !staysOut || findFolderReader(command) !== undefined
}

/** `listReaders`: the commands to which `xargs` hands the files that are listed. */
export function findHandings(words: readonly string[], listReaders: readonly string[][]): Handing[] {
  const start = words.findIndex((word) => !/^-([HLP]|O\d)$/.test(word))
  const named = start < 0 ? [] : words.slice(start)
  const end = named.findIndex((word) => /^[-(!]/.test(word))
  const folders = end < 0 ? named : named.slice(0, end)
  const tests = end < 0 ? [] : named.slice(end)
  if (listReaders.length === 0 && !tests.some((word) => RUNS.test(word))) return []
  const run = listReaders.flatMap((command) => ['-exec', ...command, ';'])
  const expression = tests.some((word) => PRINTS.test(word))
    ? tests.flatMap((word) => (PRINTS.test(word) ? run : word))
    : ['(', ...tests, ')', ...run]
  return (folders.length > 0 ? folders : ['.']).map((folder) => {
    const isEach = ALL_OF_FOLDER.test(folder)
    return {
      folder: folder.replace(ALL_OF_FOLDER, '$1.'),
      prefix: isEach ? folder.replace(/\*\/?$/, '') : folder.replace(/\/?$/, '/'),
      firstDepth: isEach ? 0 : 1,
      expression,
    }
  })
}

/** What may come of a test: often, only `find` knows. */
interface Outcome {
  yes: boolean
  no: boolean
}

const UNKNOWN: Outcome = { yes: true, no: true }
const known = (yes: boolean): Outcome => ({ yes, no: !yes })

/** A file by this name stands for any that lies there or further down. */
export const ANY_FILE = '*'

function matchGlob(pattern: string, text: string, flags: string): Outcome {
  if (/[\\$`]|\[(?!\w+\])/.test(pattern) || pattern.split('*').length > 5) return UNKNOWN
  const source = escapePattern(pattern)
    .replaceAll('\\*', '.*')
    .replaceAll('\\?', '.')
    .replace(/\\\[(\w+)\\\]/g, '[$1]')
  const isMatch = new RegExp(`^${source}$`, `s${flags}`).test(text)
  const isSure = !text.endsWith(ANY_FILE) || (isMatch && pattern.endsWith('*') && text !== ANY_FILE)
  return isSure ? known(isMatch) : UNKNOWN
}

/** Whether the expression may hand this path on, and whether it surely keeps `find` out of it. */
function judge(words: readonly string[], path: string, depth: number, isFolder: boolean) {
  const found = { isHanded: false, isPruned: false }
  let at = 0
  /** `reached.yes`: `find` may come to this part; `reached.no`: it may not. */
  const readOne = (reached: Outcome): Outcome => {
    const word = words[at++]
    if (word === '(') {
      const inner = readAny(reached)
      at++
      return inner
    }
    if (word === '!' || word === '-not') {
      const { yes, no } = readOne(reached)
      return { yes: no, no: yes }
    }
    if (word === '-prune') {
      found.isPruned ||= !reached.no
      return known(true)
    }
    if (word === '-maxdepth') return known(!(depth > Number(words[at++])))
    if (word === '-type' && /^[df]$/.test(words[at] ?? ''))
      return words[at++] === 'd' ? known(isFolder) : isFolder ? known(false) : UNKNOWN
    if (word && RUNS.test(word)) {
      const start = at
      while (at < words.length && words[at] !== ';' && !(words[at] === '+' && words[at - 1] === '{}')) at++
      found.isHanded ||= reached.yes && mayPrint(words.slice(start, at++), isFolder)
      return UNKNOWN
    }
    const [, ignoresCase = '', kind] = /^-(i)?(name|path|wholename)$/.exec(word ?? '') ?? []
    if (!kind) return UNKNOWN
    const text = kind === 'name' ? path.replace(/^.*\//s, '') : path
    return matchGlob(words[at++] ?? '', text, ignoresCase)
  }
  const readAll = (reached: Outcome): Outcome => {
    let all = known(true)
    while (at < words.length && !/^(\)|,|-o|-or)$/.test(words[at]!)) {
      if (/^-a(nd)?$/.test(words[at]!)) at++
      const next = readOne({ yes: reached.yes && all.yes, no: reached.no || all.no })
      all = { yes: all.yes && next.yes, no: all.no || next.no }
    }
    return all
  }
  const readAny = (reached: Outcome): Outcome => {
    let any = readAll(reached)
    while (at < words.length && words[at] !== ')') {
      const isNewStart = words[at++] === ','
      const next = readAll(isNewStart ? reached : { yes: reached.yes && any.no, no: reached.no || any.yes })
      any = isNewStart ? next : { yes: any.yes || next.yes, no: any.no && next.no }
    }
    return any
  }
  readAny(known(true))
  // From below, `find` has been in the folder before.
  if (words.some((word) => /^-(d|depth|delete)$/.test(word))) found.isPruned = false
  return found
}

/** Whether one of the files, each named from the folder, may be handed to the program, or a folder that holds it. */
export function handsOn({ prefix, firstDepth, expression }: Handing, files: readonly string[]): boolean {
  const folders = new Map<string, ReturnType<typeof judge>>()
  return files.some((file) => {
    const parts = file.split(/[\\/]/)
    for (let count = 1 - firstDepth; count < parts.length; count++) {
      const path = (prefix + parts.slice(0, count).join('/')).replace(/(?<=.)\/$/, '')
      const judged = folders.get(path) ?? judge(expression, path, count - 1 + firstDepth, true)
      folders.set(path, judged)
      if (judged.isHanded) return true
      if (judged.isPruned) return false
    }
    return judge(expression, prefix + parts.join('/'), parts.length - 1 + firstDepth, false).isHanded
  })
}
