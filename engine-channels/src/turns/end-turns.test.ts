/*
 * Checks that no waiting chat is left without word, whether the channel ends in order through
 * `endTurns` or is simply abandoned, as by a kill. Unanswered messages outlive the channel object:
 * a new channel reads them in `tellOfKilledTurns`.
 */
import { expect, test } from 'vitest'
import { aRecordingChannel } from '../testing/recording-channel'
import { anEnvelope } from '../testing/try-channel'
import { endTurns } from './end-turns'
import { tellOfKilledTurns } from './unanswered-messages'

async function aChannelWithWaitingChats() {
  // One session serves all chats, so while the first turn runs, messages from the others are
  // collected behind it.
  const { channel, bridge } = aRecordingChannel({ dispatchMode: 'collect', sessionScope: 'single' })
  let stopTurn = () => {}
  // The turn hangs until `cancelSession` lets it finish, with an answer that comes too late to be
  // sent.
  bridge.answer = () => new Promise((resolve) => (stopTurn = () => resolve('late')))
  bridge.cancelSession = async () => stopTurn()
  await channel.handleInbound(anEnvelope({ text: '/help' }))
  const first = channel.handleInbound(anEnvelope())
  await expect.poll(() => bridge.prompts).toHaveLength(1)
  for (const chatId of ['of bob', 'of bob', 'of eve'])
    await channel.handleInbound(
      anEnvelope({ chatId, text: 'me too', isGroup: chatId === 'of eve', isMentioned: true }),
    )
  channel.sent.length = 0
  return { channel, bridge, first }
}

test('at the end, every chat that waits hears of it, and nothing new begins', async () => {
  const { channel, bridge, first } = await aChannelWithWaitingChats()
  await endTurns(channel)
  await first
  // Four messages wait in three chats, and the two "of bob" share one notice.
  expect(channel.sent).toEqual(Array(3).fill(expect.stringContaining('ended without an answer')))
  expect(channel.sent.at(-1)).toMatch(/^> Ann: me too\n\n/)
  expect(bridge.prompts).toHaveLength(1)
  const next = aRecordingChannel().channel
  await tellOfKilledTurns(next)
  expect(next.sent).toEqual([])
})

test('after a kill, the next start tells every chat that waited, once', async () => {
  await aChannelWithWaitingChats()
  // The second start finds nothing, because telling the chats also clears the record.
  for (const chats of [3, 0]) {
    const { channel } = aRecordingChannel()
    await tellOfKilledTurns(channel)
    expect(channel.sent).toEqual(Array(chats).fill(expect.stringContaining('stopped before it could answer')))
    if (chats > 0) expect(channel.sent.at(-1)).toMatch(/^> Ann: me too\n\n/)
  }
})
