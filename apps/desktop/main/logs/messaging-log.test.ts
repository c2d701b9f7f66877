/*
 * Runs the messaging log against real files and checks what a record holds, when a full file is
 * set aside and where a line goes that can not be written. Each test starts without the log
 * folder. The main log's methods are replaced by ones that push into a shared array, so the file
 * shows what was written and the array what was passed on.
 */
import { existsSync, mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { mainLog } from './main-log'
import { getMessagingGatewayLogFilePath, MESSAGING_LOG_MAX_BYTES, messagingGatewayLog } from './messaging-log'

// With debug mode on, info lines would reach the main log too, and the exact lists expected of it
// below would not match.
vi.mock('./debug-mode', () => ({ isDebugMode: false }))

const path = getMessagingGatewayLogFilePath()
const mirrored: unknown[][] = []
beforeEach(() => {
  rmSync(dirname(path), { recursive: true, force: true })
  mirrored.length = 0
  for (const level of ['info', 'warn', 'error'] as const) {
    vi.spyOn(mainLog, level).mockImplementation(
      (...values: unknown[]) => void mirrored.push([level, ...values]),
    )
  }
})

const readRecords = () =>
  readFileSync(path, 'utf8')
    .trim()
    .split('\n')
    .map((line) => JSON.parse(line) as Record<string, unknown>)

test('writes context, meta and message of each line', () => {
  const log = messagingGatewayLog.child({ workspaceId: 'w' })
  // The meta object is depth 0 and the object that holds e is depth 4, so the 1 inside it is depth
  // 5 and gets cut.
  log.child({ component: 'telegram' }).info('a', { a: { b: { c: { d: { e: 1 } } } } })
  log.info('b', ['x'])
  log.info('c', 0)
  log.warn('d', Object.assign(new Error('no', { cause: 'why' }), { code: 'E1', request: {} }))
  const head = { timestamp: expect.any(String) as string, scope: 'messaging-gateway', workspaceId: 'w' }
  expect(readRecords()).toEqual([
    {
      ...head,
      level: 'info',
      component: 'telegram',
      a: { b: { c: { d: { e: '[truncated]' } } } },
      message: 'a',
    },
    { ...head, level: 'info', component: 'root', meta: ['x'], message: 'b' },
    { ...head, level: 'info', component: 'root', message: 'c' },
    {
      ...head,
      level: 'warn',
      component: 'root',
      name: 'Error',
      code: 'E1',
      cause: 'why',
      stack: expect.any(String) as string,
      message: 'd',
    },
  ])
  expect(mirrored).toEqual([['warn', '[messaging-gateway]', 'd', expect.objectContaining({ code: 'E1' })]])
})

test('keeps one full file beside the current one', () => {
  messagingGatewayLog.info('a')
  const lineLength = statSync(path).size
  writeFileSync(`${path}.1`, 'older')
  // Leaves room for exactly one more line: reaching the limit is allowed, and only the line after
  // that moves the file aside, over the older one.
  writeFileSync(path, 'x'.repeat(MESSAGING_LOG_MAX_BYTES - lineLength))
  messagingGatewayLog.info('a')
  expect(statSync(path).size).toBe(MESSAGING_LOG_MAX_BYTES)
  messagingGatewayLog.info('a')
  expect(statSync(path).size).toBe(lineLength)
  expect(statSync(`${path}.1`).size).toBe(MESSAGING_LOG_MAX_BYTES)
  expect(existsSync(`${path}.2`)).toBe(false)
})

test('a line that can not be written goes to the main log', () => {
  // A folder in the place of the file makes the append fail.
  mkdirSync(path, { recursive: true })
  messagingGatewayLog.info('a')
  expect(mirrored).toEqual([
    [
      'warn',
      '[messaging-gateway] failed to write dedicated log entry',
      expect.objectContaining({ attemptedEntry: expect.objectContaining({ message: 'a' }) as unknown }),
    ],
  ])
})
