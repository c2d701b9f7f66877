/*
 * Checks when an answer quotes its question, with two people asking in one group and a third
 * elsewhere. The bridge holds each answer back until the test lets it go, which fixes the order of
 * delivery.
 */
import { expect, test } from 'vitest'
import { aRecordingChannel } from '../testing/recording-channel'
import { allAnswered, anEnvelope } from '../testing/try-channel'

test('answers in a group say what they answer where several people waited for theirs', async () => {
  const { channel, bridge } = aRecordingChannel()
  const inGroup = { isGroup: true, isMentioned: true, chatId: 'g' }
  const ends: (() => void)[] = []
  bridge.answer = ({ text }) =>
    new Promise((resolve) => ends.push(() => resolve(text.includes('May') ? '5' : '6')))
  const asked = [
    channel.handleInbound(anEnvelope({ ...inGroup, text: 'Sales in\nMay?' })),
    channel.handleInbound(anEnvelope({ ...inGroup, text: 'and June?', senderId: 'bob', senderName: 'Bob' })),
    channel.handleInbound(anEnvelope({ text: 'June?', senderId: 'cem' })),
  ]
  await expect.poll(() => ends.length).toBe(3)
  // The last question, outside the group, is answered plainly. Bob's is quoted because Ann still
  // waits, and Ann's because Bob's answer overtook hers, though nobody else waits by then.
  for (const index of [2, 1, 0]) {
    ends[index]!()
    await asked[index]
  }
  expect(channel.sent).toEqual(['6', '> Bob: and June?\n\n6', '> Ann: Sales in May?\n\n5'])
  await allAnswered(channel)
})
