/*
 * Drives a running voice server over WebSocket and checks its messages, its close codes and the
 * requests that reach a local speech service. Server and service are started once and shared, and
 * the tests steer them through module variables: the model, the switch, the config resolver and
 * the service's refusal. A typical test sends its frames, waits until the socket is closed and
 * then compares what came back. The last test closes both server and service, so no other can
 * follow it.
 */
import { request } from 'node:http'
import { afterEach, expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { startSpeechService } from '../../../../tests/speech-service'
import { defaultOpenStreamFor } from './streams/open-stream'
import type { VoiceConfig } from './voice-config'
import { startVoiceServer } from './voice-server'

const service = await startSpeechService()
const KEY = 'sk-speech'
const ORIGIN = 'http://127.0.0.1:20000'
const logger = { debug: vi.fn(), info: vi.fn(), warn: vi.fn(), error: vi.fn() }
let isEnabled = true
let model = ''
/**
 * Reads the model when it is called, so a test picks its model by assigning the variable before it
 * connects.
 */
let resolveConfig = async (): Promise<VoiceConfig> => ({ model, baseUrl: service.baseUrl, apiKey: KEY })
const server = await startVoiceServer({
  token: 'secret',
  allowedOrigins: [ORIGIN],
  isEnabled: () => isEnabled,
  // Wrapped, so that a test can replace the variable while the server runs; passing the function
  // itself would fix the first one.
  resolveConfig: () => resolveConfig(),
  logger,
})

afterEach(() => {
  Object.assign(service, { refusal: undefined, audioBytes: 0 })
  // Emptied in place, because the service object holds these arrays. The model isn't reset here: a
  // test that depends on it sets its own.
  service.received.length = 0
  service.callers.length = 0
  isEnabled = true
})

/** Sends the frames at once, and keeps what comes back. */
function connect(...frames: (Buffer | string)[]) {
  const socket = new WebSocket(`${server.url}?token=secret`, { origin: ORIGIN })
  const messages: Record<string, unknown>[] = []
  socket.on('message', (data) =>
    messages.push(JSON.parse((data as Buffer).toString()) as Record<string, unknown>),
  )
  // Nothing waits for the ready message here, so audio can reach the server before its stream to
  // the service is open.
  socket.on('open', () => frames.forEach((frame) => socket.send(frame)))
  // Code and reason become one string, such as '1000 done'. It is awaited before the messages are
  // compared, since none can come after the close.
  const closed = new Promise<string>((resolve) =>
    socket.on('close', (code, reason) => resolve(`${code} ${reason.toString()}`)),
  )
  return { socket, messages, closed }
}

const control = (type: string) => JSON.stringify({ type })
const AUDIO = Buffer.alloc(3200)

test.each([
  {
    model: 'orvan3-asr-flash',
    heard: ['A whole recording.'],
    url: '/compatible-mode/v1/chat/completions',
  },
  {
    model: 'tolmi-asr-realtime',
    heard: ['word 1', 'word 2', 'word 2 word 3', 'word 2 word 3'],
    url: '/ws/v1/tasks',
  },
  {
    model: 'orvan3-asr-flash-realtime',
    heard: ['word 1 and', 'word 2 and', 'word 2', 'word 2 word 3 and', 'word 2 word 3 and'],
    url: '/ws/v1/realtime?model=orvan3-asr-flash-realtime',
  },
])('dictates by $model', async ({ heard, url, ...config }) => {
  ;({ model } = config)
  // The text frame between the audio frames is no JSON. It must neither end the dictation nor
  // count as audio: the checks below find the bytes of three frames, not of four.
  const { messages, closed } = connect(control('start'), AUDIO, 'noise', AUDIO, AUDIO, control('stop'))
  expect(await closed).toBe('1000 done')
  // The last text heard is the final one and those before it are interim. Four texts give ready,
  // three interim and one final; a single text gives ready with streaming false, then final.
  expect(messages).toEqual([
    { type: 'ready', streaming: heard.length > 1, model },
    ...heard.map((text, i) => ({ type: i === heard.length - 1 ? 'final' : 'interim', text })),
  ])
  // One entry means that the whole dictation took a single call, with the key in its header.
  expect(service.callers).toEqual([{ url, key: `Bearer ${KEY}` }])
  if (heard.length > 1) expect(service.audioBytes).toBe(3 * AUDIO.length)
  else {
    // A model that doesn't stream gets the recording as base64 within its request, so the audio is
    // cut out of the JSON to look at its WAV header.
    const [, audio] = /base64,([^"]+)/.exec(JSON.stringify(service.received))!
    const wav = Buffer.from(audio!, 'base64')
    // Three frames of 3200 bytes are 9600 bytes of sound, and the 44 bytes of the header make
    // 9644. Offset 24 holds the sample rate, offset 40 the length of the sound.
    expect([wav.length, wav.readUInt32LE(24), wav.readUInt32LE(40)]).toEqual([9644, 16_000, 9600])
  }
})

test.each(['tolmi-asr-realtime', 'orvan3-asr-flash-realtime'])(
  '%s is told the language, if it is known',
  async (model) => {
    const config = { model, baseUrl: service.baseUrl, apiKey: KEY, language: 'hu', keytermsContext: 'Tavrel' }
    // Opened without the voice server, as the language comes with the config. The stream is
    // aborted at once, because only what it sends on opening matters.
    const session = await defaultOpenStreamFor(config, { onInterim() {}, onError() {} })
    session.abort()
    expect(JSON.stringify(service.received)).toMatch(
      model.startsWith('tolmi') ? '"language_hints":["hu"]' : '{"language":"hu","corpus_text":"Tavrel"}',
    )
  },
)

test('a dictation without a word has an empty text', async () => {
  // The loop assigns the shared model variable, so each connection resolves its config with the
  // next model.
  for (model of ['orvan3-asr-flash', 'wendrax-realtime']) {
    // Neither a start nor audio comes before the stop, and the dictation must still end normally.
    const { messages, closed } = connect(control('stop'))
    expect(await closed).toBe('1000 done')
    expect(messages.at(-1)).toEqual({ type: 'final', text: '' })
  }
})

test('of a dictation that grows too long, what was said so far is written down', async () => {
  model = 'orvan3-asr-flash'
  const { socket, messages, closed } = connect(control('start'))
  // Waits for the ready message, which the comparison at the end skips with slice(1).
  await vi.waitFor(() => expect(messages).toHaveLength(1))
  for (let i = 0; i < 11; i++) {
    // Eleven frames make 11,000,000 bytes, while each stays below the server's limit of 1,048,576
    // bytes for one message. So it is the length of the whole recording that ends the dictation,
    // not an oversized frame.
    socket.send(Buffer.alloc(1_000_000))
    await new Promise((resolve) => setTimeout(resolve, 20))
  }
  expect(await closed).toBe('1011 voice error')
  expect(messages.slice(1)).toEqual([
    { type: 'interim', text: 'A whole recording.' },
    { type: 'error', message: 'Recording is too long for transcription (max ~5 minutes).' },
  ])
})

test.each([
  ['orvan3-asr-flash', 'Voice transcription request failed (401 Unauthorized): no [REDACTED]'],
  ['tolmi-asr-realtime', 'Voice stream failed (error): no [REDACTED]'],
  ['orvan3-asr-flash-realtime', 'no [REDACTED]'],
  ['gpt', "Voice model 'gpt' is not a supported transcription model."],
])('tells why %s gave no text, without the key', async (id, message) => {
  model = id
  // The service repeats the key in its answer, as a careless one might, so the expected messages
  // show that it is cut out before the text reaches the page.
  service.refusal = { status: 401, body: `no ${KEY}` }
  const { messages, closed } = connect(AUDIO, control('stop'))
  expect(await closed).toBe('1011 voice error')
  expect(messages.at(-1)).toEqual({ type: 'error', message })
})

test('a recording is sent again when the service could not take it', async () => {
  model = 'orvan3-asr-flash'
  service.refusal = { status: 503, body: 'busy' }
  const { messages, closed } = connect(AUDIO, control('stop'))
  // The refusal may be lifted only after the first request has arrived. Lifted earlier, that
  // request would succeed and nothing would be sent again.
  await vi.waitFor(() => expect(service.received).toHaveLength(1))
  service.refusal = undefined
  expect(await closed).toBe('1000 done')
  expect(messages.at(-1)).toEqual({ type: 'final', text: 'A whole recording.' })
})

test('ends with one error when the service hangs up', async () => {
  model = 'tolmi-asr-realtime'
  const { messages, closed } = connect(AUDIO)
  // Two messages are the ready one and a first interim text, so the stream is in use when the
  // service hangs up. The error is then the third, at index 2.
  await vi.waitFor(() => expect(messages).toHaveLength(2))
  service.hangUp()
  expect(await closed).toBe('1011 voice error')
  expect(messages[2]!.message).toContain('closed unexpectedly')
})

test('refuses whoever is not a page of the app', async () => {
  // Asks with a plain HTTP request, so that the status of a refusal can be read. An accepted
  // upgrade brings no response event and resolves to 'open' instead.
  const answerTo = (path: string, headers: Record<string, string>) =>
    new Promise((resolve, reject) => {
      const asked = request(server.url.replace('ws:', 'http:').replace('/voice/stream', path), { headers })
      asked.on('response', ({ statusCode }) => resolve(statusCode))
      asked.on('upgrade', () => resolve('open'))
      asked.on('error', reject).end()
    })
  const upgrade = {
    connection: 'Upgrade',
    upgrade: 'websocket',
    origin: ORIGIN,
    'sec-websocket-version': '13',
    'sec-websocket-key': Buffer.alloc(16).toString('base64'),
  }
  const good = '/voice/stream?token=secret'
  // Without the upgrade headers the request goes to the ordinary HTTP handler, which knows no path
  // or token.
  expect(await answerTo(good, {})).toBe(426)
  expect(await answerTo('/other?token=secret', upgrade)).toBe(404)
  expect(await answerTo('/voice/stream', upgrade)).toBe(401)
  expect(await answerTo(good, { ...upgrade, origin: 'https://example.com' })).toBe(403)
  isEnabled = false
  // The token is checked before the switch: a wrong one gets 401 even while voice is disabled, and
  // only the right one gets to the 403.
  expect(await answerTo('/voice/stream?token=wrong', upgrade)).toBe(401)
  expect(await answerTo(good, upgrade)).toBe(403)
})

test('serves four at a time; one that is discarded keeps its place until its work has ended', async () => {
  model = 'orvan3-asr-flash'
  let goOn = () => {}
  const pause = new Promise<void>((resolve) => (goOn = resolve))
  const resolveNow = resolveConfig
  // Holds every dictation at its first step until goOn is called, so that the four are surely
  // still at work when the fifth connects.
  resolveConfig = () => pause.then(resolveNow)
  const open = [1, 2, 3, 4].map(() => connect(AUDIO, control('stop')))
  await vi.waitFor(() => expect(open.every(({ socket }) => socket.readyState === socket.OPEN)).toBe(true))
  open[0]!.socket.send(control('abort'))
  // The client is closed at once, though its work still waits for the config.
  expect(await open[0]!.closed).toBe('1000 aborted')
  expect(open[0]!.messages).toEqual([])

  const late = connect(AUDIO)
  // Only three sockets are open by now, yet the fifth client is turned away: the place is counted
  // by the work, not by the socket.
  expect(await late.closed).toBe('1013 busy')
  goOn()
  expect(await Promise.all(open.slice(1).map(({ closed }) => closed))).toEqual(Array(3).fill('1000 done'))
  // Once the held work has ended, a new dictation finds a place again.
  expect(await connect(AUDIO, control('stop')).closed).toBe('1000 done')
  // The hook after each test doesn't restore this one.
  resolveConfig = resolveNow
})

test('closes open dictations when it is switched off, and when the app ends', async () => {
  model = 'tolmi-asr-realtime'
  const first = connect(AUDIO)
  await vi.waitFor(() => expect(first.messages).not.toEqual([]))
  isEnabled = false
  // The server looks at the switch once a second, so this close can take about that long.
  expect(await first.closed).toBe('1001 voice disabled')
  isEnabled = true
  const second = connect(AUDIO)
  await vi.waitFor(() => expect(second.messages).not.toEqual([]))
  // Two calls at once must share one shutdown, and both must resolve.
  await Promise.all([server.close(), server.close()])
  expect(await second.closed).toBe('1001 server shutting down')
  service.close()
})
