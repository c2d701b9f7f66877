/*
 * Runs streamAnswer against an HTTP endpoint in the same process that plays back prepared answers.
 * A test fills `answers`, each request takes the first one off, and `requests` keeps what was
 * sent, so the number of answers also says how often the client may ask. Both lists last for the
 * whole file, and so does what the client learns about a model. Tests that compare all requests
 * therefore empty the list first, and one that needs an untaught model uses an id of its own.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { ChatMessage, ModelAnswer } from './chat-types'
import { streamAnswer } from './model-client'
import { ChatTooLong } from './request-errors'

/**
 * Without `status` the answer is a 200. `staysOpen` leaves the response unfinished, `isHangUp`
 * cuts the connection before a byte is sent, and `wish` becomes the retry-after header.
 */
let answers: { status?: number; body: string; staysOpen?: boolean; isHangUp?: boolean; wish?: string }[] = []
const requests: { model: string; messages: Record<string, unknown>[] }[] = []
const endpoint = createServer((request, response) => {
  let body = ''
  request.on('data', (part: Buffer) => (body += part.toString()))
  request.on('end', () => {
    requests.push(JSON.parse(body) as (typeof requests)[number])
    // There has to be an answer for each request: with none left, the next line throws inside the
    // handler.
    const answer = answers.shift()!
    if (answer.isHangUp) return request.socket.destroy()
    const headers = answer.wish ? { 'retry-after': answer.wish } : {}
    response.writeHead(answer.status ?? 200, headers).write(answer.body)
    if (!answer.staysOpen) response.end()
  })
})
beforeAll(() => new Promise<void>((resolve) => endpoint.listen(0, '127.0.0.1', resolve)))
afterAll(() => void endpoint.close())

/**
 * `chooseId` runs whenever the client asks which model to use, so a test can change the model
 * between two tries. The answer object is made here and filled in place; when streamAnswer
 * rejects, the caller gets the error alone.
 */
async function ask(
  messages: ChatMessage[] = [{ role: 'user', content: 'Hi' }],
  chooseId = () => 'm',
  apiKey?: string,
): Promise<ModelAnswer> {
  const baseUrl = `http://127.0.0.1:${(endpoint.address() as AddressInfo).port}`
  const model = (id: string) => ({ id, endpointModel: id, name: id, baseUrl, apiKey, extraBody: {} })
  const chooseModel = () => model(chooseId())
  const answer: ModelAnswer = { parts: [], toolCalls: [] }
  const { signal } = new AbortController()
  await streamAnswer({ chooseModel, messages, tools: [], signal, onText: () => {} }, answer)
  return answer
}

/**
 * Writes one event for each delta; the last carries the finish reason 'stop', those before it
 * null. No blank line follows the last event, so the client must also take one that the end of the
 * body cuts short.
 */
const stream = (...deltas: object[]) => ({
  body: deltas
    .map((delta, i) => ({ choices: [{ delta, finish_reason: deltas[i + 1] ? null : 'stop' }] }))
    .map((chunk) => `data: ${JSON.stringify(chunk)}`)
    .join('\n\n'),
})
/**
 * Fields left undefined vanish in the JSON, which is how a piece comes without number, id or name.
 * `args` may also be an object, as some endpoints do not send text there.
 */
const piece = (args: unknown, id?: string, name?: string, index?: number) => ({
  tool_calls: [{ index, id, function: { name, arguments: args } }],
})

// Each row has to end as the same two calls. A new id starts a call even under a used number, and
// a piece without id or name continues the latest one. In 'mixed' the ids sort the pieces: '{"a'
// and '":1}' go to x, '{' and '}' to y. In 'said twice' the repeated arguments must not be
// appended, or x would end as '{"a":1}{"a":1}'.
test.each([
  ['all numbered alike', [piece('{"a', 'x', 'one', 0), piece('":1}', '', '', 0), piece('{}', 'y', 'two', 0)]],
  [
    'in no list',
    [piece('', 'x', 'one'), piece('{"a":1}'), piece('', 'y', 'two'), piece('{}')].map(({ tool_calls }) => ({
      tool_calls: tool_calls[0],
    })),
  ],
  ['not numbered', [piece('{"a', 'x', 'one'), piece('":1}'), piece({}, 'y', 'two')]],
  ['mixed', [piece('{"a', 'x', 'one'), piece('{', 'y', 'two'), piece('":1}', 'x'), piece('}', 'y')]],
  [
    'said twice',
    [piece('{"a":1}', 'x', 'one', 0), piece('{"a":1}', 'x', 'one', 0), piece('{}', 'y', 'two', 1)],
  ],
])('calls that are %s are told apart', async (_how, deltas) => {
  answers = [stream(...deltas)]
  expect((await ask()).toolCalls).toMatchObject([
    { id: 'x', name: 'one', arguments: '{"a":1}' },
    { id: 'y', name: 'two', arguments: '{}' },
  ])
})

