/*
 * Sends commands to one group's shared session, as a member who is allowed and as one who isn't.
 * The steps build on each other: "hello" opens the session that "/who" reports, and "/clear
 * CONFIRM" ends it, so the "/status" after it finds none.
 */
import { expect, test } from 'vitest'
import { aRecordingChannel } from '../testing/recording-channel'
import { anEnvelope } from '../testing/try-channel'

test('a shared session is told of, and ended only by those who may, and on purpose', async () => {
  const { channel } = aRecordingChannel({
    sessionScope: 'thread',
    allowedUsers: ['ann'],
    cwd: '/home/ann/shop',
    identity: { displayName: 'Shop "helper"' },
  })
  // Gives the latest text sent, which would be an earlier reply if this message got none.
  const say = async (text: string, senderId = 'ann') => {
    await channel.handleInbound(anEnvelope({ isGroup: true, isMentioned: true, text, senderId }))
    return channel.sent.at(-1)
  }
  await say('hello')
  // The quotes in the display name come out as spaces, hence the double space and the one at the
  // end.
  expect(await say('/who')).toBe(
    [
      'Channel: bot',
      'Identity: Shop  helper ',
      'Memory: bot',
      'Workspace: shop',
      'Session: active (shared by this group)',
    ].join('\n'),
  )
  expect(await say('/status', 'bob')).toBe('Only authorized members can view this shared session.')
  expect(await say('/clear confirm', 'bob')).toBe('Only authorized members can clear this shared session.')
  expect(await say('/clear')).toContain('Re-send with "confirm"')
  expect(await say('/clear CONFIRM')).toMatch(/^Session cleared/)
  expect(await say('/status')).toBe('Session: none\nAccess: open\nChannel: bot\nIdentity: bot\nMemory: chat')
  expect(await say('/help')).toMatch(
    /\/clear confirm — [^]*\n\/loop\n\nSend any text to chat with the agent\.$/,
  )
})
