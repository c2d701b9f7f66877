/*
 * Keeps trying to connect a channel in the background, with growing pauses, until it works once or
 * the caller ends it. One abort signal stops the loop and cuts a pause short.
 */
import type { ChannelBase } from '@lumet/engine-channels/base/channel-base'
import { errorLine, logChannel } from '@lumet/engine-channels/text/channel-log'
import { tellOfKilledTurns } from '@lumet/engine-channels/turns/unanswered-messages'
import { waitAtMost } from '@lumet/core/time-limit'

const FIRST_PAUSE_MS = 5000
const LONGEST_PAUSE_MS = 300_000
const DISCONNECT_MS = 3000

/** Connects the channel, however often that takes. Gives the way to end it. */
export function keepConnected(channel: ChannelBase): () => Promise<void> {
  const stopping = new AbortController()
  const { signal } = stopping
  const stopped = new Promise<void>((resolve) => signal.addEventListener('abort', () => resolve()))

  async function connect() {
    // The pauses are 5, 10, 20, 40, 80 and 160 seconds, then 300 each time, as 320 is over the
    // limit.
    for (let pause = FIRST_PAUSE_MS; !signal.aborted; pause = Math.min(pause * 2, LONGEST_PAUSE_MS)) {
      try {
        await channel.connect()
        logChannel(channel, 'connected')
        // Awaited inside the try, so a failure here also leads to another attempt at connecting.
        return await tellOfKilledTurns(channel)
      } catch (error) {
        if (signal.aborted) return
        logChannel(channel, `connecting failed, next try in ${pause / 1000} s: ${errorLine(error)}`)
      }
      await waitAtMost(stopped, pause)
    }
  }

  void connect()
  return async () => {
    // Comes before disconnecting, or the loop could connect the channel again afterwards.
    stopping.abort()
    try {
      // A platform that doesn't answer must not hold up the end.
      await waitAtMost(Promise.resolve(channel.disconnect()), DISCONNECT_MS)
    } catch (error) {
      logChannel(channel, `disconnecting failed: ${errorLine(error)}`)
    }
  }
}
