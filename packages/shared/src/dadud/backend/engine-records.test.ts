/*
 * Checks the functions that turn loosely shaped engine records into the app's own shapes: tool
 * names and results, parent tasks, plans, token usage, commands and models. Each test hands
 * literal records straight to the functions and compares the full answer, so no connection, file
 * or mock is involved. The tables cover missing fields, and the later tests pin down which source
 * wins when several hold the same fact.
 */
import { expect, test } from 'vitest'
import {
  extractAvailableCommandsSnapshot,
  parseAvailableCommandsUpdate,
  toAvailableSlashCommands,
} from './session/available-commands'
import { toOrvanModelDefinition } from './settings/engine-models'
import { extractLatestTokenUsage, extractUsage } from './turns/token-usage'
import { displayNameForTool, normalizeToolName } from './turns/tool-names'
import { formatToolResult, planTodos, resolveOrvanParentToolUseId } from './turns/tool-updates'

// Each row holds the engine's name, the kind, the normalized name and the label. A known name
// beats the kind, a title such as 'Refactor a.ts' falls back on it, and 'constructor' must not hit
// the member that every plain object inherits.
test.each([
  ['run_shell_command', 'other', 'Bash', 'Run Command'],
  ['GREP', undefined, 'Grep', 'Search Content'],
  ['Refactor a.ts', 'move', 'Edit', 'Edit File'],
  ['mcp__crm__list', 'other', 'mcp__crm__list', 'mcp__crm__list'],
  ['constructor', 'think', 'constructor', 'Think'],
  [undefined, undefined, 'tool', 'tool'],
])('the engine tool %s of kind %s is %s, shown as %s', (engineName, kind, name, displayName) => {
  expect(normalizeToolName(engineName, kind)).toBe(name)
  // The label is looked up from the normalized name, not from the engine's own.
  expect(displayNameForTool(name, kind)).toBe(displayName)
})

const text = (value: string) => ({ type: 'content', content: { type: 'text', text: value } })

// Content wins over rawOutput even when its text is empty, and a rawOutput of null still counts as
// a result. The status decides the wording only when neither is there.
test.each([
  [
    { content: [text('a'), { type: 'diff', path: 'b.ts' }, { type: 'diff' }] },
    'a\n\nUpdated b.ts\n\nUpdated file',
  ],
  [{ content: [text('')], rawOutput: 'raw' }, ''],
  [{ content: [{ type: 'content', content: { type: 'image' } }] }, '{"type":"image"}'],
  [{ rawOutput: null }, 'null'],
  [{ status: 'failed' }, 'Tool failed'],
  [{}, 'Tool completed'],
])('the result of %j is %j', (update, result) => {
  expect(formatToolResult(update)).toBe(result)
})

test('an update belongs to the task that it names, else to the only one that runs', () => {
  const one = new Set(['t1'])
  const two = new Set(['t1', 't2'])
  const resolve = resolveOrvanParentToolUseId
  expect(resolve({ update: {}, activeParentToolUseIds: one })).toBe('t1')
  // The only running task is the tool itself, and a task can't be its own parent.
  expect(resolve({ update: {}, toolUseId: 't1', activeParentToolUseIds: one })).toBeUndefined()
  expect(resolve({ update: {}, activeParentToolUseIds: two })).toBeUndefined()
  const named = { _meta: { parentToolCallId: 't2' } }
  expect(resolve({ update: named, activeParentToolUseIds: two })).toBe('t2')
  // The named parent t2 is the tool itself, so the name is dropped and the only running task, t1,
  // takes its place.
  expect(resolve({ update: named, toolUseId: 't2', activeParentToolUseIds: one })).toBe('t1')
})

test('a plan keeps its entries with text', () => {
  const entries = [
    { content: 'Load', status: 'done' },
    { content: 'Join', status: 'running' },
    { status: 'done' },
  ]
  expect(planTodos({ entries })).toEqual([
    { content: 'Load', status: 'completed', activeForm: 'Load' },
    { content: 'Join', status: 'in_progress', activeForm: 'Join' },
  ])
})

test('usage is read under every name, and reports how full the context is', () => {
  const first = { _meta: { usage: { inputTokens: 90, outputTokens: 10, totalTokens: 100 } } }
  const second = {
    usageMetadata: { promptTokenCount: 200, candidatesTokenCount: 50, cachedContentTokenCount: 30 },
  }
  expect(extractUsage(first)).toEqual({ inputTokens: 90, contextTokens: 100, outputTokens: 10 })
  expect(extractUsage({ _meta: { usage: {} } })).toBeUndefined()
  // The empty last record is passed over, so the second one counts. Its total is 200 + 50 = 250,
  // while the context holds the 200 prompt tokens; the first record gave its own total of 100 for
  // that.
  expect(extractLatestTokenUsage([first, second, {}], 1000)).toEqual({
    inputTokens: 200,
    outputTokens: 50,
    totalTokens: 250,
    contextTokens: 200,
    costUsd: 0,
    cacheReadTokens: 30,
    contextWindow: 1000,
  })
})

test('commands and skills lose their slashes and their doubles', () => {
  // The first two names both shrink to 'help' and the first entry stays; '/' has no name left and
  // goes.
  const help = [{ name: ' /help ', description: 'first', input: null }, { name: '//help' }, { name: '/' }]
  const commands = [{ name: 'help', description: 'first', input: null }]
  expect(toAvailableSlashCommands(help)).toEqual(commands)

  const sessionUpdate = 'available_commands_update'
  const details = [{ name: '/sql', body: 'b', level: 3, modelInvocable: true }]
  const update = { sessionUpdate, availableCommands: help, _meta: { availableSkillDetails: details } }
  // The skill names come from the details here, and the unknown field level is left out.
  const snapshot = {
    availableCommands: commands,
    availableSkills: ['sql'],
    availableSkillDetails: [{ name: 'sql', body: 'b', modelInvocable: true }],
  }
  expect(parseAvailableCommandsUpdate(update)).toEqual(snapshot)
  // A later update that carries no lists doesn't wipe out the earlier snapshot.
  expect(extractAvailableCommandsSnapshot([update, { sessionUpdate }])).toEqual(snapshot)
})

test('a model takes its properties from the first place that has them', () => {
  expect(toOrvanModelDefinition({ name: 'nameless' })).toBeUndefined()
  const model = {
    modelId: 'm',
    contextWindow: 8000,
    supportsThinking: 'true',
    _meta: { contextLimit: 32_000, generationConfig: { extra_body: { enable_thinking: false } } },
  }
  // Values under _meta win: 32,000 over 8,000, and thinking set to false over the text 'true'.
  expect(toOrvanModelDefinition(model)).toEqual({
    id: 'm',
    name: 'm',
    shortName: 'm',
    description: '',
    provider: 'orvan',
    contextWindow: 32_000,
    supportsThinking: false,
  })
})
