import { Worker } from 'node:worker_threads'

export interface WorkerLimits {
  timeLimitMs: number
  memoryLimitMb: number
}

/**
 * Has a program answer in a thread of its own, by its first message. A broken or huge input neither holds up nor ends
 * this process.
 */
export async function askWorker<Answer>(
  program: URL | string,
  workerData: unknown,
  { timeLimitMs, memoryLimitMb }: WorkerLimits,
): Promise<Answer> {
  const worker = new Worker(program, {
    workerData,
    resourceLimits: { maxOldGenerationSizeMb: memoryLimitMb },
  })
  let timer: NodeJS.Timeout | undefined
  try {
    return await new Promise<Answer>((resolve, reject) => {
      timer = setTimeout(() => reject(new Error('It took too long')), timeLimitMs)
      worker.once('message', resolve)
      worker.once('error', (error: NodeJS.ErrnoException) =>
        reject(error.code === 'ERR_WORKER_OUT_OF_MEMORY' ? new Error('It is too large') : error),
      )
      worker.once('exit', () => reject(new Error('It ended without a result')))
    })
  } finally {
    clearTimeout(timer)
    await worker.terminate()
  }
}
