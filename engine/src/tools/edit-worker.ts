/*
 * Runs one edit in a thread of its own: the request comes as workerData, and a single message goes
 * back, with either the count or the error as text.
 */
import { errorText } from '@lumet/core/error-text'
import { parentPort, workerData } from 'node:worker_threads'
import { editFile, type EditRequest } from './edit-file'

export type EditAnswer = { count: number } | { error: string }

// Standard output belongs to the engine's protocol.
console.log = console.info = console.warn = console.error

function answer(): EditAnswer {
  try {
    return { count: editFile(workerData as EditRequest) }
  } catch (error) {
    return { error: errorText(error) }
  }
}

parentPort?.postMessage(answer())
