/*
 * Plays session events into a Renderer and compares the messages that a fake chat ends up with.
 * The adapter writes into the shared chat array, where a message's index is its id, and counts
 * edits; both are reset before each test, which also gets a new Renderer. Time is faked and each
 * write takes 10 ms, so nothing reaches the chat until a test advances the clock. Within a test,
 * one play continues where the last left off, since they share the same binding.
 */
import type { SessionEventBody } from '@lumet/shared/protocol/session-events'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { normalizeBindingConfig, type BindingConfig } from '../bindings/binding-config'
import type { StoredBinding } from '../bindings/binding-store'
import type { MessagingAdapter } from '../messaging-adapter'
import { PlanTokens } from '../plans/plan-tokens'
import { Renderer } from './renderer'
import { splitText } from './texts'
import type { UnsentAnswers } from './unsent-answers'

/**
 * Small enough that short answers already need several messages: the 23 characters of '⚠️ Response
 * interrupted' arrive as two, which is why some checks join the chat with spaces.
 */
const MAX_LENGTH = 20

let renderer: Renderer
/** The chat's messages as its people see them. */
let chat: string[]
/**
 * Counts attempts, so an edit that the platform refuses is in it too.
 */
let edits: number
let fail: (text: string, isEdit: boolean) => string | undefined

beforeEach(() => {
  vi.useFakeTimers()
  renderer = new Renderer(new PlanTokens())
  chat = []
  edits = 0
  fail = () => undefined
})
afterEach(() => void vi.useRealTimers())

function anAdapter(messageEditing = true): MessagingAdapter {
  const write = async (text: string, place?: number) => {
    // A slow platform: the next events come before it has answered.
    await new Promise((resolve) => setTimeout(resolve, 10))
    const failure = fail(text, place !== undefined)
    if (failure) throw new Error(failure)
    if (text.length > MAX_LENGTH || !text.trim()) throw new Error(`not a message: ${text}`)
    if (place === undefined) chat.push(text)
    else chat[place] = text
    return { platform: 'telegram' as const, channelId: 'c', messageId: String(place ?? chat.length - 1) }
  }
  // Without deleteMessage and isNewest, no bubble counts as buried, and sendAnswer edits it in
  // place wherever editing is possible.
  return {
    capabilities: { messageEditing, inlineButtons: true, maxMessageLength: MAX_LENGTH },
    sendText: (_chat: string, text: string) => write(text),
    async editMessage(_chat: string, messageId: string, text: string) {
      edits++
      await write(text, Number(messageId))
    },
    sendTyping: async () => {},
    isConnected: () => true,
  } as unknown as MessagingAdapter
}

function play(config: Partial<BindingConfig>, events: SessionEventBody[], adapter = anAdapter()) {
  const binding = {
    id: 'b',
    channelId: 'c',
    config: normalizeBindingConfig('telegram', config),
  } as StoredBinding
  // Not awaited, so all events are handed over before the first write has finished.
  for (const event of events) void renderer.handle({ ...event, sessionId: 's' }, binding, adapter)
}

const delta = (text: string): SessionEventBody => ({ type: 'text_delta', delta: text })
const text = (text: string, isIntermediate = false): SessionEventBody => ({
  type: 'text_complete',
  text,
  isIntermediate,
  timestamp: 0,
  messageId: 'm',
})
const tool = (toolName: string): SessionEventBody => ({ type: 'tool_start', toolUseId: 't', toolName })
const toolResult: SessionEventBody = { type: 'tool_result', toolUseId: 't', result: '' }
const complete: SessionEventBody = { type: 'complete' }

test('a streamed answer grows in one message, and what exceeds it follows', async () => {
  play({ responseMode: 'streaming' }, [delta('Once upon')])
  await vi.advanceTimersByTimeAsync(20)
  expect(chat).toEqual(['Once upon'])
  play({ responseMode: 'streaming' }, [delta(' a'), delta(' time')])
  // The next edit is still not there three seconds later but comes within four, with both deltas
  // in it.
  await vi.advanceTimersByTimeAsync(3000)
  expect(chat).toEqual(['Once upon'])
  await vi.advanceTimersByTimeAsync(1000)
  expect([chat, edits]).toEqual([['Once upon a time'], 1])
  // These 33 characters split at the last space within 20; the first piece is what the chat
  // already shows, so it costs no edit.
  play({ responseMode: 'streaming' }, [text('Once upon a time there was a shop'), complete])
  await vi.advanceTimersByTimeAsync(100)
  expect(chat).toEqual(['Once upon a time', 'there was a shop'])
  await vi.advanceTimersByTimeAsync(60_000)
  expect(edits).toBe(1)
})

test('an answer that ends without its whole text, or whose edit fails, is still there in full', async () => {
  play({ responseMode: 'streaming' }, [delta('Cut'), delta(' short'), complete])
  await vi.advanceTimersByTimeAsync(100)
  expect(chat).toEqual(['Cut short'])
  fail = (_text, isEdit) => (isEdit ? 'gone' : undefined)
  play({ responseMode: 'streaming' }, [delta('One'), text('One two'), complete])
  await vi.advanceTimersByTimeAsync(100)
  expect(chat).toEqual(['Cut short', 'One', 'One two'])
})

test('a chat hears of an answer that was cut short, also by the death of the server before', async () => {
  // Nothing is under way in the chat here, so a mere cut stays silent; with wasKilled it hears of
  // it all the same.
  play({}, [{ type: 'complete', wasCutShort: true }])
  await vi.advanceTimersByTimeAsync(100)
  expect(chat).toEqual([])
  play({}, [{ type: 'complete', wasCutShort: true, wasKilled: true }])
  await vi.advanceTimersByTimeAsync(100)
  expect(chat.join(' ')).toBe('⚠️ Response interrupted')
})

