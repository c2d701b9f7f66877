/*
 * Checks the functions that work on texts alone: what is read out of a message body, and how long
 * Markdown is cut to a size in bytes.
 */
import { expect, test } from 'vitest'
import { collectInboundMediaRefs, extractText, getExplicitMention } from './message-body'
import { splitMarkdownChunks } from './split-markdown'

test('a mixed message gives its texts, and the media of what it quotes once', () => {
  const image = (url: string) => ({ msgtype: 'image', image: { url } })
  // The last image lies five quotes below the body and must be left out, while u3, two quotes
  // down, is found.
  const quoted = { ...image('u3'), quote: { quote: { quote: image('too deep') } } }
  const body = {
    msgtype: 'mixed',
    mixed: {
      msg_item: [
        { msgtype: 'text', text: { content: 'a' } },
        image('u1'),
        7,
        { msgtype: 'text', text: { content: 'b' } },
      ],
    },
    quote: { ...image('u1'), file: { url: 'u2', aeskey: 'k', file_name: 'f' }, quote: quoted },
  }
  expect(extractText(body)).toBe('a\nb')
  expect(collectInboundMediaRefs(body)).toEqual([
    { kind: 'image', url: 'u1' },
    { kind: 'file', url: 'u2', aesKey: 'k', fileName: 'f' },
    { kind: 'image', url: 'u3' },
  ])
})

// The first two rows set the order: a false flag wins over a list with the bot, and an empty list
// over a true flag.
test.each([
  [{ isInAtList: false, mentions: ['bot'] }, false],
  [{ mentions: [], isMentioned: true }, false],
  [{ at_list: [{ userId: 'bot' }] }, true],
  [{ mentioned_list: ['@all'] }, true],
  [{ isMentioned: true }, true],
  [{}, undefined],
])('%j mentions the bot: %s', (body, isMentioned) => {
  expect(getExplicitMention(body, 'bot')).toBe(isMentioned)
})

test('a long text is cut into pieces of whole characters, each with its code closed', () => {
  // The line of 数据😀 has 200 bytes, 10 for each repeat, so it must be cut within itself.
  const text = `Title\n\`\`\`ts\n${'const a = 1\n'.repeat(9)}\`\`\`\n${'数据😀'.repeat(20)}\nend`
  const chunks = splitMarkdownChunks(text, 40)
  for (const chunk of chunks) {
    expect(Buffer.byteLength(chunk)).toBeLessThanOrEqual(40)
    // An odd number of parts means an even number of fences.
    expect(chunk.split('```').length % 2).toBe(1)
    expect(chunk).not.toContain('\uFFFD')
  }
  // Fences and line breaks may be added by the cutting, so they are left out of the comparison.
  const plain = (part: string) => part.replace(/```(ts)?|\n/g, '')
  expect(chunks.map(plain).join('')).toBe(plain(text))
  expect(splitMarkdownChunks('')).toEqual([])
})
