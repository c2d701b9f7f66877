/*
 * Checks the text parsers, the field checks and the way a stored hook or server goes into a form
 * draft and back. The edit tests share one pattern: build a draft from a stored entry, change a
 * field or two, convert it back and compare with what was stored. The fixtures hold values that
 * the form cannot show, so a conversion that rebuilt everything from the draft would fail here.
 * One test runs `saveServer` against stubbed API functions, to cover a server that changes while
 * its form is open.
 */
import type { OrvanHookEntry, OrvanMcpServerEntry } from '@lumet/shared/dadud/core/engine-settings-types'
import { expect, test, vi } from 'vitest'
import { findAddressError, findPairsError, findTimeoutError, parseKeyValueLines } from './draft-texts'
import { createEmptyHookDraft, draftToHook, hookToDraft, validateHookDraft } from './hook-draft'
import { createEmptyMcpDraft, draftToServer, serverToDraft } from './mcp-draft'
import { saveServer } from './save-server'

test('lines of keys and values', () => {
  // Only the first "=" splits a line, so " A = 1=2 " reads as A with the value "1=2". The later
  // "A=3" then replaces it, and "B=" keeps an empty value.
  expect(parseKeyValueLines(' A = 1=2 \n\nB=\nA=3')).toEqual({ A: '3', B: '' })
  expect(parseKeyValueLines(' \n')).toBeUndefined()
  // A pair needs "=" at index 1 or later: "=1" has it at 0 and "A" gives -1, so both are refused.
  expect([findPairsError('A=1\n\nB='), findPairsError('=1'), findPairsError('A')].map(Boolean)).toEqual([
    false,
    true,
    true,
  ])
})

// Blank text is fine because it means no time-out. "Infinity" does convert to a number, so only
// the finiteness check refuses it.
test.each([
  ['', false],
  [' 15000 ', false],
  ['0', true],
  ['-1', true],
  ['soon', true],
  ['Infinity', true],
])('%j is a bad time-out: %s', (text, isBad) => expect(Boolean(findTimeoutError(text))).toBe(isBad))

// "host:80" parses as a URL whose scheme is "host:", so the protocol list is what refuses it.
test.each([
  ['https://host/mcp', false],
  ['ftp://host', true],
  ['host:80', true],
  ['', true],
])('%j is a bad address: %s', (text, isBad) => expect(Boolean(findAddressError(text))).toBe(isBad))

/**
 * The line breaks in `args` and `env`, the empty argument and `oauth` all get lost in a draft.
 * They can only survive by being kept from the stored server.
 */
const server: OrvanMcpServerEntry = {
  name: 'shop',
  scope: 'workspace',
  server: {
    transport: 'stdio',
    command: 'node',
    args: ['one\ntwo', ''],
    cwd: '/srv',
    env: { KEY: 'a\nb' },
    includeTools: ['find'],
    ...{ oauth: { enabled: true } },
  },
}

test('saving an edited server changes only what the user touched', () => {
  const draft = { ...serverToDraft(server), timeout: '15000' }
  expect(draftToServer(draft, server)).toEqual({ ...server.server, timeout: 15000 })
  expect(draftToServer({ ...draft, env: 'KEY=c', timeout: '' }, server)).toEqual({
    ...server.server,
    env: { KEY: 'c' },
  })
})

test('saving an edited server keeps the key that it was given elsewhere meanwhile', async () => {
  const renewed = { ...server, server: { ...server.server, env: { KEY: 'new' } } }
  const setOrvanMcpServer = vi.fn()
  const getOrvanCoreSettings = async () => ({ workspace: { mcpServers: [renewed] } }) as never
  const draft = { ...serverToDraft(server), timeout: '15000' }
  await saveServer({ getOrvanCoreSettings, setOrvanMcpServer }, draft, server)
  const saved = { ...renewed.server, timeout: 15000 }
  expect(setOrvanMcpServer).toHaveBeenCalledWith('workspace', 'shop', saved)
})

// Switching away from stdio must clear `command`, `args`, `cwd` and `env`. `applyEdits` sets them
// to undefined instead of deleting them, and the JSON round trip drops such keys.
test('a server that is reached another way loses what belongs to the first', () => {
  const draft = { ...serverToDraft(server), transport: 'http' as const, commandOrUrl: 'http://a/' }
  expect(JSON.parse(JSON.stringify(draftToServer(draft, server)))).toEqual({
    transport: 'http',
    httpUrl: 'http://a/',
    includeTools: ['find'],
    oauth: { enabled: true },
  })
  // The new draft starts with the http transport, so the typed `args` and `env` are never read.
  const typed = { ...createEmptyMcpDraft(), commandOrUrl: ' http://a/ ', args: '-m', env: 'A=1' }
  expect(JSON.parse(JSON.stringify(draftToServer(typed)))).toEqual({
    transport: 'http',
    httpUrl: 'http://a/',
    trust: false,
  })
})

test('an edited hook keeps its further commands and unknown fields', () => {
  const entry: OrvanHookEntry = {
    event: 'Stop',
    index: 0,
    scope: 'user',
    hook: {
      hooks: [
        { type: 'command', command: 'a', statusMessage: 'Busy' },
        { type: 'http', url: 'http://b/' },
      ],
    },
  }
  const draft = { ...hookToDraft(entry), commandOrUrl: 'c' }
  expect(draftToHook(draft, entry)).toEqual({
    hooks: [{ type: 'command', command: 'c', statusMessage: 'Busy' }, entry.hook.hooks[1]],
  })
  // An empty matcher stays empty, as only a missing one becomes "*". With no first command to
  // merge into, the command read from the draft becomes the only one.
  const empty: OrvanHookEntry = { ...entry, hook: { matcher: '', hooks: [] } }
  expect(hookToDraft(empty)).toMatchObject({ type: 'command', matcher: '', commandOrUrl: '' })
  expect(draftToHook({ ...hookToDraft(empty), commandOrUrl: 'd' }, empty).hooks).toHaveLength(1)
})

test('a matcher that is no regular expression is refused', () => {
  const errorOf = (matcher: string) => validateHookDraft({ ...createEmptyHookDraft(), matcher }).matcher
  expect(['*', '', 'Bash|Edit'].map(errorOf)).toEqual([undefined, undefined, undefined])
  expect(errorOf('(')).toBeDefined()
})
