/*
 * Winds up the turns of a channel before the program ends. Running turns that are already
 * cancelled or delivering are left to finish, while the others are abandoned and their chats told
 * that no answer comes. Notices and turn ends then share one time limit, so a stuck chat cannot
 * hold up the exit.
 */
import { waitAtMost } from '@lumet/core/time-limit'
import type { ChannelBase } from '../base/channel-base'
import { errorLine, logChannel } from '../text/channel-log'
import { abandonTurn } from './cancel-turn'
import { dropCollectBuffer } from './collect-buffer'
import { generationOf } from './turn-queue'
import { questionIn, tellEachChat } from './unanswered-messages'

const LONGEST_WAIT_MS = 3000
const ENDED =
  'The bot is being stopped, so this has ended without an answer. Please send it again later, and have the bot see first what of it is done already.'

/** Before the program ends: whoever waits for an answer hears that none will come. An answer on its way arrives. */
export async function endTurns(channel: ChannelBase): Promise<void> {
  const turns = [...channel.activePrompts]
  // Messages of these turns are left out of `waiting` too, so a chat whose answer is being
  // delivered doesn't also read that none will come.
  const ending = turns.filter(([, state]) => state.cancelled || state.deliveryStarted)
  const waiting = channel.unanswered
    .all()
    .filter((envelope) => !ending.some(([, state]) => state.envelope === envelope))

  // An unattended turn queued at generation 0 finds 1 when it starts, and throws before it prompts
  // the engine.
  for (const sessionId of channel.sessionQueues.keys()) {
    // What is queued behind drops itself.
    channel.sessionGenerations.set(sessionId, generationOf(channel, sessionId) + 1)
    dropCollectBuffer(channel, sessionId)
  }
  for (const turn of turns) {
    const [sessionId, state] = turn
    if (!ending.includes(turn)) abandonTurn(channel, state, sessionId, 'stop')
  }
  const places = waiting.map((envelope) => ({ ...envelope, question: questionIn(envelope) }))
  const replies = tellEachChat(places, ENDED).map(({ place, text }) => channel.reply(place, text))
  const ends = turns.map(([, { done }]) => done)
  // When time runs out there are no outcomes, so nothing is logged.
  const outcomes = (await waitAtMost(Promise.allSettled([...replies, ...ends]), LONGEST_WAIT_MS)) ?? []
  for (const outcome of outcomes)
    if (outcome.status === 'rejected')
      logChannel(channel, `the end of a turn could not be told: ${errorLine(outcome.reason)}`)
}
