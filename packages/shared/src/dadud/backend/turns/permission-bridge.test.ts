/*
 * Tests how an engine's tool call becomes a permission request and how a decision becomes the
 * engine's answer. The first tests check these two conversions with plain data. The later ones
 * drive a bridge with stub callbacks through the life of an open request: it is answered once,
 * cancelled, judged again after a yes, or decided without an owner.
 */
import { expect, test, vi } from 'vitest'
import type { PermissionRequest } from '../../permission-request'
import type { ToolVerdict } from '../../policy/tool-gate'
import { createPermissionResponse, PermissionBridge, toPermissionRequest } from './permission-bridge'

/**
 * A refusal and a stop give the engine the same outcome.
 */
const CANCELLED = { outcome: { outcome: 'cancelled' } }
/**
 * A gate that always says 'prompt', so that each call gets as far as the owner or, without one,
 * the mode.
 */
const rules = { judgeToolCall: async () => ({ type: 'prompt' }) as const, rememberToolCall: () => {} }
const selected = (optionId: string) => ({ outcome: { outcome: 'selected', optionId } })

test('a shell command is shown with its reason and what it will change', () => {
  // The first entry has no text and is passed over. The second has 600 characters, of which the
  // impact keeps 500.
  const content = [
    { type: 'content', content: {} },
    { type: 'content', content: { text: 'y'.repeat(600) } },
  ]
  // The directory is shown in its normalized form: '/other/./.' becomes '/other'.
  const rawInput = {
    command: 'rm a',
    directory: '/other/./.',
    reason: 'clean up',
    metadata: { source: 'agent' },
  }
  const toolCall = { title: 'Remove a', kind: 'execute', rawInput, content, _meta: { toolName: 'shell' } }
  expect(toPermissionRequest('r1', { toolCall })).toEqual({
    requestId: 'r1',
    toolName: 'Bash',
    description: 'Remove a',
    type: 'bash',
    command: 'rm a',
    directory: '/other',
    reason: 'clean up',
    impact: 'y'.repeat(500),
    metadata: { source: 'agent' },
  })
})

/**
 * The option without a label is dropped, and 'a' gets an empty description.
 */
const question = {
  question: 'Which one?',
  header: 'Table',
  options: [{ label: 'a' }, { description: 'no label' }],
}

// A list of questions makes a question only when the tool is not named as an MCP tool: under
// `mcp__crm__run` the same list stays a mutation with its whole input shown. A question without
// options is dropped. Where `_meta.place` names a database, it replaces the one in the input, so
// the user sees 'live' and not 'test'.
test.each([
  [
    { kind: 'switch_mode', rawInput: { plan: 'Begin' } },
    { type: 'mcp_mutation', toolName: 'ExitPlanMode', toolInput: { plan: 'Begin' } },
  ],
  [
    { kind: 'edit', rawInput: { content: 'rm' }, content: [{ type: 'diff', path: 'a.ts' }] },
    { type: 'file_write', impact: 'Will modify a.ts', change: { content: 'rm' } },
  ],
  [
    { rawInput: { database: 'test', query: 'DROP' }, _meta: { place: { database: 'live' } } },
    { type: 'mcp_mutation', toolInput: { database: 'live', query: 'DROP' } },
  ],
  [{ _meta: { toolName: 'ask_user_question' } }, { type: 'ask_user_question' }],
  [
    { rawInput: { questions: [question, { ...question, options: [] }] } },
    { type: 'ask_user_question', questions: [{ ...question, options: [{ label: 'a', description: '' }] }] },
  ],
  [
    { rawInput: { sql: 'DROP', questions: [question] }, _meta: { toolName: 'mcp__crm__run' } },
    { type: 'mcp_mutation', toolInput: { sql: 'DROP', questions: [question] } },
  ],
])('the tool call %j asks as %j', (toolCall, request) => {
  expect(toPermissionRequest('r', { toolCall })).toMatchObject(request)
})

const once = { optionId: 'proceed_once', kind: 'allow_once' }
const always = { optionId: 'proceed_always', kind: 'allow_always' }
const reject = { optionId: 'no', kind: 'reject_once' }

