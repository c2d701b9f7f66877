/*
 * Runs as a worker thread: reads the file whose path came as workerData, converts it to Markdown
 * and posts back either the text or the error's wording.
 */
import { errorText } from '@lumet/core/error-text'
import { readRegularFile } from '@lumet/shared/utils/regular-files'
import { parentPort, workerData } from 'node:worker_threads'
import { officeToMarkdown } from './office-to-markdown'

const answer = (message: ConversionAnswer) => parentPort?.postMessage(message)

export type ConversionAnswer = { markdown: string } | { error: string }

try {
  answer({ markdown: await officeToMarkdown(await readRegularFile(workerData as string)) })
} catch (error) {
  answer({ error: errorText(error) })
}
