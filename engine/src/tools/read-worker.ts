import { decodeText } from '@lumet/core/decode-text'
import { errorText } from '@lumet/core/error-text'
import { isPdf } from '@lumet/shared/tool-results/binary-content'
import { readRegularFile } from '@lumet/shared/utils/regular-files'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { parentPort, workerData } from 'node:worker_threads'
import { showPassage, type Passage } from './show-passage'

export interface ReadRequest {
  fullPath: string
  passage: Passage
}
export type ReadAnswer = { text: string } | { error: string }

const answer = (message: ReadAnswer) => parentPort?.postMessage(message)

// Standard output belongs to the engine's protocol.
console.log = console.info = console.warn = console.error

async function readPdf(bytes: Uint8Array): Promise<string> {
  const { getDocument } = await import('pdfjs-dist/legacy/build/pdf.mjs')
  // Many Chinese texts can't be read without.
  const cMapUrl = join(dirname(createRequire(process.argv[1]!).resolve('pdfjs-dist/package.json')), 'cmaps/')
  const data = new Uint8Array(bytes)
  const pdf = await getDocument({ data, cMapUrl, verbosity: 0 }).promise
  const pages: string[] = []
  for (let number = 1; number <= pdf.numPages; number++) {
    const { items } = await (await pdf.getPage(number)).getTextContent()
    const text = items.map((item) => ('str' in item ? item.str + (item.hasEOL ? '\n' : '') : '')).join('')
    pages.push(`[Page ${number}]\n${text.trim() || '(no text)'}`)
  }
  return pages.join('\n\n')
}

async function read({ fullPath, passage }: ReadRequest): Promise<string> {
  const bytes = await readRegularFile(fullPath)
  if (!isPdf(bytes)) return showPassage(decodeText(bytes), passage)
  const text = await readPdf(bytes).catch((error: unknown) => {
    throw new Error(`The PDF can't be read: ${errorText(error)}`, { cause: error })
  })
  return showPassage(text, passage)
}

read(workerData as ReadRequest).then(
  (text) => answer({ text }),
  (error: unknown) => answer({ error: errorText(error) }),
)