test('edits become rarer while the platform refuses them', async () => {
  fail = (_text, isEdit) => (isEdit ? '429: Too Many Requests' : undefined)
  const editsWithin = async (ms: number) => {
    const before = edits
    for (let passed = 0; passed < ms; passed += 500) {
      play({ responseMode: 'streaming' }, [delta('x')])
      await vi.advanceTimersByTimeAsync(500)
    }
    return edits - before
  }
  // The first refused edit falls within 4 s, the next only after 10 s and before 12 s, so the wait
  // has grown well beyond the usual one of under 4 s.
  expect(await editsWithin(4000)).toBe(1)
  expect(await editsWithin(6000)).toBe(0)
  expect(await editsWithin(2000)).toBe(1)
})

test('the progress bubble skips what is outdated, and becomes the answer', async () => {
  const events = [
    tool('read'),
    toolResult,
    tool('write'),
    text('note', true),
    text('First'),
    tool('test'),
    toolResult,
  ]
  // All of these come before the first send, so the Outbox replaces a waiting status by the next,
  // and only the one after the last tool result is posted. 'First' is held back until the turn is
  // complete.
  play({}, events)
  await vi.advanceTimersByTimeAsync(100)
  expect([chat, edits]).toEqual([['💭 thinking…'], 0])
  play({}, [tool('count')])
  await vi.advanceTimersByTimeAsync(100)
  expect(chat).toEqual(['🔧 count…'])
  // 'First' and 'Second' make 13 characters with the blank line between them, so they fit into the
  // bubble's own message.
  play({}, [text('Second'), complete])
  await vi.advanceTimersByTimeAsync(100)
  expect(chat).toEqual(['First\n\nSecond'])
  // Its beginning is not the whole of it.
  play({}, [tool('sleep'), text('Half'), { type: 'complete', wasCutShort: true }])
  await vi.advanceTimersByTimeAsync(100)
  expect(chat.slice(1).join(' ')).toBe('Half ⚠️ Response interrupted')
  // Another question came with the word to stop.
  const asked = { type: 'user_message' } as SessionEventBody
  const interrupted = { type: 'interrupted', message: {} } as SessionEventBody
  play({}, [asked, text('Half'), interrupted, asked, text('Next'), complete])
  await vi.advanceTimersByTimeAsync(100)
  expect(chat.slice(4).join(' ')).toBe('Half ⚠️ Response interrupted Next')
  // What waited behind the first question may take long.
  play({}, [asked, tool('Query'), text('900'), asked, tool('Write')])
  await vi.advanceTimersByTimeAsync(100)
  // The second question has '900' sent without waiting for a complete event, and the new status
  // gets a message of its own below.
  expect(chat.slice(-2)).toEqual(['900', '🔧 Write…'])
})

test('an answer is kept for the next start until the chat has it, also while the next one comes', async () => {
  const kept = new Set<string>()
  const add = (_binding: StoredBinding, answer: string) => {
    kept.add(answer)
    return () => void kept.delete(answer)
  }
  renderer = new Renderer(new PlanTokens(), undefined, { add } as unknown as UnsentAnswers)
  play({}, [text('First'), tool('Read')])
  await vi.advanceTimersByTimeAsync(100)
  expect([...kept]).toEqual(['First'])
  play({}, [text('Second'), complete])
  // No time has passed since the play, so nothing is sent yet and neither part may be forgotten.
  expect([...kept]).toEqual(['First', 'Second'])
  await vi.advanceTimersByTimeAsync(100)
  expect([kept.size, chat.at(-1)]).toEqual([0, 'First\n\nSecond'])
})

test('without edits, and in quiet chats, only whole texts and warnings are sent', async () => {
  // Where editing is impossible, the delta 'On' is left out and each whole text becomes a message
  // of its own.
  play({ responseMode: 'streaming' }, [delta('On'), text('One'), text('Two'), complete], anAdapter(false))
  await vi.advanceTimersByTimeAsync(100)
  expect(chat).toEqual(['One', 'Two'])
  play({ responseMode: 'final_only' }, [tool('read'), text('note', true), text('Three'), complete, complete])
  play({ responseMode: 'final_only' }, [
    { type: 'info', message: 'Saved' },
    { type: 'info', message: 'Other model', level: 'warning' },
    { type: 'error', error: 'No model' },
  ])
  await vi.advanceTimersByTimeAsync(100)
  expect(chat).toEqual(['One', 'Two', 'Three', '⚠️ Other model', '❌ No model'])
})

// A cut goes to the better break, not the latest: with 8, 'aaa\nbbb' would fit, yet the line break
// wins over the space after it. A Chinese full stop serves as a break without any space. In the
// emoji case the limit of 4 falls between the two UTF-16 units of the emoji, so it moves whole to
// the next piece.
test.each([
  ['aaa bbb\n\nccc ddd', 12, ['aaa bbb', 'ccc ddd']],
  ['aaa\nbbb ccc', 8, ['aaa', 'bbb ccc']],
  ['见 一二三。四五六，七八九', 9, ['见 一二三。', '四五六，七八九']],
  ['一二三。四五六，七八九', 7, ['一二三。', '四五六，七八九']],
  ['aaaabbbbcc', 4, ['aaaa', 'bbbb', 'cc']],
  ['aaa😀b', 4, ['aaa', '😀b']],
  ['  \n ', 4, []],
])('%j in pieces of at most %i', (whole, maximum, pieces) => {
  expect(splitText(whole, maximum)).toEqual(pieces)
})