test('calls that are numbered alike and have no ids are told apart', async () => {
  // With neither ids nor distinct numbers the name decides: the second 'one' continues the first,
  // and 'two' starts a new call.
  answers = [stream(piece('{"a":', '', 'one', 0), piece('1}', '', 'one', 0), piece('{}', '', 'two', 0))]
  expect((await ask()).toolCalls).toMatchObject([
    { name: 'one', arguments: '{"a":1}' },
    { name: 'two', arguments: '{}' },
  ])
})

test('an answer is taken once, also where its endpoint repeats it and leaves the line open', async () => {
  const { body } = stream({ content: 'Ye' }, { content: 's' })
  const whole = JSON.stringify({ choices: [{ message: { content: 'Yes' } }] })
  // In the first answer the full text follows its own deltas, and taking both would give 'YesYes'.
  // As the connection stays open, the client has to stop by itself. The second is plain JSON
  // without any event lines.
  answers = [{ body: `${body}\n\ndata: ${whole}\n\ndata: [DONE]\n\n`, staysOpen: true }, { body: whole }]
  expect((await ask()).parts).toEqual([{ text: 'Yes' }])
  expect((await ask()).parts).toEqual([{ text: 'Yes' }])
})

test('an answer counts also as a whole and in parts, and half of one does not', async () => {
  const parts = [{ thinking: [{ text: 'Hm' }] }, { text: 'Yes' }]
  answers = [{ body: JSON.stringify({ choices: [{ message: { content: parts }, finish_reason: 'stop' }] }) }]
  expect((await ask()).parts).toEqual([{ text: 'Hm', thought: true }, { text: 'Yes' }])
  answers = [stream({ refusal: 'No' })]
  expect((await ask()).parts).toEqual([{ text: 'No' }])
  // Text has arrived here, but the finish reason 'error' makes the answer a failure. The next one
  // announces tool calls and brings none, which is a failure too.
  answers = [{ body: 'data: {"choices":[{"delta":{"content":"Ye"},"finish_reason":"error"}]}' }]
  await expect(ask()).rejects.toThrow('broke off')
  answers = [{ body: 'data: {"choices":[{"delta":{},"finish_reason":"tool_calls"}]}' }]
  await expect(ask()).rejects.toThrow('did not arrive')
})

test('an answer without an end is cut', async () => {
  const piece = { content: 'on and on '.repeat(100) }
  // 1500 pieces of 1000 characters make 1,500,000. The text is cut at 1,000,000, and the finish
  // reason becomes 'length' although the stream ends with 'stop'.
  answers = [{ body: stream(...Array<object>(1500).fill(piece)).body }]
  const { parts, finishReason } = await ask()
  expect([parts[0]!.text!.length, finishReason]).toEqual([1_000_000, 'length'])
  // Eleven million characters without a line end hold no event to keep, so this is an error and
  // not a cut answer. A long refusal, below, still has its beginning quoted.
  answers = [{ body: 'x'.repeat(11_000_000) }]
  await expect(ask()).rejects.toThrow('without an end')
  answers = [{ status: 400, body: 'No. '.repeat(1_000_000) }]
  await expect(ask()).rejects.toThrow('No. No.')
})

test('a call that its gateway ends before its arguments came counts as cut', async () => {
  const chunk = JSON.stringify({ choices: [{ delta: piece('', 'x', 'clear', 0) }] })
  // The stream ends in good order but gave no finish reason, and the arguments are still empty.
  // Reporting 'length' keeps this from passing for a call that takes no arguments.
  answers = [{ body: `data: ${chunk}\n\ndata: [DONE]\n\n` }]
  expect(await ask()).toMatchObject({ finishReason: 'length', toolCalls: [{ name: 'clear' }] })
})

test('tokens are counted also where their endpoint writes texts, and zeros after them', async () => {
  // The text '10' has to be added as a number, giving 15 and not '105'. The zero that comes later
  // must not replace the count before it, and the total is summed, as the endpoint sends none.
  const counts = [{ prompt_tokens: '10', completion_tokens: 5 }, { prompt_tokens: 0 }]
  const lines = counts.map((usage) => `data: ${JSON.stringify({ choices: [], usage })}`)
  answers = [{ body: [stream({ content: 'Yes' }).body, ...lines].join('\n\n') }]
  expect((await ask()).usage).toEqual({ inputTokens: 10, outputTokens: 5, totalTokens: 15 })
})

