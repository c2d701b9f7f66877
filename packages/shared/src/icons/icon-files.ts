/*
 * Finds the icon file of a folder and downloads one from a URL. A download picks its extension
 * from the content type, then from the URL, then takes '.svg', and is written only after the whole
 * body has been read within the limit. Every failure on the way is logged and ends as null, so
 * callers need not catch anything.
 */
import { existsSync } from 'node:fs'
import { extname, join } from 'node:path'
import { debug } from '@lumet/core/scoped-logger'
import { atomicWriteFileSync } from '../utils/json-files'
import { readLimited } from '../utils/read-limited'
import { ICON_EXTENSIONS } from './icon-values'

const CONTENT_TYPE_TO_EXT = new Map([
  ['image/svg+xml', '.svg'],
  ['image/png', '.png'],
  ['image/jpeg', '.jpg'],
  ['image/jpg', '.jpg'],
  ['image/x-icon', '.ico'],
  ['image/vnd.microsoft.icon', '.ico'],
  ['image/webp', '.webp'],
  ['image/gif', '.gif'],
])

const MAX_ICON_BYTES = 5 * 1024 * 1024
const DOWNLOAD_LIMIT_MS = 30_000

export function findIconFile(folder: string): string | undefined {
  // The first extension in the list wins: 'icon.svg' hides an 'icon.png' beside it.
  return ICON_EXTENSIONS.map((extension) => join(folder, `icon${extension}`)).find((path) => existsSync(path))
}

/** Stores the image as `<base><extension>` in the folder and gives its path; null when it can't be had. */
export async function downloadIcon(
  folder: string,
  url: string,
  context = 'Icon',
  base = 'icon',
): Promise<string | null> {
  debug(`[${context}] Downloading icon from:`, url)
  try {
    // The 30 seconds cover the body as well as the headers, since the signal stays tied to the
    // response.
    const signal = AbortSignal.timeout(DOWNLOAD_LIMIT_MS)
    const response = await fetch(url, { headers: { 'User-Agent': 'Lumet-Dadud/1.0' }, signal })
    // Drops parameters: 'image/svg+xml; charset=utf-8' is looked up as 'image/svg+xml'.
    const contentType = response.headers.get('content-type')?.split(';')[0]?.trim()
    // Servers answer with a page where there is no image: a login form, or their own "not found".
    if (!response.ok || contentType === 'text/html') {
      debug(`[${context}] Icon download failed:`, response.status, response.statusText || contentType)
      // The body is not going to be read, so it is cancelled to let go of the connection.
      await response.body?.cancel()
      return null
    }
    const extension = CONTENT_TYPE_TO_EXT.get(contentType ?? '') ?? extensionOfUrl(url)
    if (!extension) debug(`[${context}] Could not determine icon type, defaulting to .svg`)
    const path = join(folder, base + (extension ?? '.svg'))
    atomicWriteFileSync(path, await readLimited(response, MAX_ICON_BYTES))
    debug(`[${context}] Icon downloaded successfully:`, path)
    return path
  } catch (error) {
    debug(`[${context}] Icon download error:`, error)
    return null
  }
}

function extensionOfUrl(url: string): string | undefined {
  // The pathname leaves out the query: '/logo.JPEG?v=1' gives '.jpeg', which is stored as '.jpg'
  // like the content type 'image/jpeg'.
  const extension = extname(new URL(url).pathname).toLowerCase()
  if (!ICON_EXTENSIONS.includes(extension)) return undefined
  return extension === '.jpeg' ? '.jpg' : extension
}
