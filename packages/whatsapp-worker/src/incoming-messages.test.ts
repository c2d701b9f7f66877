/*
 * Hands small hand-built messages to readIncoming and checks which ones become events for the app,
 * and with what text and names. Both tables vary one part of the message, the key or the text; the
 * other tests wrap the call in a local read that returns only what they compare. Nothing is
 * connected and no state passes between tests, so they can run in any order.
 */
import type { WAMessage, WAMessageKey } from 'baileys'
import { expect, test } from 'vitest'
import { readIncoming } from './incoming-messages'
import { createMessageId } from './own-message-id'

/**
 * The ":5" is a device number, which the chat names in the keys below lack. Both still count as
 * the same user, since only the part before it is compared.
 */
const OWN = { id: '111:5@s.whatsapp.net', lid: '999:5@lid' }
const ANN = '222@s.whatsapp.net'

test.each([
  ['another person', { remoteJid: ANN }, true],
  ['a group', { remoteJid: '333@g.us', participant: ANN }, false],
  ['a status', { remoteJid: 'status@broadcast', participant: ANN }, false],
  ['what the user writes to others', { remoteJid: ANN, fromMe: true }, false],
  ['the chat with oneself', { remoteJid: '111@s.whatsapp.net', fromMe: true }, true],
  ['the same under its hidden name', { remoteJid: '999@lid', fromMe: true }, true],
  [
    'what the app says there for another workspace',
    { remoteJid: '999@lid', fromMe: true, id: createMessageId(OWN.id) },
    false,
  ],
])('%s', (_from, key, isTaken) => {
  // A row's own id replaces 'm'. The plain 'm' cannot pass for an id of the app, because such an
  // id ends in six characters of a hash.
  const message = { key: { id: 'm', ...key }, message: { conversation: 'hi' }, messageTimestamp: 2 }
  const expected = isTaken ? { text: 'hi', channelId: key.remoteJid, timestamp: 2000 } : undefined
  const event = readIncoming(message, OWN, true)
  if (expected) expect(event).toMatchObject(expected)
  else expect(event).toBeUndefined()
  // Without self chat mode everything from the own account is dropped, even the rows that were
  // taken above.
  if ('fromMe' in key) expect(readIncoming(message, OWN, false)).toBeUndefined()
})

test('a chat is known by both of its names', () => {
  const read = (key: WAMessageKey) =>
    readIncoming({ key: { id: 'm', ...key }, message: { conversation: 'hi' } }, OWN, true)?.otherChannelId
  // For another person the second name comes with the key; for the chat with oneself it is
  // whichever own name the key does not use, with the device number cut off: 111:5 becomes 111.
  expect(read({ remoteJid: '333@lid', remoteJidAlt: ANN })).toBe(ANN)
  expect(read({ remoteJid: '999@lid', fromMe: true })).toBe('111@s.whatsapp.net')
})

test.each(['I am ill', '/unbind'])('what is forwarded is told from the own words: %s', (text) => {
  const message = { extendedTextMessage: { text, contextInfo: { isForwarded: true } } }
  const event = readIncoming({ key: { id: 'm', remoteJid: ANN }, message }, OWN, true)
  // The line put in front also keeps a forwarded "/unbind" from starting with a slash, which is
  // what marks a command.
  expect(event?.text).toBe(`Forwarded, written by somebody else:\n\n${text}`)
})

test('an answer to an earlier message tells which one', () => {
  const read = (quotedMessage: WAMessage['message']) => {
    const message = { extendedTextMessage: { text: 'cancel this one', contextInfo: { quotedMessage } } }
    return readIncoming({ key: { id: 'm', remoteJid: ANN }, message }, OWN, true)
  }
  const text = 'cancel this one'
  expect(read({ conversation: 'Order 1997' })).toMatchObject({ text, referencedText: 'Order 1997' })
  // The empty object is enough to count as a picture. Without a caption, the notice alone stands
  // for the quoted message.
  expect(read({ imageMessage: {} })?.referencedText).toMatch('a picture')
})

test('a caption counts as text, also in a message that vanishes, and an edit and what is not brought along are named', () => {
  const read = (message: WAMessage['message']) =>
    readIncoming({ key: { id: 'm', remoteJid: ANN }, message }, OWN, true)?.text
  const notice = "(Sent with a picture, which can't be read from WhatsApp.)"
  const look = { imageMessage: { caption: 'look' } }
  expect(read({ ephemeralMessage: { message: look } })).toBe(`look\n\n${notice}`)
  expect(read({ imageMessage: {} })).toBe(notice)
  expect(read({ locationMessage: {} })).toMatch('a location')
  expect(read({ imageMessage: { caption: '/new Sales' } })).toBe('/new Sales')
  // The other pictures of an album.
  expect(read({ associatedChildMessage: { message: { imageMessage: {} } } })).toBeUndefined()
  // An edit is read both bare and inside an outer editedMessage, which is unwrapped first.
  const edit = (conversation: string) => ({ protocolMessage: { editedMessage: { conversation } } })
  expect(read({ editedMessage: { message: edit('plus three') } })).toMatch(
    /^\(Changes an earlier.*\n\nplus three$/,
  )
  expect(read(edit('/unbind'))).toMatch(/^\(Changes/)
  expect(read({ reactionMessage: { text: '👍' } })).toBeUndefined()
})