// The reject option comes first in these lists to show that a yes is not simply the first option.
// "Always" falls back to the single approval when no lasting one is offered, an option without a
// kind is still taken before a rejection, and a missing id becomes 'proceed_once'.
test.each([
  [[reject, once, always], true, selected('proceed_always')],
  [[reject, once, always], false, selected('proceed_once')],
  [[reject, once], true, selected('proceed_once')],
  [[reject, { optionId: 'go' }], false, selected('go')],
  [[{ kind: 'allow_once' }], false, selected('proceed_once')],
])('of the options %j, always allowed %s, the answer is %j', (options, alwaysAllow, response) => {
  expect(createPermissionResponse(options, true, alwaysAllow)).toEqual(response)
})

test('a request stays open until it is answered once, or everything is stopped', async () => {
  const requests: PermissionRequest[] = []
  const onPermissionRequest = (request: PermissionRequest) => void requests.push(request)
  const bridge = new PermissionBridge({
    onPermissionRequest,
    getPermissionMode: () => 'ask',
    ...rules,
    debug: () => {},
  })
  const answers = [
    bridge.handlePermissionRequest({ options: [once] }),
    bridge.handlePermissionRequest({}),
    bridge.handlePermissionRequest({}),
  ]
  // The requests reach the owner only after the gate's asynchronous verdict, so they are not there
  // yet when the calls return.
  await vi.waitFor(() => expect(requests).toHaveLength(3))

  bridge.respond(requests[0]!.requestId, true, false, { 0: 'a' })
  // The second answer to the same request must have no effect; the first result below is still the
  // approval.
  bridge.respond(requests[0]!.requestId, false)
  // Answers that come with a refusal are not passed on.
  bridge.respond(requests[1]!.requestId, false, false, { 0: 'a' })
  bridge.cancelPendingPermissions()
  // Cancelled before its verdict is in, this call must end without ever being shown, which is why
  // the owner still has three requests.
  const stopped = bridge.handlePermissionRequest({})
  bridge.cancelPendingPermissions()
  expect(await stopped).toEqual(CANCELLED)
  expect(requests).toHaveLength(3)
  expect(await Promise.all(answers)).toEqual([
    { ...selected('proceed_once'), answers: { 0: 'a' } },
    CANCELLED,
    CANCELLED,
  ])
})

test('what Plan mode forbids stays forbidden, though its open request is answered with yes', async () => {
  // The gate prompts at first and blocks from then on, as when the mode changes while the request
  // is open. The yes must not outweigh the second verdict.
  const judgeToolCall = vi.fn<() => Promise<ToolVerdict>>().mockResolvedValueOnce({ type: 'prompt' })
  judgeToolCall.mockResolvedValue({ type: 'block', reason: 'Planning' })
  const bridge: PermissionBridge = new PermissionBridge({
    // The yes is put off to a microtask, so it arrives after the callback has returned, as a
    // user's would.
    onPermissionRequest: ({ requestId }) => queueMicrotask(() => bridge.respond(requestId, true)),
    getPermissionMode: () => 'safe',
    ...rules,
    judgeToolCall,
    debug: () => {},
  })
  // The gate's reason travels with the cancellation, so the engine can learn why.
  expect(await bridge.handlePermissionRequest({ options: [once] })).toEqual({
    ...CANCELLED,
    _meta: { reason: 'Planning' },
  })
})

test('without an owner who could answer, the mode does', async () => {
  const getPermissionMode = vi.fn(() => 'allow-all' as const)
  const bridge = new PermissionBridge({ getPermissionMode, debug: () => {}, ...rules })
  // In 'allow-all' the lasting approval is chosen where it is offered.
  expect(await bridge.handlePermissionRequest({ options: [once, always] })).toEqual(
    selected('proceed_always'),
  )
  // The mock's type knows only 'allow-all', hence the cast. Any need to ask now ends in a
  // cancellation, since nobody is there to answer.
  getPermissionMode.mockReturnValue('ask' as never)
  expect(await bridge.handlePermissionRequest({ options: [once] })).toEqual(CANCELLED)

  // An owner that throws must lead to a cancelled answer, not to a rejected promise.
  const onPermissionRequest = () => {
    throw new Error('no window')
  }
  const broken = new PermissionBridge({ onPermissionRequest, getPermissionMode, debug: () => {}, ...rules })
  expect(await broken.handlePermissionRequest({ options: [once] })).toEqual(CANCELLED)
})
