/** The image's type by its first bytes; nothing for whatever else. */
export function detectImageMime(content: Uint8Array): string | undefined {
  const start = Buffer.from(content.subarray(0, 12)).toString('latin1')
  if (start.startsWith('\x89PNG')) return 'image/png'
  if (start.startsWith('GIF')) return 'image/gif'
  if (start.startsWith('RIFF') && start.endsWith('WEBP')) return 'image/webp'
  return start.startsWith('\xFF\xD8\xFF') ? 'image/jpeg' : undefined
}
