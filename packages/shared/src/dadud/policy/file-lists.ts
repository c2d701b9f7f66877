import { takeAll, type FileChoice } from './file-choice'
import { readFilters, readFindTests } from './file-filters'
import type { FilesBelow } from './file-search'
import { findNamesQuestion } from './git-reading'
import { SEES_HIDDEN } from './folder-readers'

/** What `find` and others only list, for other commands to read. */
export function findListing([name = '', ...words]: readonly string[]): FilesBelow | undefined {
  if (name === 'find') {
    const start = words.findIndex((word) => !/^-([HLP]|O\d)$/.test(word))
    const named = start < 0 ? [] : words.slice(start)
    const end = named.findIndex((word) => /^[-(!]/.test(word))
    const folders = end < 0 ? named : named.slice(0, end)
    const choice = readFindTests(end < 0 ? [] : named.slice(end))
    return { folders: folders.length > 0 ? folders : ['.'], seesHidden: true, choice }
  }
  const namedByGit = name === 'git' ? findNamesQuestion(words) : undefined
  if (namedByGit) return { folders: ['.'], seesHidden: true, choice: takeAll(), namedByGit }
  const isRipgrep = name === 'rg' && words.includes('--files')
  if (!isRipgrep && name !== 'ls') return undefined
  const { rest, ...choice } = readFilters(words, isRipgrep)
  const folders = rest.filter((word) => !word.startsWith('-'))
  const isGlob = isRipgrep && choice.wanted.length > 0
  const seesHidden = isGlob || words.some((word) => (isRipgrep ? SEES_HIDDEN : /^-\w*[aA]/).test(word))
  const depth = isRipgrep ? Infinity : 1
  return { folders: folders.length > 0 ? folders : ['.'], seesHidden, choice: { ...choice, depth } }
}

/** Such an expression is the same to `grep` and here, and takes no time. */
const PLAIN_EXPRESSION = /^(\\[.|]|\$(?=$|\\?\|)|[\w\s/.|^-]|\((\\\.|[\w/.|-])*\))+$/

/** What `grep` and `wc`, between a list and its reader, leave of the names. */
export function findNameFilter([name = '', ...words]: readonly string[]): FileChoice | undefined {
  const named = words.filter((word) => !word.startsWith('-'))
  if (name === 'wc' && named.length === 0) return { ...takeAll(), wanted: [[]] }
  const isPattern = (word: string) => named.length === 1 || words[words.indexOf(word) - 1] === '-e'
  const pattern = named.join('\\|')
  if (!/^([ef]?grep|rg)$/.test(name) || !named.every(isPattern) || !PLAIN_EXPRESSION.test(pattern))
    return undefined
  const isUnwanted = words.some((word) => /^(-\w*v|--invert)/.test(word))
  const isExact = isUnwanted && !words.some((word) => /^(-\w*i|--ignore)/.test(word))
  const expression = new RegExp(pattern.replaceAll('\\|', '|'), isExact ? '' : 'i')
  return isUnwanted
    ? { ...takeAll(), unwanted: [expression], leavingOut: named }
    : { ...takeAll(), wanted: [[expression]] }
}

/** They tell no more of a file than its name and size, only change it, or leave it to others. */
const SHOWS_NO_TEXT =
  /^(ls|stat|file|du|wc|\w+sum|echo|printf|basename|dirname|realpath|readlink|test|\[|cd|read|export|local|exit|return|sleep|mkdir|rm|touch|chmod|chown|git|find)$/

/** Their first word is no file, unless an option brings what it would say. */
const PROGRAM_FIRST = /^([ef]?grep|rg|sed|g?awk|jq|perl)$/
const PROGRAM_OPTION = /^-[ef]$/

/** Behind these stands a value. */
const VALUE_OPTION = /^-[ABCFefmv]$/

/** What only the shell knows, or the program that runs the command. */
const NAMED_LATER = /\$(?!\{?(HOME|PWD)\b)|`|^\S*\{\}/

export const mayPrint = ([name = '']: readonly string[]) => !SHOWS_NO_TEXT.test(name)

/** Whether a command is given files that are not named in the line. */
export function takesListed([name = '', ...words]: readonly string[]): boolean {
  const named = words.filter((word) => !word.startsWith('-'))
  const values = words.filter((word) => VALUE_OPTION.test(word))
  const start = values.some((word) => PROGRAM_OPTION.test(word)) ? values.length : values.length + 1
  return named.slice(PROGRAM_FIRST.test(name) ? start : 0).some((word) => NAMED_LATER.test(word))
}
