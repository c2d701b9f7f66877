import { escapePattern } from '@lumet/core/escape-pattern'
import { listChoices } from './command-folders'
import { ANY, takeAll, toExpression, type FileChoice } from './file-choice'

/** What a command takes of folders, each named as in the line. */
export interface FilesBelow {
  folders: string[]
  seesHidden: boolean
  choice: FileChoice
  /** Only of those that git names when it is asked this. */
  namedByGit?: readonly string[]
  /** To where no rule holds. */
  isCopy?: boolean
  /** The files are changed, whether or not they are read. */
  isChange?: boolean
}

/** One folder of a command's, with what it takes there. */
export interface Search extends Omit<FilesBelow, 'folders'> {
  folder: string
  /** What stands before the rest of each path as the command sees it. */
  prefix: string
  /** A folder that is taken brings all that lies in it. */
  takesFolders?: boolean
}

export const EVERYTHING: Search = { folder: '/', prefix: '/', seesHidden: true, choice: takeAll() }

const HIDDEN = /(^|\/)\./

export function listSearches(
  { folders, choice, ...below }: FilesBelow,
  toPath: (name: string) => string,
): Search[] {
  return folders.flatMap(listChoices).map((name) => {
    // What the shell puts in place of `$(ls *.ts)` is listed by itself.
    const [, prefix = '', pattern] = /^([^*?$`]*\/)?([^/$`]*[*?][^$`]*)$/.exec(name) ?? []
    if (!pattern) return { ...below, folder: toPath(name), prefix: name.replace(/\/?$/, '/'), choice }
    // The shell names each that fits, but no hidden ones.
    const hidden = pattern.startsWith('.') ? [] : [new RegExp(`^${escapePattern(prefix)}\\.`)]
    const named = {
      ...choice,
      wanted: [...choice.wanted, [toExpression(name, { start: true }) ?? ANY]],
      unwanted: [...choice.unwanted, ...hidden],
      depth: choice.depth + pattern.replace(/\/$/, '').split('/').length,
    }
    return { ...below, folder: toPath(prefix || '.'), prefix, choice: named }
  })
}

/** Whether the search takes a file that is named from its folder. */
export function isTaken({ prefix, seesHidden, choice, takesFolders }: Search, file: string): boolean {
  const names = file.split(/[\\/]/)
  const path = names.join('/')
  if (!seesHidden && HIDDEN.test(path)) return false
  if (choice.unwanted.some((expression) => expression.test(prefix + path))) return false
  const isFitting = (count: number) => {
    const start = prefix + names.slice(0, count).join('/')
    return (
      count <= choice.depth &&
      choice.wanted.every((list) => list.some((expression) => expression.test(start)))
    )
  }
  return (
    isFitting(names.length) ||
    (!!takesFolders && !choice.isFilesOnly && names.some((_, count) => isFitting(count)))
  )
}
