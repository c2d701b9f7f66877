import { existsSync } from 'node:fs'
import { delimiter, dirname, join } from 'node:path'
import { readRegularFileSync } from '../../utils/regular-files'
import type { Folders } from './command-folders'

/** In which asdf and mise look for a project's versions, also further up. */
const VERSION_FILES = [
  '.tool-versions',
  ...['', '.'].flatMap((dot) =>
    ['mise.toml', 'mise.local.toml', 'mise/config.toml'].map((name) => dot + name),
  ),
  '.config/mise.toml',
  '.config/mise/config.toml',
]

/**
 * Some backslashes spell it in another way. Many projects have `_.path` lead to their `node_modules/.bin`, which mise does
 * only for files that the user trusts.
 */
const NAMES_PATH = /(?<!_\.)\bpath\b["']?\s*[:=]|\\([uUx]|\s*$)/m

/**
 * Whether a command such as `node --version` could start a program that the project brings along: in place of a version,
 * `path:` names any folder.
 */
export function runsProjectPrograms(commands: readonly string[][], folders: Folders): boolean {
  const shims = (process.env.PATH ?? '').split(delimiter).filter((folder) => /[\\/]shims$/.test(folder))
  const isShim = ([program]: string[]) =>
    !!program && shims.some((folder) => existsSync(join(folder, program)))
  return commands.some(isShim) && [...folders].some(namesPrograms)
}

function namesPrograms(folder: string): boolean {
  const parent = dirname(folder)
  return (
    VERSION_FILES.some((name) => namesPath(join(folder, name))) ||
    (parent !== folder && namesPrograms(parent))
  )
}

function namesPath(file: string): boolean {
  if (!existsSync(file)) return false
  try {
    return NAMES_PATH.test(readRegularFileSync(file).toString())
  } catch {
    return true
  }
}
