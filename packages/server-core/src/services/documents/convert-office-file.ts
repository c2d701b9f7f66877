import { Worker } from 'node:worker_threads'
import type { ConversionAnswer } from './document-worker'

const TIME_LIMIT_MS = 90_000
const MEMORY_LIMIT_MB = 1024

/** The build puts it beside the program. */
const WORKER_PROGRAM = new URL('./document-worker.mjs', import.meta.url)

/**
 * The text of an Office file as Markdown. Each file gets a thread of its own with limits, so that a broken or huge one
 * neither holds up nor ends the server.
 */
export async function convertOfficeFile(
  path: string,
  { program = WORKER_PROGRAM, timeLimitMs = TIME_LIMIT_MS, memoryLimitMb = MEMORY_LIMIT_MB } = {},
): Promise<string> {
  const worker = new Worker(program, {
    workerData: path,
    resourceLimits: { maxOldGenerationSizeMb: memoryLimitMb },
  })
  let timer: NodeJS.Timeout | undefined
  try {
    const answer = await new Promise<ConversionAnswer>((resolve, reject) => {
      timer = setTimeout(() => reject(new Error('The conversion took too long')), timeLimitMs)
      worker.once('message', resolve)
      worker.once('error', (error: NodeJS.ErrnoException) =>
        reject(error.code === 'ERR_WORKER_OUT_OF_MEMORY' ? new Error('The document is too large') : error),
      )
      worker.once('exit', () => reject(new Error('The conversion ended without a result')))
    })
    if ('error' in answer) throw new Error(answer.error)
    return answer.markdown
  } finally {
    clearTimeout(timer)
    await worker.terminate()
  }
}
