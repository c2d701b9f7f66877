/*
 * Fixes how a message, its attachments and hidden context become the blocks an engine gets, which
 * messages count as slash commands, and how waiting messages are handed over and confirmed. Most
 * block tests compare the blocks in sequence, so their order is part of the contract. The queue
 * test passes in the same `build` helper, so its items must have the very format that the block
 * tests fix.
 */
import { expect, test, vi } from 'vitest'
import type { PromptAttachment } from '../../core/agent-types'
import { MidTurnQueue } from './mid-turn-queue'
import {
  buildPromptBlocks,
  buildQueryPrompt,
  isSlashCommandPrompt,
  type HiddenContext,
} from './prompt-content'

const file = (name: string, more: Partial<PromptAttachment> = {}): PromptAttachment => ({
  type: 'text',
  path: '',
  name,
  mimeType: 'text/plain',
  size: 1,
  ...more,
})
/**
 * With data but an empty path it adds no text, only an image block, until a test gives it a stored
 * path.
 */
const image = file('a.png', { mimeType: 'image/png', base64: 'AAAA' })
const build = (message: string, attachments: PromptAttachment[], context?: HiddenContext) =>
  buildPromptBlocks(message, attachments, context, () => {})

test('files are named ahead of the message, images with data follow it', () => {
  const stored = file('b.csv', { path: '/school/b.csv', storedPath: '/kept/1_b.csv' })
  const pasted = file('c.txt', { text: 'hello' })
  // Without base64 this picture can only be named by its path and yields no image block. The
  // attachment `gone` has no path, text or data, so it leaves no trace in the blocks.
  const bareImage = file('d.png', { mimeType: 'image/png', path: '/d.png' })
  expect(build('Look', [image, stored, pasted, bareImage, file('gone')])).toEqual([
    {
      type: 'text',
      text: [
        "[Attached file: b.csv (the user's own at /school/b.csv)]\n[Stored at: /kept/1_b.csv]",
        '[Attached text: c.txt]\nhello',
        '[Attached file: d.png]\n[Stored at: /d.png]',
        'Look',
      ].join('\n\n'),
    },
    { type: 'image', data: 'AAAA', mimeType: 'image/png' },
  ])
  expect(build('', [image])).toEqual([{ type: 'image', data: 'AAAA', mimeType: 'image/png' }])
  // Image blocks carry no file name, so only the order of the names in the text tells the pictures
  // apart. The names must keep the order of the attachments and precede the question.
  const photos = ['IMG_2.jpg', 'IMG_1.jpg'].map((name) => ({ ...image, name, storedPath: `/kept/${name}` }))
  expect(build('Which is older?', photos)[0]).toMatchObject({
    text: expect.stringMatching(/IMG_2.*IMG_1.*Which/s) as string,
  })
  const [scan] = build('', [{ ...image, pageCount: 3, storedPath: '/kept/a.png' }])
  expect(scan).toMatchObject({ text: expect.stringContaining('3 pages') as string })
})

test('hidden context stands between text and images', () => {
  // Even an empty message gets a text block once there is context, here just the two line breaks
  // that set it off. The space in the session id must be encoded to fit in the URI.
  const blocks = build('', [image], { sessionId: 'a b', lasting: 'guide', ofTurn: 'now' })
  expect(blocks).toMatchObject([
    { type: 'text', text: '\n\n' },
    { resource: { text: 'guide' }, _meta: { hiddenFromPromptDisplay: true, isLasting: true } },
    {
      resource: {
        uri: 'lumet://dadud-context/a%20b',
        text: '<lumet_dadud_context>\nnow\n</lumet_dadud_context>',
      },
      _meta: { hiddenFromPromptDisplay: true },
    },
    { type: 'image' },
  ])
})

test.each([
  ['/compact', true],
  [' /compact now', true],
  ['/tmp/a.txt is broken', false],
  ['/ compact', false],
  ['do /compact', false],
])('%j is a slash command: %s', (message, isCommand) => {
  expect(isSlashCommandPrompt(message)).toBe(isCommand)
  expect(isSlashCommandPrompt(message, [image])).toBe(false)
})

test('a question on the side is one text', () => {
  expect(
    buildQueryPrompt({ prompt: 'Sum', systemPrompt: 'Be brief', outputSchema: { type: 'number' } }),
  ).toBe(
    'System instructions:\nBe brief\n\nReturn a JSON value that conforms to this schema:\n{\n  "type": "number"\n}\n\nSum',
  )
})

test('waiting messages go out once, and count as taken when the engine has recorded them', () => {
  const onDrained = vi.fn()
  const queue = new MidTurnQueue({ buildBlocks: build, onDrained, debug: () => {} })
  expect(queue.add({ message: ' ', attachments: [] })).toBe(false)
  queue.add({ message: ' one ', attachments: [], messageId: 'm1' })
  queue.add({ message: 'hint', attachments: [] })
  // The null for the message without an id keeps both arrays aligned by index.
  expect(queue.drain()).toEqual({ messages: ['one', 'hint'], messageIds: ['m1', null] })
  expect(queue.drain()).toEqual({ messages: [], messageIds: [] })
  expect(onDrained).not.toHaveBeenCalled()
  queue.confirm('m1')

  // One message with attachments turns the whole batch into items, so even the plain `two` comes
  // out as content blocks.
  queue.add({ message: '', attachments: [image], messageId: 'm2' })
  queue.add({ message: 'two', attachments: [] })
  expect(queue.drain()).toEqual({
    items: [
      { messageId: 'm2', content: build('', [image]), displayText: '[User message with attachments]' },
      { content: [{ type: 'text', text: 'two' }], displayText: 'two' },
    ],
  })
  // Three confirmations lead to two reports, and the messages without an id appear in neither.
  queue.confirm()
  queue.confirm()
  expect(onDrained.mock.calls).toEqual([
    [['m1'], true],
    [['m2'], true],
  ])
})
