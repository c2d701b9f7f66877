/** The image's type by its first bytes, also those of its Base64; nothing for whatever else. */
export function detectImageMime(content: Uint8Array | string): string | undefined {
  const bytes = typeof content === 'string' ? Buffer.from(content.slice(0, 16), 'base64') : content
  const start = Buffer.from(bytes.subarray(0, 12)).toString('latin1')
  if (start.startsWith('\x89PNG')) return 'image/png'
  if (start.startsWith('GIF')) return 'image/gif'
  if (start.startsWith('RIFF') && start.endsWith('WEBP')) return 'image/webp'
  return start.startsWith('\xFF\xD8\xFF') ? 'image/jpeg' : undefined
}
