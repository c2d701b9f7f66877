import { detectExtensionFromMagic } from '@lumet/shared/tool-results/binary-content'
import { fitFileName } from '@lumet/shared/utils/fit-file-name'
import { mkdir, readFile, rename, rm, stat, writeFile } from 'node:fs/promises'
import { basename, join, parse } from 'node:path'
import type { PaneDownload } from './shell-types'

const MAX_LOOKED_INTO = 100 * 1024 * 1024

interface Running {
  download: PaneDownload
  tell: (download: PaneDownload) => void
  isKept: Promise<boolean>
}

/** Gives files that pages send the names that they were meant to have, and never replaces one. */
export class PaneDownloads {
  readonly folder: string
  readonly #running = new Map<string, Running>()

  constructor(folder: string) {
    this.folder = folder
  }

  /** Tells whether the file is kept. Until that is known, it has no name of its own. */
  begin(
    params: Record<string, unknown>,
    tell: Running['tell'],
    mayKeep: (download: PaneDownload) => Promise<boolean>,
  ): Promise<boolean> {
    const { guid, url, suggestedFilename } = params as {
      guid: string
      url: string
      suggestedFilename: string
    }
    const name = fitFileName(basename(suggestedFilename).replace(/^\.+/, '')) || 'download'
    const download: PaneDownload = { id: guid, name, url, state: 'running' }
    const isKept = mayKeep(download).catch(() => false)
    void isKept.then((kept) => (download.isRefused = !kept))
    this.#running.set(guid, { download, tell, isKept })
    tell(download)
    return isKept
  }

  async progress(params: Record<string, unknown>): Promise<void> {
    const { guid, state } = params as { guid: string; state: 'inProgress' | 'completed' | 'canceled' }
    const running = this.#running.get(guid)
    if (!running || state === 'inProgress') return
    this.#running.delete(guid)
    const { download, tell, isKept } = running
    if (state === 'canceled') return tell({ ...download, state })
    if (!(await isKept)) {
      tell({ ...download, state: 'canceled' })
      return rm(join(this.folder, guid), { force: true })
    }
    try {
      const file = join(this.folder, guid)
      const path = await this.#takeFreePath(await nameByContent(download.name, file))
      await rename(file, path).catch(async (error: unknown) => {
        await rm(path)
        throw error
      })
      tell({ ...download, state, path, name: basename(path) })
    } catch (error) {
      // Or an agent would wait for it.
      tell({ ...download, state: 'canceled' })
      throw error
    }
  }

  /** With an empty file there, since another download of the name may end at the same time. */
  async #takeFreePath(wanted: string): Promise<string> {
    await mkdir(this.folder, { recursive: true })
    const { name, ext } = parse(wanted)
    for (let count = 1; ; count++) {
      const path = join(this.folder, count === 1 ? wanted : `${name} (${count})${ext}`)
      try {
        await writeFile(path, '', { flag: 'wx' })
        return path
      } catch (error) {
        if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error
      }
    }
  }
}

/** Where a site doesn't say what it sends, the browser takes Office documents for any ZIP file. */
async function nameByContent(name: string, file: string): Promise<string> {
  const { name: stem, ext } = parse(name)
  if (!/^(\.zip)?$/i.test(ext) || (await stat(file)).size > MAX_LOOKED_INTO) return name
  return stem + (detectExtensionFromMagic(await readFile(file)) || ext)
}