test('an answer is whole also where its endpoint says that all is well', async () => {
  const { body } = stream({ content: 'Yes' })
  // This chunk comes after the finish reason. That it has an `error` field at all must not undo
  // the text already received.
  answers = [{ body: `${body}\n\ndata: {"choices":[],"error":"","msg":"success"}\n\n` }]
  expect((await ask()).parts).toEqual([{ text: 'Yes' }])
})

// A tag may be split between pieces, so a possible beginning such as '<' is held back until more
// arrives. In the second row it turns out to be text, and a tag after other text stays text as
// well. In the third the stream ends first, and what was held back must still come out.
test.each([
  {
    pieces: ['\n<thi', 'nk>Hm, ', 'so</th', 'ink>\n\nYes'],
    parts: [{ text: 'Hm, so', thought: true }, { text: 'Yes' }],
  },
  { pieces: ['<', ' 5, or <think>'], parts: [{ text: '< 5, or <think>' }] },
  { pieces: ['<th'], parts: [{ text: '<th' }] },
])('thoughts that stand in the answer itself are told apart in $pieces', async ({ pieces, parts }) => {
  answers = [stream(...pieces.map((content) => ({ content })))]
  expect((await ask()).parts).toEqual(parts)
})

test('a model that wants other fields than most gets them once it says so', async () => {
  const call = { id: 'x', type: 'function' as const, function: { name: 'one', arguments: '{}' } }
  const said: ChatMessage = { role: 'assistant', content: null, reasoning_content: 'Hm', tool_calls: [call] }
  // Each refusal teaches one thing, and each new try keeps what was learned before. The fourth
  // request passes; the second call to `ask` uses the fifth answer and gets through at once, as
  // the lessons are remembered.
  answers = [
    { status: 422, body: '{"loc":["body","stream_options"],"msg":"Extra inputs are not permitted"}' },
    { status: 400, body: 'reasoning_content is missing' },
    { status: 400, body: "Invalid 'messages[1].tool_calls[0].id': string too long" },
    stream({}),
    stream({}),
  ]
  requests.length = 0
  await ask([said])
  await ask([said])
  expect(requests.map((request) => 'stream_options' in request)).toEqual([true, false, false, false, false])
  const { reasoning_content: _thoughts, ...plain } = said
  const whole = { ...said, content: '' }
  const short = { ...whole, tool_calls: [{ ...call, id: expect.stringMatching(/^\w{9}$/) as string }] }
  // Thoughts are left out until the endpoint asks for them. The third request has them, with an
  // empty text in place of null, and from the fourth on the call's id is nine characters long.
  expect(requests.map(({ messages }) => messages[0])).toEqual([plain, plain, whole, short, short])
})

// The wording alone has to reveal the cause, wherever the message stands in the JSON. The last row
// even comes with status 200, as an event of the stream.
test.each([
  { status: 400, body: '{"error":{"message":"Range of input length should be [1, 129024]"}}' },
  { status: 400, body: '[{"error":{"message":"Your request exceeded model token limit: 8192"}}]' },
  { status: 400, body: '{"message":"Prompt exceeds max length"}' },
  { body: 'data: {"error":{"message":"the request exceeds the available context size"}}\n\n' },
])('$body says that the chat is too long', async (answer) => {
  answers = [answer]
  await expect(ask()).rejects.toThrow(ChatTooLong)
})

test('an endpoint that hangs up, or says only in its answer that it is busy, is asked again', async () => {
  // The text speaks of exceeded tokens but means a rate, so it must lead to another try and not to
  // ChatTooLong.
  const busy = { body: 'data: {"error":{"code":429,"message":"Exceeded 40000 tokens per minute"}}\n\n' }
  answers = [busy, { body: '', isHangUp: true }, stream({ content: 'Yes' })]
  expect((await ask()).parts).toEqual([{ text: 'Yes' }])
  // One that always does, such as behind a firewall, is told of at once.
  answers = [
    { body: '', isHangUp: true },
    { body: '', isHangUp: true },
  ]
  await expect(ask()).rejects.toThrow("can't be reached")
  const { body } = stream({ content: 'We' }, {})
  // Part of the text has arrived before the endpoint says that it is busy. Asking again could
  // repeat that part, so the error is passed on, and no second answer is prepared.
  answers = [{ body: `${body.split('\n\n')[0]}\n\n${busy.body}` }]
  await expect(ask()).rejects.toThrow('per minute')
})

