import type { ChannelBase } from '../base/channel-base'
import { errorLine, logChannel } from '../text/channel-log'
import { abandonTurn } from './cancel-turn'
import { waitAtMost } from '@lumet/core/time-limit'

const LONGEST_WAIT_MS = 3000
const ENDED =
  'The bot is being stopped, so this request has ended without an answer. Please send it again later.'

/** Before the program ends: whoever waits for an answer hears that none will come. An answer on its way arrives. */
export async function endTurns(channel: ChannelBase): Promise<void> {
  const turns = [...channel.activePrompts].map(async ([sessionId, state]) => {
    if (state.cancelled || state.deliveryStarted) return state.done
    abandonTurn(channel, state, sessionId, 'stop')
    // Nobody waits for what runs by itself.
    if (state.envelope) await channel.reply(state, ENDED)
    await state.done
  })
  await waitAtMost(Promise.allSettled(turns), LONGEST_WAIT_MS).then((outcomes = []) => {
    for (const outcome of outcomes)
      if (outcome.status === 'rejected')
        logChannel(channel, `the end of a turn could not be told: ${errorLine(outcome.reason)}`)
  })
}
