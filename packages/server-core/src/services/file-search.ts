import type { Dirent } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { asSearched } from '@lumet/core/plain-signs'
import type { FileSearchResult } from '@lumet/shared/protocol/file-requests'
import { untilAnswering } from '@lumet/shared/utils/answering-paths'

const MAX_RESULTS = 50

/** Large folders of build outputs and libraries, in which nobody looks for a file to mention. */
const SKIPPED_NAMES = new Set(
  (
    'node_modules .git .svn .hg dist build .next .nuxt .cache __pycache__ vendor .idea .vscode coverage ' +
    '.nyc_output .turbo out'
  ).split(' '),
)

/** Files and folders whose name or path holds the text; those nearest to the folder are found first. */
export async function searchFiles(
  basePath: string,
  query: string,
  most = MAX_RESULTS,
): Promise<FileSearchResult[]> {
  await untilAnswering(basePath)
  const wanted = asSearched(query)
  const found: FileSearchResult[] = []
  // Paths relative to the base, with a slash at the end.
  let level = ['']
  while (level.length > 0 && found.length < most) {
    const contents = await Promise.all(level.map((folder) => readFolder(join(basePath, folder))))
    const entries = contents.flatMap((folderEntries, i) =>
      folderEntries
        .filter(({ name }) => !name.startsWith('.') && !SKIPPED_NAMES.has(name))
        .map((entry) => ({ entry, relativePath: level[i]! + entry.name })),
    )
    for (const { entry, relativePath } of entries) {
      if (found.length < most && asSearched(relativePath).includes(wanted)) {
        const type = entry.isDirectory() ? 'directory' : 'file'
        found.push({ name: entry.name, path: join(basePath, relativePath), type, relativePath })
      }
    }
    level = entries.flatMap(({ entry, relativePath }) => (entry.isDirectory() ? `${relativePath}/` : []))
  }
  const rank = ({ type }: FileSearchResult) => (type === 'directory' ? 0 : 1)
  return found.sort((a, b) => rank(a) - rank(b) || a.name.length - b.name.length)
}

async function readFolder(path: string): Promise<Dirent[]> {
  try {
    return await readdir(path, { withFileTypes: true })
  } catch {
    return []
  }
}