test('an endpoint that takes few pictures still gets the newest', async () => {
  const picture = { type: 'image_url' as const, image_url: { url: 'data:image/png;base64,AAAA' } }
  const message = (text: string): ChatMessage => ({
    role: 'user',
    content: [{ type: 'text', text }, picture],
  })
  answers = [{ status: 400, body: 'At most 1 image(s) may be provided' }, stream({ content: 'Seen' })]
  await ask([message('Old'), { role: 'assistant', content: 'Yes' }, message('New')])
  const [old, , newest] = requests.at(-1)!.messages
  expect(old!.content).toMatch(/^Old/)
  expect(newest).toEqual(message('New'))
  // What was said before is summed up first.
  const said: ChatMessage[] = [
    { role: 'user', content: 'Hi' },
    { role: 'assistant', content: 'Hello' },
  ]
  // Here an earlier exchange could be summed up, so the refusal is passed on with the picture
  // still in place, and the second answer stays unused.
  answers = [{ status: 400, body: 'Over the maximum context length' }, stream({ content: 'Unseen' })]
  await expect(ask([...said, message('New')])).rejects.toThrow('does not fit')
  // A summary would not make the picture itself smaller, and a tool would only give it again.
  const called = { id: 'a', type: 'function' as const, function: { name: 'look', arguments: '{}' } }
  const working: ChatMessage = { role: 'assistant', content: null, tool_calls: [called] }
  // The first chat has nothing before the question but the tool call that is part of the work on
  // it. The second is the chat that was just rejected under 400; with 413 the client leaves the
  // picture out and asks again.
  for (const [status, chat] of [
    [400, [said[0]!, working, message('New')]],
    [413, [...said, message('New')]],
  ] as const) {
    answers = [{ status, body: 'Over the maximum context length' }, stream({ content: 'Unseen' })]
    expect((await ask([...chat])).parts).toEqual([{ text: 'Unseen' }])
  }
  answers = [{ body: 'data: {"error":"This model takes no images"}' }, stream({ content: 'Unseen' })]
  expect((await ask([message('New')])).parts).toEqual([{ text: 'Unseen' }])
})

test('a key that no header takes is not told', async () => {
  // No answer is prepared, since the line break in the key makes the header invalid before
  // anything is sent. The error quotes the header, so the key in it has to be masked.
  await expect(ask(undefined, undefined, 'secret\nkey')).rejects.toThrow(/"Bearer \*\*\*" is an invalid/)
})

test('a gateway that answers with a page says in its title what it misses', async () => {
  const page = '<html>\n<head><title>400 No required SSL certificate was sent</title></head><body>nginx'
  answers = [{ status: 400, body: page }]
  // The pattern ends with the title, so the rest of the page, such as 'nginx', must not get into
  // the message. Below, a page that comes with status 200 is an error too.
  await expect(ask()).rejects.toThrow(/answered 400: 400 No required SSL certificate was sent$/)
  answers = [{ body: '<!doctype html>\n<title>Sign in to the network</title>' }]
  await expect(ask()).rejects.toThrow(/web page in place of an answer. Sign in to the network$/)
})

test('calls that another model made are signed for an endpoint that checks who made them', async () => {
  const call = { id: 'x', type: 'function' as const, function: { name: 'one', arguments: '{}' } }
  const own = { ...call, extra_content: 'own signature' }
  const said = (...tool_calls: object[]) => ({ role: 'assistant', content: null, tool_calls }) as ChatMessage
  answers = [
    { status: 400, body: 'Function call is missing a thought_signature' },
    stream({ content: 'Yes' }),
  ]
  requests.length = 0
  // The id 'signing' keeps this apart from 'm', which an earlier test has taught to send short ids
  // and empty texts; the messages expected here still have 'x' and null.
  await ask([said(call, call), said(own, call)], () => 'signing')
  const signed = { ...call, extra_content: { google: { thought_signature: expect.any(String) as string } } }
  // A signature is added to the first call of a message, and the second goes without. Where the
  // first call brings its own, the message is sent as it was.
  expect(requests.at(-1)!.messages).toEqual([said(signed, call), said(own, call)])
})

test('a model that the user chooses while another is busy is asked at once', async () => {
  answers = [{ status: 529, body: 'Overloaded', wish: '50' }, stream({ content: 'Yes' })]
  requests.length = 0
  const start = Date.now()
  // The choice changes a second after the start, once the first request has been refused, so it
  // falls into the wait. The endpoint wished for 50 seconds; an end within 40 shows that the new
  // model did not have to sit them out.
  const { parts } = await ask(undefined, () =>
    requests.length > 0 && Date.now() > start + 1000 ? 'free' : 'm',
  )
  expect(parts).toEqual([{ text: 'Yes' }])
  expect(requests.map(({ model }) => model)).toEqual(['m', 'free'])
  expect(Date.now() - start).toBeLessThan(40_000)
})
