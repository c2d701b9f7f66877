/*
 * Tells from the words of one command which folders it copies, moves or packs, and what its
 * filters leave out. `git archive` is settled first, by the paths behind its revision; a command
 * that fits no pattern gives undefined.
 */
import { readFilters, REVISION, takeFromGit } from './file-filters'
import type { FilesBelow } from './file-search'

/** Programs that take a folder with all that lies below to where no rule holds. The last word says where. */
const COPYING = /^((cp|rsync|scp) (.* )?(-\w*[aRr]|--(rec|arc))|mv )/
const PACKING = /^(tar (-?\w*c|.* -\w*c|.*--create)|zip (.* )?-\w*r)/

export function findCopy(line: readonly string[]): FilesBelow | undefined {
  const text = line.join(' ')
  const isCopying = COPYING.test(text)
  if (/^git archive /.test(text)) {
    const state = line.findIndex((word) => REVISION.test(word))
    const named = line.filter((word, i) => i > state && !word.startsWith('-') && line[i - 1] !== '-o')
    return { ...takeFromGit(named), seesHidden: false, isCopy: true }
  }
  if (!isCopying && !PACKING.test(text)) return undefined
  const start = line[0] === 'zip' ? line.indexOf('-x') : -1
  // Behind `-x`, zip takes a whole list, so each word there gets its own option: `-x c d` becomes
  // `-x --exclude c --exclude d`.
  const words = line.flatMap((word, i) => (start > 0 && i > start ? ['--exclude', word] : word))
  const { rest, ...choice } = readFilters(words.slice(1), false)
  const named = rest.filter((word) => !word.startsWith('-'))
  return { folders: isCopying ? named.slice(0, -1) : named, seesHidden: true, choice, isCopy: true }
}
