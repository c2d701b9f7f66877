import { setTimeout as sleep } from 'node:timers/promises'

const FIRST_PAUSE_MS = 1000
const LONGEST_PAUSE_MS = 30_000
/** A line may be cut for a while, and whoever asked still waits. */
const LONGEST_CUT_MS = 15 * 60_000

/** The platform has got nothing of such a request, so that it can be sent again. Of several addresses, the first one's error counts. */
const NOT_REACHED =
  /^(ECONNREFUSED|ENOTFOUND|EAI_AGAIN|ENETUNREACH|EHOSTUNREACH|ETIMEDOUT|UND_ERR_CONNECT_TIMEOUT)$/

/** Nor has it when it wants to be left alone for a while, or only the server before it has answered. */
const NOT_TAKEN = [429, 502, 503]

/** The platform has answered, but not as asked. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    answer: string,
  ) {
    super(`HTTP ${status}`, { cause: answer })
  }
}

/** Sends again while the platform can't be reached, or takes nothing, which a response or a `Refusal` says. */
export async function untilReached<Answer>(send: () => Promise<Answer>): Promise<Answer> {
  const end = Date.now() + LONGEST_CUT_MS
  for (let pause = FIRST_PAUSE_MS; ; pause = Math.min(pause * 2, LONGEST_PAUSE_MS)) {
    try {
      const answer = await send()
      if (!(answer instanceof Response && NOT_TAKEN.includes(answer.status)) || Date.now() > end)
        return answer
      await answer.body?.cancel()
    } catch (error) {
      const { cause } = error as { cause?: { code?: unknown } }
      const isPassing =
        error instanceof Refusal ? NOT_TAKEN.includes(error.status) : NOT_REACHED.test(String(cause?.code))
      if (!isPassing || Date.now() > end) throw error
    }
    await sleep(pause, undefined, { ref: false })
  }
}
