/*
 * Reads the text of one PDF in a worker thread. The path comes in as `workerData`, and one message
 * goes back, with the text of all pages or with the error that stopped the reading.
 */
import { errorText } from '@lumet/core/error-text'
import { readRegularFile } from '@lumet/shared/utils/regular-files'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { parentPort, workerData } from 'node:worker_threads'

export type PdfAnswer = { text: string } | { error: string }

const answer = (message: PdfAnswer) => parentPort?.postMessage(message)

// Standard output belongs to the engine's protocol.
console.log = console.info = console.warn = console.error

async function readPdf(path: string): Promise<string> {
  // Loaded only here, so that the console is already redirected and a failed import becomes an
  // error answer.
  const { getDocument } = await import('pdfjs-dist/legacy/build/pdf.mjs')
  // Many Chinese texts can't be read without.
  const cMapUrl = join(dirname(createRequire(process.argv[1]!).resolve('pdfjs-dist/package.json')), 'cmaps/')
  // pdf.js refuses a Node `Buffer` and wants a plain `Uint8Array`.
  const data = new Uint8Array(await readRegularFile(path))
  const pdf = await getDocument({ data, cMapUrl, verbosity: 0 }).promise
  const pages: string[] = []
  for (let number = 1; number <= pdf.numPages; number++) {
    const { items } = await (await pdf.getPage(number)).getTextContent()
    const text = items.map((item) => ('str' in item ? item.str + (item.hasEOL ? '\n' : '') : '')).join('')
    // A page without text, such as a bare scan, still gets its heading, so the numbers stay
    // complete.
    pages.push(`[Page ${number}]\n${text.trim() || '(no text)'}`)
  }
  return pages.join('\n\n')
}

readPdf(workerData as string).then(
  (text) => answer({ text }),
  (error: unknown) => answer({ error: errorText(error) }),
)
