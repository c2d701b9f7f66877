const IMAGE_NOTE = `
If you created an image file (screenshot, chart, etc.), you can send it to the user by writing:
[IMAGE: /absolute/path/to/file.png]

The marker is stripped from text and the image is uploaded automatically.

CRITICAL: Only use real file paths. Do NOT write [IMAGE: ...] with:
- Example paths like /path/to/file or /tmp/cat.png
- Placeholder symbols like ...
- Paths that don't exist on disk`

const DEFAULT_INSTRUCTIONS = `## WeChat Channel

You are a concise coding assistant responding via WeChat.
Keep responses under 500 characters. Use plain text only.

Users can also send you images.

${IMAGE_NOTE}`

/** What a session is told at its start: the operator's own text, and always how images are sent. */
export function completeInstructions(configured: string | undefined): string {
  if (!configured) return DEFAULT_INSTRUCTIONS
  return configured.includes('[IMAGE:') ? configured : `${configured}\n${IMAGE_NOTE}`
}
