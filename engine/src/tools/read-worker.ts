import { decodeText } from '@lumet/core/decode-text'
import { errorText } from '@lumet/core/error-text'
import { isPdf } from '@lumet/shared/tool-results/binary-content'
import { readRegularFile } from '@lumet/shared/utils/regular-files'
import { parentPort, workerData } from 'node:worker_threads'
import { readPdf } from './read-pdf'
import { showPassage, type Passage } from './show-passage'

export interface ReadRequest {
  fullPath: string
  passage: Passage
}
export type ReadAnswer = { text: string } | { error: string }

const answer = (message: ReadAnswer) => parentPort?.postMessage(message)

// Standard output belongs to the engine's protocol.
console.log = console.info = console.warn = console.error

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
