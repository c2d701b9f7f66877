import { lstatSync, readdirSync, statSync, type Stats } from 'node:fs'
import { join, relative } from 'node:path'
import { FSWatcher } from 'chokidar'
import { normalizePath } from '../../utils/paths'

export interface FolderWatchOptions {
  /** Judges files and folders by their path inside the folder, written with "/"; the folder itself is "". */
  isWatched: (path: string) => boolean
  /** Called for everything that appears, changes or vanishes after the call of `watchFolder`. */
  onChange: (path: string) => void
  onError: (error: unknown) => void
}

/** Watches a folder, also one that does not exist yet, until the function that it gives is called. */
export function watchFolder(folder: string, options: FolderWatchOptions): () => Promise<void> {
  const pathInside = (path: string): string => normalizePath(relative(folder, path))

  // The watcher needs a moment to look around. What it finds then is compared with what stands here now,
  // so that an edit in that moment counts as one.
  let baseline: Map<string, string> | null = readBaseline(folder, options.isWatched)

  const watcher = new FSWatcher({
    ignored: (path) => !options.isWatched(pathInside(path)),
    // Our own waiting already turns the removal and return of a replaced file into one change.
    atomic: false,
  })
  watcher.on('all', (_event, absolutePath) => {
    const path = pathInside(absolutePath)
    if (baseline) {
      const known = baseline.get(path)
      baseline.delete(path)
      if (known !== undefined && known === readSignature(absolutePath)) return
    }
    options.onChange(path)
  })
  watcher.on('ready', () => {
    const vanished = baseline?.keys() ?? []
    baseline = null
    for (const path of vanished) options.onChange(path)
  })
  watcher.on('error', options.onError)
  watcher.add(folder)
  return () => watcher.close()
}

function readBaseline(folder: string, isWatched: (path: string) => boolean): Map<string, string> {
  const signatures = new Map<string, string>()
  const visit = (path: string): void => {
    const absolutePath = join(folder, path)
    const signature = readSignature(absolutePath)
    if (signature === null) return
    signatures.set(path, signature)
    if (signature !== FOLDER) return
    let names: string[] = []
    try {
      names = readdirSync(absolutePath)
    } catch {
      // The watcher reports a folder that can't be read.
    }
    for (const name of names) {
      const child = path ? `${path}/${name}` : name
      if (isWatched(child)) visit(child)
    }
  }
  visit('')
  return signatures
}

const FOLDER = 'folder'

/** Differs after every write and every replacement of the file; null when there is none. */
function readSignature(path: string): string | null {
  let stats: Stats
  try {
    stats = statSync(path)
  } catch {
    // A dangling link is there all the same.
    const link = lstatSync(path, { throwIfNoEntry: false })
    if (!link) return null
    stats = link
  }
  return stats.isDirectory() ? FOLDER : `${stats.ino}:${stats.size}:${stats.mtimeMs}:${stats.ctimeMs}`
}
