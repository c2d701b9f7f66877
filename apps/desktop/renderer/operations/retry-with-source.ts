import type { Effect } from '@/event-processor/effects'
import type { DesktopApi } from '../../transport/desktop-api'

/** Lets the turn that activated the source come to its end. */
const RETRY_DELAY_MS = 100
/** By then the slowest window has heard of it, too. */
const ALL_HAVE_HEARD_MS = 5000

type AutoRetry = Extract<Effect, { type: 'auto_retry' }>

const wait = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds))

/** Sends the message again that wanted a source. Every window of the workspace is told to: only the first one does. */
export async function retryWithSource(
  api: Pick<DesktopApi, 'sendMessage'>,
  { sessionId, sourceSlug, originalMessage }: AutoRetry,
): Promise<void> {
  const name = `retry ${sessionId} ${sourceSlug}`
  await navigator.locks.request(name, { ifAvailable: true }, async (lock) => {
    if (!lock) return
    await wait(RETRY_DELAY_MS)
    await api.sendMessage(sessionId, `${originalMessage}\n\n[${sourceSlug} activated]`).catch(() => {})
    await wait(ALL_HAVE_HEARD_MS)
  })
}
