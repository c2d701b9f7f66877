/*
 * Lists the folders in one folder, with the way up and the breadcrumbs that a folder chooser
 * shows. `listDirectory` settles the path, reads it once and looks behind symbolic links, all at
 * the same time. A folder that fails the check or can't be read makes the call fail, while a
 * broken link only drops its own entry.
 */
import { readdir, stat } from 'node:fs/promises'
import { dirname, join, parse, relative, resolve, sep } from 'node:path'
import { compareNames } from '@lumet/shared/i18n/compare-names'
import type { DirectoryListingResult } from '@lumet/shared/protocol/file-requests'
import { untilAnswering } from '@lumet/shared/utils/answering-paths'
import { expandPath } from '@lumet/shared/utils/paths'
import { isValidWorkingDirectory } from './server-paths'

const MAX_ENTRIES = 500

/** The folders inside a folder of the server, for a client that chooses one. */
export async function listDirectory(folder: string): Promise<DirectoryListingResult> {
  // Only `~` alone or before a slash is expanded; `~name` goes on as it stands.
  const given = /^~(\/|$)/.test(folder) ? expandPath(folder) : folder
  await untilAnswering(given)
  const check = isValidWorkingDirectory(given)
  if (!check.valid) throw new Error(check.reason)
  const currentPath = resolve(given.trim())

  const entries = await readdir(currentPath, { withFileTypes: true })
  const folders = await Promise.all(
    entries.map(async (entry) => {
      const path = join(currentPath, entry.name)
      const isSymlink = entry.isSymbolicLink()
      // A link's own entry never counts as a directory, so its target has to be asked.
      const isFolder = entry.isDirectory() || (isSymlink && (await leadsToFolder(path)))
      return isFolder ? [{ name: entry.name, path, isSymlink }] : []
    }),
  )
  // Sorting comes before the cut, so the entries kept are the first by name.
  const sorted = folders.flat().sort((a, b) => compareNames(a.name, b.name))
  const parentPath = dirname(currentPath)
  // The root is its own parent, which becomes null here.
  return {
    currentPath,
    parentPath: parentPath === currentPath ? null : parentPath,
    breadcrumbs: getBreadcrumbs(currentPath),
    platform: process.platform,
    truncated: sorted.length > MAX_ENTRIES,
    totalEntries: sorted.length,
    entries: sorted.slice(0, MAX_ENTRIES),
  }
}

async function leadsToFolder(link: string): Promise<boolean> {
  try {
    await untilAnswering(link)
    return (await stat(link)).isDirectory()
  } catch {
    return false
  }
}

function getBreadcrumbs(path: string): DirectoryListingResult['breadcrumbs'] {
  const { root } = parse(path)
  // The root gives an empty relative path, which the filter drops. `/srv/data` gives `/`, `/srv`
  // and `/srv/data`.
  const names = relative(root, path).split(sep).filter(Boolean)
  return [
    { name: root, path: root },
    ...names.map((name, i) => ({ name, path: join(root, ...names.slice(0, i + 1)) })),
  ]
}
