/*
 * Drives the daemon bridge with two scripted sessions, `a` and `b`, in place of a daemon. A test
 * tells a session events, which the bridge reads through its normal event loop, and ends the turn
 * by hand. Problems, deaths and settled permissions are gathered in `seen`, so their order is
 * checked along with their content.
 */
import { beforeEach, expect, test } from 'vitest'
import { DaemonChannelBridge } from './daemon-channel-bridge'
import type { DaemonEvent, DaemonSessionClient } from './daemon-session'

/** A session whose events and answers the test gives. */
function aSession(sessionId: string) {
  // `tell` queues an event here and wakes the reader. An event told before the reader waits is not
  // lost: the reader looks into the queue first and sleeps only when it is empty.
  const events: DaemonEvent[] = []
  let wake = () => {}
  const calls: string[] = []
  const client: DaemonSessionClient = {
    sessionId,
    workspaceCwd: '/work',
    lastEventId: 0,
    prompt: (_request, signal) =>
      new Promise((resolve, reject) => {
        // Each prompt puts its own `resolve` into `endTurn`, so the turn lasts until the test ends
        // it or the bridge aborts the signal.
        session.endTurn = () => resolve({ stopReason: 'end_turn' })
        signal.addEventListener('abort', () => reject(new Error('aborted')))
      }),
    async *events({ signal }) {
      while (!signal.aborted) {
        const event = events.shift()
        // The made-up type `end` closes the stream without an error, which the bridge reports as
        // `stream_ended`.
        if (event?.type === 'end') return
        if (event) yield event
        else await new Promise<void>((resolve) => (wake = resolve))
      }
    },
    respondToPermission: async () => true,
    cancel: async () => void calls.push('cancel'),
    detach: async () => {
      calls.push('detach')
      // A failing detach forces the bridge onto its fallback, `cancel`.
      throw new Error('gone')
    },
    setModel: async () => {},
  }
  const session = {
    client,
    calls,
    endTurn: () => {},
    /** Completes when the bridge has read it. */
    async tell(type: string, data?: unknown) {
      events.push({ type, data })
      wake()
      await new Promise((resolve) => setTimeout(resolve, 2))
    },
  }
  return session
}

let sessions: ReturnType<typeof aSession>[]
let bridge: DaemonChannelBridge
let seen: unknown[]
beforeEach(async () => {
  sessions = [aSession('a'), aSession('b')]
  // The factory empties this copy, while `sessions` keeps both for the tests to address.
  const free = [...sessions]
  bridge = new DaemonChannelBridge({ sessionFactory: async () => free.shift()!.client, cwd: '/work' })
  seen = []
  bridge.on('error', (error) => seen.push(error.message))
  bridge.on('sessionDied', ({ sessionId, reason }) => seen.push(`${sessionId} ${reason}`))
  bridge.on('permissionResolved', ({ requestId, outcome }) => seen.push(`${requestId} ${outcome.outcome}`))
  await bridge.start()
  await bridge.newSession('')
  await bridge.newSession('')
})

const update = (sessionUpdate: string, more: object) => ({ update: { sessionUpdate, ...more } })
const says = (text: string) => update('dadud_message_chunk', { content: { text } })

test('an answer is what is said after the last tool, also when that comes after the result', async () => {
  const [a] = sessions
  const answer = bridge.prompt('a', 'hi')
  await expect(bridge.prompt('a', 'again')).rejects.toThrow('already in flight')
  await a!.tell('session_update', says('I look.'))
  await a!.tell(
    'session_update',
    update('tool_call_update', { toolCallId: '1', kind: 'read', status: 'in_progress' }),
  )
  await a!.tell('session_update', { sessionId: 'b', ...says('not mine') })
  a!.endTurn()
  // Neither call is awaited: both events have to be queued right after the result, before the
  // bridge stops waiting for the end of the turn. 'I look.' was discarded by the tool's boundary,
  // so only 'Found.' remains.
  void a!.tell('session_update', says('Found.'))
  void a!.tell('turn_complete')
  expect(await answer).toBe('Found.')
  await a!.tell('session_update', update('tool_call', {}))
  expect(seen).toEqual(['Malformed daemon tool_call event'])
})

test('a session that dies ends its prompt, and only a session that opened it can discard it', async () => {
  const [a, b] = sessions
  // The expectation is attached before the session dies, so the rejection never goes unhandled.
  const answer = expect(bridge.prompt('a', 'hi')).rejects.toThrow('aborted')
  await a!.tell('session_died')
  await answer
  // `b` was opened without a binding, so this one doesn't match and the session stays bound.
  // Otherwise the `end` below would report nothing.
  await bridge.discardSession('b', {})
  await b!.tell('end')
  await expect(bridge.cancelSession('b')).rejects.toThrow('No daemon session bound for b')
  expect(seen).toEqual(['a session_died', 'b stream_ended'])
  // What can't be let go is stopped.
  expect(b!.calls).toEqual(['detach', 'cancel'])
})

test('what became of a question is believed of the session that asked it', async () => {
  const [a, b] = sessions
  const ask = (requestId: string) =>
    a!.tell('permission_request', { requestId, toolCall: { toolCallId: '1', kind: 'execute' }, options: [] })
  const outcome = { outcome: 'cancelled' }
  await ask('1')
  await ask('2')
  expect(await bridge.respondToPermission('1', { outcome: { outcome: 'cancelled' } })).toBe(true)
  // The client accepts whatever it is given, so this false comes from the bridge: request 1 has
  // been answered and is no longer open.
  expect(await bridge.respondToPermission('1', { outcome: { outcome: 'cancelled' } })).toBe(false)
  await b!.tell('permission_resolved', { requestId: '2', outcome })
  await a!.tell('permission_resolved', { requestId: '2', outcome })
  expect(seen).toEqual([
    'Ignoring daemon permission_resolved for request 2 from non-owning session b',
    'Ignoring daemon permission_resolved for unknown request 2',
  ])
})
