import { parseHTML } from 'linkedom'
import { parentPort, workerData } from 'node:worker_threads'

/** Absent for a diagram that is right. */
export type DiagramError = { error?: string }

// The parser cleans the texts of a diagram through a page's document, and looks for one when it is loaded.
const { window } = parseHTML('<!doctype html><html><body></body></html>')
Object.assign(globalThis, { window, document: window.document })

const { default: mermaid } = await import('mermaid')
try {
  await mermaid.parse(workerData as string)
  parentPort?.postMessage({} satisfies DiagramError)
} catch (error) {
  const { message = '' } = error as Partial<Error>
  parentPort?.postMessage({ error: message || 'Unknown parse error' } satisfies DiagramError)
}
