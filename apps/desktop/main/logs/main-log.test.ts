/*
 * Checks both forms of the log: the JSON lines, read back from the file, and the console line,
 * built directly by formatConsoleLine. The last cases check when debug mode is on. Environment
 * stubs and spies are undone after each test, so they don't leak into the next.
 */
import { readFileSync } from 'node:fs'
import { afterEach, expect, test, vi } from 'vitest'
import { resolveDebugMode } from './debug-mode'
import { formatConsoleLine, getLogFilePath, mainLog, mainLogger } from './main-log'

afterEach(() => {
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
})

test('writes every entry as one line of JSON', () => {
  mainLogger.transports.console.level = false
  const circular: Record<string, unknown> = { b: 1, password: 's3cret' }
  // Plain JSON.stringify throws on an object that contains itself; the log must still get its
  // line.
  circular.self = circular
  mainLog.info('a', circular, new Error('no'))
  mainLogger.silly('unscoped\nline')
  const lines = readFileSync(getLogFilePath()!, 'utf8').trim().split(/\r?\n/)
  const records = lines.map((line) => JSON.parse(line) as Record<string, unknown>)
  expect(Object.keys(records[0]!)).toEqual(['timestamp', 'level', 'scope', 'message'])
  expect(records).toMatchObject([
    {
      level: 'info',
      scope: 'main',
      message: [
        'a',
        { b: 1, password: '[REDACTED]', self: '[Circular]' },
        expect.stringContaining('Error: no'),
      ],
    },
    { level: 'silly', message: ['unscoped\nline'] },
  ])
  expect(records[1]).not.toHaveProperty('scope')
})

test('lays out the console copy', () => {
  const entry = { date: new Date(0), level: 'warn', data: ['a', { b: 1 }] } as const
  // WARN is padded to five characters, and the empty scope still takes its place between two
  // spaces: hence three spaces before the a.
  expect(formatConsoleLine({ ...entry, data: [...entry.data] }, false)).toBe(
    '1970-01-01T00:00:00.000Z WARN   a {"b":1}',
  )
  expect(formatConsoleLine({ ...entry, data: ['a'], scope: 'main' }, true)).toBe(
    '\x1b[2m1970-01-01T00:00:00.000Z\x1b[0m \x1b[33mWARN \x1b[0m \x1b[36m[main]\x1b[0m a',
  )
})

test.each([
  ['true', ['--debug'], true],
  ['true', [], false],
  ['false', [], true],
  ['1', [], true],
])('LUMET_IS_PACKAGED=%s with arguments %j: debug mode is %j', (packaged, args, expected) => {
  // Only the exact text 'true' means packaged, so '1' counts as development.
  vi.stubEnv('LUMET_IS_PACKAGED', packaged)
  vi.spyOn(process, 'argv', 'get').mockReturnValue(['node', 'app', ...args])
  expect(resolveDebugMode()).toBe(expected)
})
