import { getOrvanConfigDir } from '@lumet/shared/utils/orvan-config-dir'
import { isPathInsideOrEqual } from '@lumet/shared/utils/paths'
import { loadStoredJson, replaceStoredJson } from '@lumet/shared/utils/stored-json'
import { existsSync } from 'node:fs'
import { homedir } from 'node:os'
import { join, relative, resolve } from 'node:path'

// A copied home folder brings rules that name the one before. Which that was stands in a file of its own: the settings
// are their user's, who may keep them elsewhere behind a link.

const getPath = () => join(getOrvanConfigDir(), 'known-homes.json')

const isList = (value: unknown): value is string[] =>
  Array.isArray(value) && value.every((home) => typeof home === 'string')

/** The home folders that the engine's folder has been in. */
export const listKnownHomes = (): string[] => loadStoredJson(getPath(), isList) ?? []

/** Where a folder is, and where it was as long as the home folder was another: settings may know it by that path. */
export function listPlacesOf(folder: string): string[] {
  const home = homedir()
  if (!isPathInsideOrEqual(home, folder)) return [folder]
  const former = listKnownHomes().map((known) => join(known, relative(home, folder)))
  return [folder, ...former.reverse()]
}

export function rememberHome(): void {
  const home = resolve(homedir()).normalize()
  const known = listKnownHomes()
  if (known.includes(home) || !existsSync(getOrvanConfigDir())) return
  replaceStoredJson(getPath(), [...known, home], isList)
}
