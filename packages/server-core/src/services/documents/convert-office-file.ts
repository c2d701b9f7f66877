import { askWorker } from '@lumet/shared/utils/ask-worker'
import type { ConversionAnswer } from './document-worker'

const TIME_LIMIT_MS = 90_000
const MEMORY_LIMIT_MB = 1024

/** The build puts it beside the program. */
const WORKER_PROGRAM = new URL('./document-worker.mjs', import.meta.url)

/** The text of an Office file as Markdown. */
export async function convertOfficeFile(
  path: string,
  { program = WORKER_PROGRAM, timeLimitMs = TIME_LIMIT_MS, memoryLimitMb = MEMORY_LIMIT_MB } = {},
): Promise<string> {
  const answer = await askWorker<ConversionAnswer>(program, path, { timeLimitMs, memoryLimitMb })
  if ('error' in answer) throw new Error(answer.error)
  return answer.markdown
}
