import { fenceAfter, toggleCodeFenceState } from './markdown-fences'

/** What the platform takes as one message. */
const MARKDOWN_CHUNK_BYTES = 20_480

/** Pieces that each fit into a message. A block of code that is cut is closed in one and opened again in the next. */
export function splitMarkdownChunks(text: string, limit = MARKDOWN_CHUNK_BYTES): string[] {
  const chunks: string[] = []
  let current = ''
  let size = 0
  let openFence = ''

  function add(piece: string, fence: string): boolean {
    const added = size + Buffer.byteLength(piece)
    const closing = fence ? fence.length + 1 : 0
    if (added + closing > limit) return false
    current += piece
    size = added
    openFence = fence
    return true
  }
  const onOwnLine = (piece: string) => (current === '' ? piece : `\n${piece}`)

  function flush() {
    if (current === '') return
    chunks.push(openFence ? `${current}\n${openFence}` : current)
    current = openFence
    size = openFence.length
  }

  function addLongLine(line: string) {
    for (const [index, token] of (line.match(/```|~~~|[^]/gu) ?? []).entries()) {
      const fence = fenceAfter(token, openFence)
      if (add(index === 0 ? onOwnLine(token) : token, fence)) continue
      flush()
      add(onOwnLine(token), fence)
    }
  }

  for (const line of text.split('\n')) {
    const fence = toggleCodeFenceState(line, openFence)
    if (add(onOwnLine(line), fence)) continue
    flush()
    if (!add(onOwnLine(line), fence)) addLongLine(line)
  }
  flush()
  return chunks
}
