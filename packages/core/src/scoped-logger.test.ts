import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { shouldColor } from './console-colors'
import { enableDebug } from './debug-switch'
import { connectMainLog, createLogger, debug } from './scoped-logger'

let written: string[]
beforeEach(() => {
  written = []
  vi.spyOn(process.stderr, 'write').mockImplementation((text) => written.push(String(text)) > 0)
  vi.stubEnv('NO_COLOR', '1')
})
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllEnvs()
  Reflect.deleteProperty(process, 'type')
})

const withoutTime = () => written.map((line) => line.replace(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z /, ''))

// Runs first: the switch of a process never goes off again.
test('writes nothing, errors included, until the switch is on', () => {
  const log = createLogger('early')
  log.error('lost')
  expect(written).toEqual([])
  enableDebug()
  log.error('seen')
  vi.stubEnv('LUMET_CLI_JSON_ONLY', '1')
  log.error('lost')
  expect(withoutTime()).toEqual(['[early] ERROR seen\n'])
})

test('lays out scope, level, message and values', () => {
  const circular: Record<string, unknown> = { n: 1 }
  circular.self = circular
  const shared = { a: 1 }
  createLogger('ws-rpc-server').info('ready', 'text', null, [shared, shared])
  createLogger('').warn('no scope', circular)
  debug('[docs] Synced', 3, { big: 1n })
  expect(withoutTime()).toEqual([
    '[ws-rpc-server] INFO  ready text null [{"a":1},{"a":1}]\n',
    'WARN  no scope {"n":1,"self":"[Circular]"}\n',
    '[docs] Synced 3 {"big":"1"}\n',
  ])
})

test('secrets stay out: those in named fields, and those that a failed request puts on its error', () => {
  debug('saved', { apiKey: 's3cret', nested: [{ refreshToken: 's3cret', inputTokens: 5 }] })
  expect(withoutTime()).toEqual([
    'saved {"apiKey":"[REDACTED]","nested":[{"refreshToken":"[REDACTED]","inputTokens":5}]}\n',
  ])
  const error = Object.assign(new Error('refused', { cause: new Error('offline') }), {
    headers: 'Bearer s3cret',
  })
  createLogger('net').warn('failed', error, { error })
  expect(written[1]).toMatch(/Error: refused[^]*caused by Error: offline[^]*"error":"Error: refused/)
  expect(written[1]).not.toContain('s3cret')
})

test('the main process keeps an uncoloured copy in the main log', () => {
  const kept: string[] = []
  const disconnect = connectMainLog((line) => kept.push(line))
  vi.stubEnv('NO_COLOR', '')
  vi.stubEnv('FORCE_COLOR', '1')
  debug('both')
  disconnect()
  debug('only on standard error')
  expect(kept).toEqual([expect.stringMatching(/^\S+Z both$/)])
  expect(written).toHaveLength(2)
  expect(written[0]).toBe(`\x1b[2m${kept[0]!.split(' ')[0]}\x1b[0m \x1b[35mboth\x1b[0m\n`)
})

test.each([
  ['1', '1', true, false],
  ['', '1', false, true],
  ['', '0', false, false],
  ['', '0', true, true],
  ['', '', true, true],
])('NO_COLOR=%j FORCE_COLOR=%j terminal=%j: coloured is %j', (noColor, force, isTTY, expected) => {
  vi.stubEnv('NO_COLOR', noColor)
  vi.stubEnv('FORCE_COLOR', force)
  expect(shouldColor({ isTTY })).toBe(expected)
})

test('what comes from elsewhere gives the terminal no orders', () => {
  createLogger('names').info(
    '\u001B]0;owned\u0007',
    '\u009B2J',
    { name: '\u001B[2J\u009B' },
    new Error('\u001Bc'),
  )
  expect(written.join('')).not.toMatch(/[\u0007\u001B\u009B]/)
  expect(written.join('')).toContain('\\x1b]0;owned\\x07 \\x9b2J')
})
