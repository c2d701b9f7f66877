import { setTimeout as sleep } from 'node:timers/promises'

const FIRST_PAUSE_MS = 1000
const LONGEST_PAUSE_MS = 30_000
/** A line may be cut for a while, and whoever asked still waits. */
const LONGEST_CUT_MS = 15 * 60_000

/** The platform has got nothing of such a request, so that it can be sent again. Of several addresses, the first one's error counts. */
const NOT_REACHED =
  /^(ECONNREFUSED|ENOTFOUND|EAI_AGAIN|ENETUNREACH|EHOSTUNREACH|ETIMEDOUT|UND_ERR_CONNECT_TIMEOUT)$/

/** Sends again while the platform can't be reached at all. */
export async function untilReached<Answer>(send: () => Promise<Answer>): Promise<Answer> {
  const end = Date.now() + LONGEST_CUT_MS
  for (let pause = FIRST_PAUSE_MS; ; pause = Math.min(pause * 2, LONGEST_PAUSE_MS)) {
    try {
      return await send()
    } catch (error) {
      const { cause } = error as { cause?: { code?: unknown } }
      if (!NOT_REACHED.test(String(cause?.code)) || Date.now() > end) throw error
    }
    await sleep(pause, undefined, { ref: false })
  }
}
