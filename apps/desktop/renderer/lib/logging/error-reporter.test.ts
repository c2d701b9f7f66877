/*
 * Checks that console values become reports and breadcrumbs without their secrets.
 */
import { expect, test } from 'vitest'
import { describeConsoleError, toBreadcrumb } from './error-reporter'

test('a report says what failed, but no secret, and leaves out notes to developers', () => {
  const error = new Error('No answer from {"apiKey":"s3cret","url":"/a"}')
  // The secret is in the error's message and thus its stack; the plain object adds no text at all.
  expect(describeConsoleError(['Sending failed:', error, { token: 's3cret' }])).toMatchObject({
    message: 'Sending failed: No answer from {"apiKey":[REDACTED],"url":"/a"}',
    stack: expect.not.stringContaining('s3cret'),
  })
  expect(describeConsoleError(['Warning: theme name already registered'])).toBeUndefined()
})

test('what led to an error is told without the values of secrets', () => {
  // `Authorization` is matched by name before its value's type is looked at, so even an array is
  // replaced instead of left out.
  expect(
    toBreadcrumb('warn', ['No answer', { apiKey: 's3cret', url: '/a', Authorization: [1] }]),
  ).toMatchObject({
    message: 'No answer',
    data: { apiKey: '[REDACTED]', url: '/a', Authorization: '[REDACTED]' },
  })
})
