/*
 * Shows code at once and colours it through a worker job. The chunks live in a ref that is
 * replaced during render when code or look changes; replies patch it and ask for a redraw. The
 * first effect must stay ahead of the second, which hands the texts to the job the first one
 * started. Finished results go to a cache shared by all users of the hook.
 */
import { useEffect, useReducer, useRef } from 'react'
import { keepColors, splitChunks, type CodeChunk } from './code-chunks'
import { startHighlightJob, type HighlightJob } from './highlighter'

/** What was shown lately, so that code which comes back into sight has its colours at once. */
const finished = new Map<string, CodeChunk[]>()
const MAX_FINISHED = 200
const MAX_FINISHED_LENGTH = 20_000

const PLAIN = ['', 'text', 'txt', 'plain', 'plaintext']

/** The code in chunks, plain at first and coloured as soon as that is done. */
export function useHighlightedCode(code: string, language: string, theme: string): CodeChunk[] {
  const [, redraw] = useReducer((n: number) => n + 1, 0)
  const look = `${theme} ${language.toLowerCase()} `
  const state = useRef<{ look: string; code: string; chunks: CodeChunk[]; complete: boolean }>(undefined)
  const job = useRef<HighlightJob>(undefined)

  if (state.current?.code !== code || state.current.look !== look) {
    const earlier = state.current?.chunks
    const known = code.length <= MAX_FINISHED_LENGTH ? finished.get(look + code) : undefined
    state.current = {
      look,
      code,
      chunks: known ?? splitChunks(code).map((text, index) => keepColors(text, earlier?.[index])),
      complete: !!known,
    }
  }
  const { chunks, complete } = state.current

  useEffect(() => {
    if (PLAIN.includes(language.toLowerCase()) || typeof Worker === 'undefined') return
    let frame = 0
    job.current = startHighlightJob(language, theme, ({ index, text, lines }) => {
      const now = state.current
      // Empty when the code has shrunk since this chunk was sent.
      const plain = now?.chunks[index]
      if (!plain) return
      // `with` copies the array, so chunks shared with the cache stay unchanged and the effect
      // below sees a new value.
      now.chunks = now.chunks.with(index, keepColors(plain.text, { text, lines }))
      now.complete = index === now.chunks.length - 1 && plain.text === text
      // Many replies within one frame cause a single redraw.
      frame ||= requestAnimationFrame(() => {
        frame = 0
        redraw()
      })
    })
    return () => {
      cancelAnimationFrame(frame)
      job.current?.end()
      job.current = undefined
      if (state.current?.complete) remember(state.current)
    }
  }, [language, theme])

  useEffect(() => {
    // Runs again after a coloured redraw too; the job compares the texts and sends only from the
    // first that differs.
    if (!complete) job.current?.update(chunks.map(({ text }) => text))
  }, [chunks, complete, language, theme])

  return chunks
}

function remember({ look, code, chunks }: { look: string; code: string; chunks: CodeChunk[] }) {
  if (code.length > MAX_FINISHED_LENGTH) return
  const key = look + code
  // Deleting first moves the key to the end of the map's order, so the first key is the one stored
  // longest ago.
  finished.delete(key)
  finished.set(key, chunks)
  const [oldest] = finished.keys()
  if (finished.size > MAX_FINISHED && oldest !== undefined) finished.delete(oldest)
}
