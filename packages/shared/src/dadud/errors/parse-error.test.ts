import { expect, test } from 'vitest'
import { canAutoRetry, isBillingError } from './error-definitions'
import { isSDKErrorText, parseError, parseModelFailure, parseSDKErrorText } from './parse-error'

const page = '<!doctype html><title>502 Bad Gateway</title>'

test.each([
  ['401 refused', 'invalid_api_key'],
  ['401 for this token', 'expired_oauth_token'],
  ['Our privacy rules forbid it', 'data_policy_error'],
  ['listens on port 5000', 'unknown_error'],
  ['Error 500', 'service_error'],
  [new Error('Failed', { cause: new Error('429') }), 'rate_limited'],
  [Object.assign(new Error('Claimed'), { stderr: 'ECONNREFUSED' }), 'network_error'],
  ['image exceeds 5MB', 'image_too_large'],
  ['process exited: no credential', 'invalid_api_key'],
  ['process exited', 'service_error'],
  [{ odd: 1 }, 'unknown_error'],
])('%s is %s', (error, code) => {
  expect(parseError(error).code).toBe(code)
})

test.each([
  ['401: Invalid token', 'invalid_api_key', 'settings'],
  ['402: Payment Required', 'billing_error', 'settings'],
  ['429: You exceeded your current quota', 'billing_error', 'settings'],
  ['429: Slow down', 'rate_limited', 'retry'],
  ['404: The model `mini-x` does not exist', 'invalid_model', 'settings'],
  ['400: Model mini-x does not support tools', 'model_no_tool_support', 'settings'],
  ['400: Bad role', 'invalid_request', 'retry'],
])('an endpoint that answers %s shows %s', (answer, code, action) => {
  const message = `The model endpoint answered ${answer}`
  expect(parseModelFailure(message)).toMatchObject({ code, message, actions: [{ action }] })
})

test('a lost network is told from failures that no model has part in', () => {
  const lost = "The model endpoint http://a can't be reached: ENOTFOUND"
  expect(parseModelFailure(lost)).toMatchObject({ code: 'network_error', providerInfo: {} })
  const tooLong = "The model endpoint answered 400: Long\nIt does not fit into the model's context."
  const others = ['Session 401 not found', tooLong]
  expect(others.map(parseModelFailure)).toEqual([undefined, undefined])
})

test('messages name the model, and never show a page of a proxy', () => {
  expect(parseError('model: mini-x does not support tools').message).toContain('Model "mini-x" does not')
  expect(parseError(new Error(page)).message).toMatch(/^Received an unexpected HTML error page \(HTTP 502\)/)
  expect(parseError(new Error('No JSON', { cause: new Error(page) })).message).toBe('No JSON')
})

test('an answer counts as an error only when it is a line of the API', () => {
  const limited = parseSDKErrorText('API Error: 429 slow down')!
  expect([limited.code, canAutoRetry(limited), isBillingError(limited)]).toEqual([
    'rate_limited',
    true,
    false,
  ])
  const answers = ['API Error: 429\nslow down', 'You get 429', 'a · '.repeat(60)]
  expect(answers.filter(isSDKErrorText)).toEqual([])
  expect(isSDKErrorText('Invalid API key · Fix it')).toBe(true)
})
