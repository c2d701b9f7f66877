import { readdir, stat } from 'node:fs/promises'
import { dirname, join } from 'node:path'

const IGNORE_FILE = /^\.(git|rg)?ignore$/

/**
 * Whether a search of the folder meets a pipe or a device in place of an ignore file, in it or above it: ripgrep would
 * wait for the end of the one, and take all memory for the other.
 */
export async function meetsEndlessIgnoreFile(folder: string, signal: AbortSignal): Promise<boolean> {
  const above = [folder]
  while (dirname(above[0]!) !== above[0]) above.unshift(dirname(above[0]!))
  for (const parent of above.slice(0, -1)) if ((await look(parent)).isEndless) return true
  const left = [folder]
  for (let next = left.pop(); next !== undefined && !signal.aborted; next = left.pop()) {
    const { isEndless, folders } = await look(next)
    if (isEndless) return true
    // In the order in which ripgrep goes through them.
    left.push(...folders.sort().reverse())
  }
  return false
}

async function look(folder: string): Promise<{ isEndless: boolean; folders: string[] }> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => [])
  const pathsOf = (chosen: typeof entries) => chosen.map(({ name }) => join(folder, name))
  const suspects = pathsOf(entries.filter((entry) => IGNORE_FILE.test(entry.name) && !entry.isFile()))
  if (entries.some(({ name }) => name === '.git')) suspects.push(join(folder, '.git', 'info', 'exclude'))
  const stats = await Promise.all(suspects.map((path) => stat(path).catch(() => undefined)))
  return {
    isEndless: stats.some((found) => found && !found.isFile() && !found.isDirectory()),
    folders: pathsOf(entries.filter((entry) => entry.isDirectory() && entry.name !== '.git')),
  }
}
