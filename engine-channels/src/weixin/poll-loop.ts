import { setTimeout as sleep } from 'node:timers/promises'
import { errorLine } from '../text/channel-log'
import { loadCursor, saveCursor } from './account'
import { SESSION_EXPIRED } from './api-error'
import { API_TIMEOUT_MS, getUpdates, type BotAccess } from './bot-api'
import { readMessage, type UserMessage } from './read-message'

const RETRY_MS = 2000
const LONG_PAUSE_MS = 30_000
const ERRORS_BEFORE_PAUSE = 3
/** The service answers a little after the time that it names. */
const POLL_MARGIN_MS = 5000

/** Hands over what users write, until the signal ends it. Where it stopped, the next loop goes on. */
export async function startPollLoop(
  access: BotAccess,
  onMessage: (message: UserMessage) => void,
  signal: AbortSignal,
): Promise<void> {
  log('Starting message poll loop...')
  let cursor = loadCursor()
  let errors = 0
  let timeoutMs = API_TIMEOUT_MS
  // A wait that the signal cuts short is no failure.
  const pause = (ms: number) => sleep(ms, undefined, { signal, ref: false }).catch(() => {})

  while (!signal.aborted) {
    try {
      const answer = await getUpdates(access, cursor, timeoutMs, signal)
      if (answer.errcode === SESSION_EXPIRED) {
        log('Session expired (errcode -14). Pausing 30s...')
        await pause(LONG_PAUSE_MS)
        continue
      }
      if (answer.ret || answer.errcode)
        throw new Error(
          `getUpdates error: ret=${answer.ret} errcode=${answer.errcode} ${answer.errmsg ?? ''}`,
        )
      errors = 0
      if (Number(answer.longpolling_timeout_ms) > 0)
        timeoutMs = Number(answer.longpolling_timeout_ms) + POLL_MARGIN_MS
      for (const message of Array.isArray(answer.msgs) ? answer.msgs : []) handOver(message, onMessage)
      if (typeof answer.get_updates_buf === 'string' && !['', cursor].includes(answer.get_updates_buf)) {
        cursor = answer.get_updates_buf
        saveCursor(cursor)
      }
    } catch (error) {
      if (signal.aborted) break
      errors++
      log(`Poll error (${errors}): ${errorLine(error, 200)}`)
      if (errors < ERRORS_BEFORE_PAUSE) {
        await pause(RETRY_MS)
        continue
      }
      log('Too many consecutive errors, backing off 30s...')
      await pause(LONG_PAUSE_MS)
      errors = 0
    }
  }
  log('Poll loop stopped.')
}

/** One message that can't be read must not hold up those after it. */
function handOver(message: unknown, onMessage: (message: UserMessage) => void) {
  try {
    const read = readMessage(message)
    if (read) onMessage(read)
  } catch (error) {
    log(`Passed over a message: ${errorLine(error, 200)}`)
  }
}

function log(text: string) {
  console.error(`[weixin] ${text}`)
}
