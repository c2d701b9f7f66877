/*
 * Sends a tool result through four checks in a fixed order: raw binary, JSON with files in it, a
 * single base64 file, and text that is too long. The first that applies saves the data below the
 * session folder and returns a message for the model. `undefined` means that none applied and the
 * original result can be used as it is.
 */
import { detectExtensionFromMagic, extractBase64Binary, looksLikeBinary } from './binary-content'
import { handleLargeResponse, type LargeResponseContext, type SummarizeCallback } from './large-response'
import { fileTimestamp, sanitizeFilename, saveBinaryResponse } from './result-files'
import { extractAssetsFromStructuredJson, formatStructuredMediaExtractionMessage } from './structured-assets'

export interface GuardOptions extends LargeResponseContext {
  sessionPath: string
  summarize?: SummarizeCallback
}

/** Keeps files and endless texts out of the conversation: gives what the model reads instead, if anything. */
export async function guardLargeResult(
  result: string | Uint8Array,
  { sessionPath, summarize, ...context }: GuardOptions,
): Promise<string | undefined> {
  const { toolName } = context
  const save = (bytes: Uint8Array, ext: string, mimeType?: string) => {
    const name = `${sanitizeFilename(toolName)}_${fileTimestamp('second')}${ext}`
    return saveBinaryResponse(sessionPath, name, bytes, mimeType ?? null)
  }
  const describe = (what: string, bytes: Uint8Array, ext: string, hint: string, mimeType?: string) => {
    const saved = save(bytes, ext, mimeType)
    // A failed save ends in a message, not an exception, and the raw data stays out of the
    // conversation all the same.
    if (saved.type === 'file_download_error') return `[${what} detected but save failed: ${saved.error}]`
    const type = ext.slice(1).toUpperCase() || 'unknown'
    return `[${what} detected and saved]\n\nFile: ${saved.path}\nSize: ${saved.sizeHuman}\nType: ${type}\n\n${hint}`
  }

  // The beginning tells; a long text need not be encoded whole.
  const sample = typeof result === 'string' ? Buffer.from(result.slice(0, 8192)) : result
  // Has to come before the decoding below: `TextDecoder` puts replacement characters for invalid
  // bytes, and the file could not be restored from that.
  if (looksLikeBinary(sample)) {
    const bytes = typeof result === 'string' ? Buffer.from(result) : result
    const hint = 'Use the Read tool or reference this path to work with the file.'
    return describe('Binary content', bytes, detectExtensionFromMagic(bytes) || '.bin', hint)
  }
  const text = typeof result === 'string' ? result : new TextDecoder().decode(result)
  // Ahead of the check for a single file, so that files inside JSON are replaced one by one and
  // the data around them is kept.
  const extraction = extractAssetsFromStructuredJson(text, sessionPath, toolName)
  if (extraction) return formatStructuredMediaExtractionMessage(extraction)
  const binary = extractBase64Binary(text)
  if (binary) {
    const hint = 'The tool result contained base64-encoded binary data which has been decoded and saved.'
    return describe('Base64-encoded binary', binary.buffer, binary.ext, hint, binary.mimeType)
  }
  return handleLargeResponse(text, sessionPath, context, summarize)
}
