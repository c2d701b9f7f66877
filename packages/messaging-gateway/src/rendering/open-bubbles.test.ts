/*
 * One OpenBubbles stores a bubble and a second one over the same folder takes it up as a new run
 * of the app would, then ends it through a fake adapter.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { MessagingAdapter } from '../messaging-adapter'
import { INTERRUPTED_LABEL, OpenBubbles } from './open-bubbles'

test('a chat hears of an answer that a crash cut off below all that was written since', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'bubbles-'))
  new OpenBubbles(folder).add({ platform: 'telegram', channelId: 'c', messageId: '0' })
  const chat: (string | undefined)[] = ['🔧 Bash…', 'Permission required']
  const adapter = {
    platform: 'telegram',
    sendText: async (_chat: string, text: string) => void chat.push(text),
    // The id is an index, so a deleted message leaves undefined and the later ones keep their
    // places.
    deleteMessage: async (_chat: string, messageId: string) => void (chat[Number(messageId)] = undefined),
  } as unknown as MessagingAdapter
  await new OpenBubbles(folder).endOld(adapter)
  expect(chat).toEqual([undefined, 'Permission required', INTERRUPTED_LABEL])
})
