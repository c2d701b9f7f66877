import { setTimeout as sleep } from 'node:timers/promises'

/** These would be lost; whatever else is refused comes again by itself, or is outdated by then. */
const METHODS = ['sendMessage', 'sendDocument', 'deleteMessage']
const FIRST_PAUSE_S = 1
const LONGEST_PAUSE_S = 30
/** So do the answers begin that say that Telegram itself is in trouble. */
const UNREACHABLE = 500
/** In all, for one message: a line may be cut for hours, and whoever asked still waits. */
const MAX_WAIT_S = 24 * 60 * 60
/** Where Telegram answers, the trouble may be with this message alone, and the chat's others wait behind it. */
const MAX_TROUBLE_S = 15 * 60

/**
 * For each call. Telegram else visits every address in a message by itself: what an agent was made to write into one
 * would reach that host without a click.
 */
export const WITHOUT_PREVIEWS = { link_preview_options: { is_disabled: true } }

interface BotApiAnswer {
  ok: boolean
  error_code?: number
  parameters?: { retry_after?: number }
}

/**
 * Calls Telegram's Bot API, and sends a message again when Telegram has asked to be left alone for a while, or could not
 * be reached. Every program with a bot sends through here.
 */
export async function sendPatiently<Answer extends BotApiAnswer>(
  method: string,
  call: () => Promise<Answer>,
  signal?: AbortSignal,
): Promise<Answer> {
  if (!METHODS.includes(method)) return call()
  let pause = FIRST_PAUSE_S
  let trouble = 0
  for (let waited = 0; ;) {
    const outcome = await call().then(
      (answer) => ({ answer }),
      (error: unknown) => ({ error }),
    )
    const { parameters, error_code = 0 } = 'answer' in outcome ? outcome.answer : { error_code: UNREACHABLE }
    const wait = parameters?.retry_after ?? (error_code >= UNREACHABLE ? pause : 0)
    if ('answer' in outcome && error_code >= UNREACHABLE) trouble += wait
    if (wait === 0 || waited + wait > MAX_WAIT_S || trouble > MAX_TROUBLE_S || signal?.aborted) {
      if ('answer' in outcome) return outcome.answer
      throw outcome.error
    }
    if (!parameters?.retry_after) pause = Math.min(pause * 2, LONGEST_PAUSE_S)
    waited += wait
    // A program that ends doesn't stay for it.
    await sleep(wait * 1000, undefined, { signal, ref: false })
  }
}
