/*
 * Sends webhooks to an HTTP receiver that the tests start themselves, from a single request
 * through retries to the queue kept in a workspace folder. The tests share `receiver`: its
 * `answer` is replaced to play the remote server, and its `received` list tells what arrived. Both
 * are reset before each test, together with the folder and the token variable. Single requests go
 * through `send`, repeated ones through `executeWithRetry`, and what is left for later through
 * `callWebhooks` and then `sendDueWebhooks`. The steps of the queue test build on one another, so
 * their order matters.
 */
import { mkdirSync, mkdtempSync, readFileSync, renameSync, rmdirSync, statSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { startWebhookReceiver, type WebhookReceiver } from '../../../../../tests/webhook-receiver'
import type { WebhookAction } from '../automations-schema'
import { AUTOMATIONS_HISTORY_FILE, readAutomationHistory } from '../history/history-store'
import { EndpointRateLimiter } from './endpoint-rate-limiter'
import { AUTOMATIONS_RETRY_QUEUE_FILE, readRetryQueue, replaceInRetryQueue } from './retry-queue'
import { sendDueWebhooks } from './retry-scheduler'
import { callWebhooks } from './webhook-handler'
import { executeWebhookRequest } from './webhook-request'
import { executeWithRetry } from './webhook-retry'

let receiver: WebhookReceiver
let root: string

beforeAll(async () => {
  receiver = await startWebhookReceiver()
})
afterAll(() => receiver.close())
beforeEach(() => {
  // A new folder for each test, so that no queue or history of an earlier one is read.
  root = mkdtempSync(join(homedir(), 'workspace-'))
  receiver.received = []
  receiver.answer = (response) => void response.end('OK')
  vi.stubEnv('LUMET_WH_TOKEN', 'top-secret')
})
afterEach(() => void vi.unstubAllEnvs())

/**
 * The name holds quotes, an ampersand and a reference to the secret. So it shows whether a value
 * is escaped for the place it goes to, and whether a reference inside a value is wrongly expanded
 * in turn.
 */
const event = new Map([
  ['LUMET_SESSION_NAME', 'Say "hi" & $LUMET_WH_TOKEN'],
  ['LUMET_SESSION_ID', 's1'],
])
/**
 * The request is the last one to arrive, which after a redirect is the one to the new address. It
 * is undefined when nothing arrived, so tests of such failures look at `result` alone.
 */
const send = async (action: Partial<WebhookAction>, variables?: typeof event) => {
  const result = await executeWebhookRequest({ type: 'webhook', url: receiver.url, ...action }, variables)
  return { result, request: receiver.received.at(-1)! }
}

test('a redirect that asks for the body again gets it', async () => {
  // A 308 keeps the method and the body, whereas clients commonly turn a POST into a GET after a
  // 301 or 302.
  receiver.answer = (response, { path }) =>
    void (path === '/old' ? response.writeHead(308, { location: '/new' }).end() : response.end())
  const { result, request } = await send({ url: `${receiver.url}/old`, body: { sum: 5 } })
  expect(result).toMatchObject({ success: true })
  expect(request).toMatchObject({ method: 'POST', path: '/new', body: '{"sum":5}' })
})

test('keys stay with their receiver when it redirects, and out of what is kept', async () => {
  const other = await startWebhookReceiver()
  receiver.answer = (response) => void response.writeHead(307, { location: other.url }).end()
  const auth = { type: 'basic', username: 'ann', password: 'a-long-password' } as const
  const action = { auth, headers: { 'X-Api-Key': 'the-api-key' }, captureResponse: true }
  await send(action)
  // This has to hold first: if the second receiver got nothing, the missing headers below would
  // prove nothing.
  expect(other.received).toHaveLength(1)
  expect(other.received[0]!.headers).not.toHaveProperty('x-api-key')
  expect(other.received[0]!.headers).not.toHaveProperty('authorization')
  other.close()
  // The receiver now repeats the headers in its answer. The password travels in base64 together
  // with the user name, so hiding it only as it was written would not be enough.
  receiver.answer = (response, { headers }) =>
    void response.end(`${headers.authorization}, ${String(headers['x-api-key'])}`)
  expect((await send(action)).result.responseBody).toBe('Basic ***, ***')
})

test('variables go in where they can do no harm, and secrets never come out', async () => {
  receiver.answer = (response, { headers }) => void response.end(`Who is ${headers.authorization}?`)
  const { result, request } = await send(
    {
      url: `${receiver.url}/$LUMET_WH_TOKEN?name=$LUMET_SESSION_NAME`,
      auth: { type: 'bearer', token: '$LUMET_WH_TOKEN' },
      headers: { 'X-Session': '${LUMET_SESSION_ID}', 'X-Home': 'a$HOME' },
      body: { text: ['$LUMET_SESSION_NAME'], count: 2 },
      captureResponse: true,
    },
    event,
  )
  // The secret comes from the environment and the name from the event, percent-encoded: the space
  // becomes `%20`, `&` becomes `%26` and `$` becomes `%24`, so it can't add a parameter. `HOME` is
  // neither a webhook variable nor part of the event, so it becomes empty and `a$HOME` arrives as
  // `a`.
  expect(request).toMatchObject({
    method: 'POST',
    path: '/top-secret?name=Say%20%22hi%22%20%26%20%24LUMET_WH_TOKEN',
    headers: {
      authorization: 'Bearer top-secret',
      'x-session': 's1',
      'x-home': 'a',
      'content-type': 'application/json',
    },
  })
  expect(JSON.parse(request.body)).toEqual({ text: ['Say "hi" & $LUMET_WH_TOKEN'], count: 2 })
  expect(result).toMatchObject({ statusCode: 200, success: true, responseBody: 'Who is Bearer ***?' })
  expect(JSON.stringify(result)).not.toContain('top-secret')
})

// A body given as text is filled in as it stands, without having to be JSON first, so
// `{"id":${LUMET_SESSION_ID}}` goes out as `{"id":s1}`. In a form, null becomes an empty value.
// The basic case needs UTF-8: `ő:` is the bytes C5 91 3A, in base64 `xZE6`.
test.each<[string, Partial<WebhookAction>, { body?: string; type?: string; authorization?: string }]>([
  ['a GET has no body', { method: 'GET', body: { a: 1 } }, { body: '' }],
  ['a type of its own', { headers: { 'content-type': 'text/plain' }, body: 'x' }, { type: 'text/plain' }],
  ['a form', { bodyFormat: 'form', body: { a: null, b: 1, c: 'd e' } }, { body: 'a=&b=1&c=d+e' }],
  ['a raw text', { bodyFormat: 'raw', body: '$LUMET_SESSION_ID' }, { body: 's1' }],
  ['JSON as text', { body: '{"n":"$LUMET_SESSION_NAME"}' }, { body: expect.stringContaining('\\"hi\\"') }],
  ['JSON only when filled in', { body: '{"id":${LUMET_SESSION_ID}}' }, { body: '{"id":s1}' }],
  ['basic', { auth: { type: 'basic', username: 'ő', password: '' } }, { authorization: 'Basic xZE6' }],
])('%s', async (_case, action, expected) => {
  const { request } = await send(action, event)
  const { 'content-type': type, authorization } = request.headers
  expect({ body: request.body, type, authorization }).toMatchObject(expected)
})

test('of an answer without an end, only the start is read', async () => {
  receiver.answer = (response) => {
    const pour = (): void => {
      // `write` returns false once the buffer is full, and `drain` starts the loop again. Only a
      // client that drops the connection ends it, by way of `destroyed`.
      while (!response.destroyed && response.write('x'.repeat(65_536))) continue
    }
    response.on('drain', pour)
    pour()
  }
  const kept = await send({ captureResponse: true })
  expect(kept.result.responseBody).toBe(`${'x'.repeat(4096)}...(truncated)`)
  // Without `captureResponse` the status alone settles the result. Waiting for the end of this
  // body would never succeed.
  expect((await send({})).result).toMatchObject({ success: true, statusCode: 200 })
})

test('what fails says why', async () => {
  const error = async (action: Partial<WebhookAction>) => (await send(action)).result.error
  // The message shows the address as it was written, so the value of the variable stays out of it.
  expect(await error({ url: '$LUMET_WH_TOKEN' })).toBe(
    'Invalid URL after variable expansion: "$LUMET_WH_TOKEN"',
  )
  vi.stubEnv('LUMET_WH_TOKEN', 'file:///etc/passwd')
  expect(await error({ url: '$LUMET_WH_TOKEN' })).toContain('Invalid URL scheme "file:"')
  // Port 1 is one that fetch refuses by itself. A client without that rule finds nobody listening
  // there, hence the two messages.
  expect(await error({ url: 'http://127.0.0.1:1' })).toMatch(/bad port|ECONNREFUSED/)
  // A header can't hold a line break. The pattern is tied to the start, so a message that begins
  // with the token would not match.
  expect(await error({ auth: { type: 'bearer', token: 'secret\nkey' } })).toMatch(
    /^What was given is an invalid/,
  )
  receiver.answer = (response) => void response.writeHead(404).end()
  expect(await error({})).toBe('HTTP 404 Not Found')
  // The request is taken but never answered, so only the timeout can end it, and the status stays
  // 0.
  receiver.answer = () => {}
  const slow = await executeWebhookRequest({ type: 'webhook', url: receiver.url }, undefined, {
    timeoutMs: 50,
  })
  expect(slow).toMatchObject({
    statusCode: 0,
    success: false,
    error: expect.stringContaining('timed out after 50ms'),
  })
})

test('only a failure that may pass is tried again', async () => {
  const tries = async (status: number | 'end' | 'resetAndDestroy') => {
    receiver.answer = (response) =>
      void (typeof status === 'number' ? response.writeHead(status).end() : response.socket![status]())
    const action: WebhookAction = { type: 'webhook', url: receiver.url }
    // The first try counts too: two delays allow for three attempts at most, which is what 503
    // gets. A millisecond each keeps the test short.
    return (await executeWithRetry(action, undefined, { delays: [1, 1] })).attempts
  }
  expect([await tries(200), await tries(404), await tries(503)]).toEqual([1, 1, 3])
  // A gateway lost patience with a receiver that may still be at work.
  expect(await tries(504)).toBe(1)
  // It hung up, perhaps after its work.
  expect([await tries('end'), await tries('resetAndDestroy')]).toEqual([1, 1])
})

test('a webhook that keeps failing waits in the queue, without the secrets, until it is due', async () => {
  receiver.answer = (response) => void response.writeHead(503).end()
  const action: WebhookAction = {
    type: 'webhook',
    url: `${receiver.url}/in?key=$LUMET_WH_TOKEN`,
    body: '$LUMET_NEW_STATE',
    bodyFormat: 'raw',
  }
  const payload = { workspaceId: 'w', timestamp: 1, newState: 'done' }
  const matchers = [{ id: 'm1', actions: [action] }]
  // Writes the automations as they now stand in the workspace. The last part of the test depends
  // on it, since a waiting webhook is compared with them before it is sent.
  const store = (actions: WebhookAction[]) => {
    const automations = { SessionStatusChange: actions.length > 0 ? [{ id: 'm1', actions }] : [] }
    writeFileSync(join(root, 'automations.json'), JSON.stringify({ version: 2, automations }))
  }
  store([action])
  await callWebhooks(root, new EndpointRateLimiter(), matchers, 'SessionStatusChange', payload)
  // The history keeps the address without its query, which is where the secret was named.
  expect(readAutomationHistory(root, 'm1')).toMatchObject([
    { ok: false, webhook: { url: `${receiver.url}/in`, statusCode: 503, attempts: 3 } },
  ])
  const path = join(root, AUTOMATIONS_RETRY_QUEUE_FILE)
  const stored = readFileSync(path, 'utf8') + readFileSync(join(root, AUTOMATIONS_HISTORY_FILE), 'utf8')
  expect(stored).not.toContain('top-secret')
  // The mask leaves out the bits for the file type. What remains lets the owner read and write,
  // and nobody else.
  expect(statSync(path).mode & 0o777).toBe(0o600)

  // Not due yet, and a damaged neighbour.
  writeFileSync(path, `{"id":"broken"}\n{\n${readFileSync(path, 'utf8')}`)
  // One added line parses but lacks the needed fields, the other is no JSON at all. Neither may
  // stop the run, and the count stays at the three tries made before.
  await sendDueWebhooks(root)
  expect(receiver.received).toHaveLength(3)

  // Moves the time of the first entry to 0, so that it is due at once without waiting or a false
  // clock.
  const makeDue = (): void => {
    const [entry] = readRetryQueue(root)
    replaceInRetryQueue(root, entry!.id, { ...entry!, nextRetryAt: 0 })
  }
  makeDue()
  await sendDueWebhooks(root)
  expect(readRetryQueue(root)).toMatchObject([
    { deferredAttempt: 1, lastError: expect.stringContaining('503') },
  ])
  makeDue()
  receiver.answer = (response) => {
    // From now on the queue can't be changed, as on a full disk.
    renameSync(path, `${path}-away`)
    // A folder in place of the file makes reading and writing it fail. This happens while the
    // request is being answered, so the webhook arrives but its success can't be recorded.
    mkdirSync(path)
    response.end()
  }
  await expect(sendDueWebhooks(root)).rejects.toThrow()
  expect(receiver.received.at(-1)).toMatchObject({ path: '/in?key=top-secret', body: 'done' })
  const { length } = receiver.received
  rmdirSync(path)
  renameSync(`${path}-away`, path)
  // The queue is back as it was during the delivery, with the webhook still in it. This run has to
  // clear the entry without sending it a second time.
  await sendDueWebhooks(root)
  expect(receiver.received).toHaveLength(length)
  expect(readFileSync(path, 'utf8')).toBe('')

  // The former address gets nothing more once the automation has another one.
  receiver.answer = (response) => void response.writeHead(503).end()
  await callWebhooks(root, new EndpointRateLimiter(), matchers, 'SessionStatusChange', payload)
  // The entry in the queue was made for the old address, so it is dropped and not sent there.
  store([{ ...action, url: 'https://next.example/in' }])
  makeDue()
  const sent = receiver.received.length
  await sendDueWebhooks(root)
  expect([receiver.received.length, readRetryQueue(root)]).toEqual([sent, []])
})

test('one server gets so many requests a minute', () => {
  const limiter = new EndpointRateLimiter(2)
  const allow = (url: string, now: number): boolean => limiter.allow(url, now)
  expect([allow('http://a/1', 0), allow('http://a/2', 1), allow('http://a/3', 2)]).toEqual([
    true,
    true,
    false,
  ])
  // Another scheme counts as another server. At 60,000 ms the request made at 0 no longer counts,
  // which leaves room for one more.
  expect([allow('https://a', 2), allow('http://a/4', 60_000)]).toEqual([true, true])
})
