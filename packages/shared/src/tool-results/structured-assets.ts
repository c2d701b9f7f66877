/*
 * Finds base64 files among the strings of a JSON result, saves each and puts an `assetRef` object
 * in its place. `link` walks the parsed value and returns a changed copy, while it collects what
 * it saved in `assets`. If that list stays empty, no JSON is written and the caller goes on with
 * the text as it was. Otherwise the original text and the linked copy are both saved, and the
 * formatter turns their paths and the list into a message.
 */
import { ExactNumber, parseExactJson, writeExactJson } from '@lumet/core/exact-json'
import { isRecord } from '@lumet/core/is-record'
import { debug } from '@lumet/core/scoped-logger'
import { join } from 'node:path'
import { extractBase64Binary, type Base64Binary } from './binary-content'
import { fileTimestamp, formatByteSize, sanitizeFilename, saveLargeResponse, saveOnce } from './result-files'

export interface ExtractedAsset {
  absolutePath: string
  relativePath: string
  mimeType: string | null
  ext: string
  size: number
  sizeHuman: string
  sha256: string
  /** Where in the result it stood. */
  jsonPath: string
  source: string
}

export interface StructuredExtraction {
  originalJsonPath: string
  linkedJsonPath: string
  assets: ExtractedAsset[]
}

/**
 * In order of preference: the first field with text that isn't blank wins.
 */
const MIME_FIELDS = ['mimeType', 'media_type', 'mime', 'contentType', 'content_type']

function inferMimeFromContext(holder: unknown): string | undefined {
  if (!isRecord(holder)) return undefined
  const texts = MIME_FIELDS.map((field) => holder[field]).filter((value) => typeof value === 'string')
  return texts.map((text) => text.trim()).find(Boolean)
}

/**
 * Measured in base64 characters, so up to 6,144 bytes of packed data.
 */
const LONGEST_TOKEN = 8192

/** Services pack the state of a list into its page token, which the model has to send back as it is. */
const isToken = (text: string, { ext }: Base64Binary): boolean =>
  ext === '.gz' && text.length <= LONGEST_TOKEN

function saveExtractedAsset(
  sessionPath: string,
  toolName: string,
  { buffer, ext: foundExt, source }: Base64Binary,
  mimeType: string | undefined,
  jsonPath: string,
): ExtractedAsset {
  const ext = foundExt || '.bin'
  const folder = join(sessionPath, 'downloads', 'assets')
  // The same bytes from the same tool end up in one file, though each place in the JSON still gets
  // its own entry in the list.
  const { path, filename, sha256 } = saveOnce(folder, sanitizeFilename(toolName), buffer, ext)
  const size = buffer.length
  const sizeHuman = formatByteSize(size)
  return {
    absolutePath: path,
    relativePath: `downloads/assets/${filename}`,
    mimeType: mimeType ?? null,
    ext,
    size,
    sizeHuman,
    sha256,
    jsonPath,
    source,
  }
}

/** The files in a JSON result, each saved and replaced by a reference; nothing when it has none. */
export function extractAssetsFromStructuredJson(
  text: string,
  sessionPath: string,
  toolName: string,
): StructuredExtraction | undefined {
  // Spares plain text the parsing. A JSON string or number at the top level is left out as well.
  if (!/^\s*[{[]/.test(text)) return undefined
  const assets: ExtractedAsset[] = []
  // `holder` is the object or array around the value, for a MIME type in a field beside it. `path`
  // grows on the way down: `$`, then `$[0]`, then `$[0].data`.
  const link = (value: unknown, holder: unknown, path: string): unknown => {
    if (typeof value === 'string') {
      const binary = extractBase64Binary(value)
      if (!binary) return value
      const mimeType = binary.mimeType ?? inferMimeFromContext(holder)
      // Only a string without any MIME type can pass as a token; short gzip data that is declared
      // as a file gets saved.
      if (!mimeType && isToken(value, binary)) return value
      try {
        const asset = saveExtractedAsset(sessionPath, toolName, binary, mimeType, path)
        assets.push(asset)
        // The reference calls the absolute path `path`; the other fields keep their names.
        const { absolutePath, ...reference } = asset
        return { assetRef: { path: absolutePath, ...reference } }
      } catch (error) {
        debug('[large-results] Failed to save an asset:', error)
        // The string stays in the copy when its file can't be written, and the walk goes on with
        // the others.
        return value
      }
    }
    if (Array.isArray(value)) return value.map((item, i) => link(item, value, `${path}[${i}]`))
    // An `ExactNumber` is an object too. Walked through like one, it would be copied into a plain
    // object and no longer be written as a number.
    if (!isRecord(value) || value instanceof ExactNumber) return value
    return Object.fromEntries(
      Object.entries(value).map(([key, item]) => [key, link(item, value, `${path}.${key}`)]),
    )
  }
  try {
    const parsed = parseExactJson(text)
    const linked = link(parsed, undefined, '$')
    if (assets.length === 0) return undefined
    // Both files share this beginning, so the pair can be told from those of other calls.
    const name = `${fileTimestamp('millisecond')}_${sanitizeFilename(toolName)}`
    // The text as it came, not written anew from the parsed value, so spacing and number formats
    // survive.
    const original = saveLargeResponse(sessionPath, `${name}_original.json`, text)
    const copy = saveLargeResponse(sessionPath, `${name}_linked.json`, writeExactJson(linked, 2))
    return { originalJsonPath: original.absolutePath, linkedJsonPath: copy.absolutePath, assets }
  } catch (error) {
    // No JSON, or nested too deep to walk through.
    debug('[large-results] No structured result:', error)
    return undefined
  }
}

export function formatStructuredMediaExtractionMessage(extraction: StructuredExtraction): string {
  const { originalJsonPath, linkedJsonPath, assets } = extraction
  return [
    '[Structured media assets extracted and saved]',
    '',
    `Original JSON: ${originalJsonPath}`,
    `Linked JSON: ${linkedJsonPath}`,
    `Assets extracted: ${assets.length}`,
    '',
    ...assets.map(({ absolutePath, sizeHuman, mimeType, ext, jsonPath }, i) => {
      // Without a MIME type the extension has to do: `.png` is shown as PNG.
      const kind = mimeType ?? ext.slice(1).toUpperCase()
      return `${i + 1}. ${absolutePath} (${sizeHuman}, ${kind}, from ${jsonPath})`
    }),
    '',
    'Use the linked JSON for analysis and click asset file paths to preview/open the extracted media.',
  ].join('\n')
}
