import { access, mkdir, rename } from 'node:fs/promises'
import { basename, join, parse } from 'node:path'
import type { PaneDownload } from './shell-types'

interface Running {
  download: PaneDownload
  tell: (download: PaneDownload) => void
}

/** Gives files that pages send the names that they were meant to have, and never replaces one. */
export class PaneDownloads {
  readonly folder: string
  readonly #running = new Map<string, Running>()

  constructor(folder: string) {
    this.folder = folder
  }

  begin(params: Record<string, unknown>, tell: Running['tell']): void {
    const { guid, url, suggestedFilename } = params as {
      guid: string
      url: string
      suggestedFilename: string
    }
    const name = basename(suggestedFilename).replace(/^\.+/, '') || 'download'
    const download: PaneDownload = { id: guid, name, url, state: 'running' }
    this.#running.set(guid, { download, tell })
    tell(download)
  }

  async progress(params: Record<string, unknown>): Promise<void> {
    const { guid, state } = params as { guid: string; state: 'inProgress' | 'completed' | 'canceled' }
    const running = this.#running.get(guid)
    if (!running || state === 'inProgress') return
    this.#running.delete(guid)
    const { download, tell } = running
    if (state === 'canceled') return tell({ ...download, state })
    const path = await this.#findFreePath(download.name)
    await rename(join(this.folder, guid), path)
    tell({ ...download, state, path, name: basename(path) })
  }

  async #findFreePath(wanted: string): Promise<string> {
    await mkdir(this.folder, { recursive: true })
    const { name, ext } = parse(wanted)
    for (let count = 1; ; count++) {
      const path = join(this.folder, count === 1 ? wanted : `${name} (${count})${ext}`)
      const isTaken = await access(path).then(
        () => true,
        () => false,
      )
      if (!isTaken) return path
    }
  }
}
