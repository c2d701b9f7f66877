/*
 * Stubs fetch, which reportError calls before it returns, and checks that the body keeps the
 * message but not the password in its connection string.
 */
import { expect, test, vi } from 'vitest'
import { reportError } from './error-reports'

test('a report of the main process tells no password', () => {
  vi.stubEnv('LUMET_ERROR_REPORTS_URL', 'https://reports.example')
  const send = vi.spyOn(globalThis, 'fetch').mockResolvedValue(new Response())
  reportError(new Error('No answer from postgres://ann:s3cret@db/shop'))
  expect(send.mock.calls[0]?.[1]?.body).toContain('No answer from postgres://ann:')
  expect(send.mock.calls[0]?.[1]?.body).not.toContain('s3cret')
})
