/*
 * Serves small PNG pictures of local image files under the `thumbnail` scheme. A request is
 * decoded and checked, then answered from a cache in memory if the file's modification time is
 * still the same, or else by making the picture anew.
 */
import { stat } from 'node:fs/promises'
import { extname, isAbsolute } from 'node:path'
import type { ImageProcessor } from '@lumet/server-core/runtime/platform-services'
import type { Reply, Shell } from '../shell/shell-types'
import { mainLog } from './logs/main-log'

const THUMBNAIL_SIZE = 64
const MAX_CACHE_ENTRIES = 200
const IMAGE_EXTENSIONS = ['png', 'jpg', 'jpeg', 'gif', 'webp', 'bmp', 'tiff', 'tif', 'ico', 'heic', 'heif']

/** Answers `thumbnail://thumb/<encoded path>` with a small picture of the image file. */
export function registerThumbnailHandler(shell: Pick<Shell, 'serveScheme'>, images: ImageProcessor): void {
  const cache = new Map<string, { mtimeMs: number; png: Buffer }>()

  const makeThumbnail = async (path: string, mtimeMs: number) => {
    const resize = { width: THUMBNAIL_SIZE, height: THUMBNAIL_SIZE }
    const png = await images.process(path, { resize, fit: 'fill' }).catch(() => undefined)
    if (!png) return undefined
    // Setting a key that a map already has keeps its old place. Taking it out first moves the
    // renewed picture to the end, away from the next eviction.
    cache.delete(path)
    cache.set(path, { mtimeMs, png })
    // Keys come in order of insertion: at 201 entries the first one goes, and the rest of the loop
    // changes nothing.
    for (const oldest of cache.keys()) if (cache.size > MAX_CACHE_ENTRIES) cache.delete(oldest)
    return png
  }

  const answer = async (url: string): Promise<Reply> => {
    try {
      // `/%2Fhome%2Fa.png` loses its leading slash and becomes `/home/a.png`.
      const path = decodeURIComponent(new URL(url).pathname.slice(1))
      if (!isAbsolute(path)) return { status: 400 }
      if (!IMAGE_EXTENSIONS.includes(extname(path).slice(1).toLowerCase())) return { status: 404 }
      const file = await stat(path).catch(() => undefined)
      if (!file?.isFile()) return { status: 404 }
      const cached = cache.get(path)
      const png = cached?.mtimeMs === file.mtimeMs ? cached.png : await makeThumbnail(path, file.mtimeMs)
      if (!png) return { status: 404 }
      const headers = { 'Content-Type': 'image/png', 'Cache-Control': 'max-age=3600' }
      return { status: 200, headers, body: png }
    } catch (error) {
      mainLog.error('Thumbnail protocol error:', error)
      return { status: 500 }
    }
  }
  shell.serveScheme('thumbnail', answer)
}
