import type { CodeToken } from './code-chunks'
import type { HighlightReply, HighlightRequest } from './highlight-worker'

export type OnColored = (chunk: { index: number; text: string; lines: CodeToken[][] }) => void

export interface HighlightJob {
  /** The whole text in chunks; what is equal to the last call's start is not sent again. */
  update(texts: string[]): void
  end(): void
}

let worker: Worker | undefined
let lastJob = 0
const listeners = new Map<number, OnColored>()

function getWorker(): Worker {
  if (worker) return worker
  worker = new Worker(new URL('./highlight-worker.ts', import.meta.url), { type: 'module' })
  worker.onmessage = ({ data }: MessageEvent<HighlightReply>) => listeners.get(data.job)?.(data)
  return worker
}

/** Colours a text that may go on growing. Unknown languages stay plain. */
export function startHighlightJob(language: string, theme: string, onColored: OnColored): HighlightJob {
  const job = ++lastJob
  let sent: string[] = []
  const send = (start: number, texts: string[] | null) =>
    getWorker().postMessage({ job, language, theme, start, texts } satisfies HighlightRequest)
  listeners.set(job, onColored)
  return {
    update(texts) {
      const changed = texts.findIndex((text, index) => text !== sent[index])
      const start = changed < 0 ? texts.length : changed
      if (start < texts.length || texts.length < sent.length) send(start, texts.slice(start))
      sent = texts
    },
    end() {
      listeners.delete(job)
      if (sent.length > 0) send(0, null)
    },
  }
}
