import { askWorker } from '@lumet/shared/utils/ask-worker'
import { statSync } from 'node:fs'
import { dirname, join } from 'node:path'

/** To decode a larger file takes seconds, in which no other session could go on. */
const LARGE_FILE_BYTES = 10 * 1024 * 1024
/** No text of this program can be longer. */
const MAX_FILE_BYTES = 500 * 1024 * 1024
const WORKER_LIMITS = { timeLimitMs: 60_000, memoryLimitMb: 2048 }

const sizeOf = (path: string): number => statSync(path, { throwIfNoEntry: false })?.size ?? 0

export const isLargeFile = (path: string): boolean => sizeOf(path) > LARGE_FILE_BYTES

/** Has one of the engine's smaller programs work on the file, in a thread of its own. */
export async function workAside<Answer extends object>(
  name: 'edit-worker' | 'read-worker',
  path: string,
  request: object,
): Promise<Exclude<Answer, { error: string }>> {
  if (sizeOf(path) > MAX_FILE_BYTES)
    throw new Error(`${path} is too large. Take the part that you need with a command.`)
  const program = join(dirname(process.argv[1] ?? ''), `${name}.js`)
  const answer = await askWorker<Answer | { error: string }>(program, request, WORKER_LIMITS)
  if ('error' in answer) throw new Error(answer.error)
  return answer as Exclude<Answer, { error: string }>
}
