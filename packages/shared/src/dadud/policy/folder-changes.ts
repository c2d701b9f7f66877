import { takeAll } from './file-choice'
import type { FilesBelow } from './file-search'

/** They change a folder with all that lies below. */
const CHANGING = /^(rm (.* )?-(\w*[rR]|-rec)|mv |ch(mod|own|grp) (.* )?-(\w*R|-rec))/

/** What others have written is put there anew at any time. */
const REBUILT = /(^|\/)(node_modules|\.venv)\/*$/

export function findChangedFolders(command: readonly string[]): FilesBelow | undefined {
  const line = command[0] === 'git' ? command.slice(1) : command
  if (!CHANGING.test(line.join(' '))) return undefined
  const [program, ...words] = line
  const named = words.filter((word) => !word.startsWith('-') && !REBUILT.test(word))
  const folders = program === 'mv' ? named.slice(0, -1) : named
  return { folders, seesHidden: true, choice: takeAll(), isChange: true }
}
