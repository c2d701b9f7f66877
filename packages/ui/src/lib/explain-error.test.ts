/*
 * Checks which key a failure's text leads to. The first pattern that fits wins, so these cases
 * guard the order of the patterns as well as the patterns themselves.
 */
import { expect, test } from 'vitest'
import { explainError } from './explain-error'

// "no password supplied" comes without FATAL and would count as `databaseAway` if that were tried
// before `databasePassword`. An address such as `h:1` has one number after the host, while
// `h.example:5433:5432` has two, which shows that a port was typed into the host. The IPv6 address
// has more than two and so is not taken for that mistake.
test.each([
  ['The model endpoint answered 401: Wrong key', 'modelKey'],
  ['The model endpoint answered 403: Insufficient balance', 'modelCredit'],
  ['The model endpoint answered 400: too long\nSend /compact to sum up', 'chatTooLong'],
  ["The model endpoint failed: too long\nIt does not fit into the model's context.", 'chatTooLong'],
  ["The model endpoint http://a can't be reached: ECONNREFUSED", 'modelAway'],
  [
    'Database connection error at h:1: FATAL: password authentication failed for user "a"',
    'databasePassword',
  ],
  ['Database connection error at h:1: fe_sendauth: no password supplied', 'databasePassword'],
  ['Database connection error at h:1: Connection refused', 'databaseAway'],
  ['Database connection error at fe80:1:2:3:4:5:6:7:5432: No route to host', 'databaseAway'],
  ['Database connection error at postgresql://a:b@h:5432/shop:5432: connection is bad', 'hostAlone'],
  ['Database connection error at h.example:5433:5432: connection is bad', 'hostAlone'],
  ['Database connection error at host=h port=5433:5432: connection is bad', 'hostAlone'],
  ['Database connection error at h:1: FATAL: permission denied for database "shop"', 'databaseRights'],
  ['/home/我/.orvan/settings.json is not valid JSON. Please mend or remove it.', 'settingsDamaged'],
  ['ERROR: relation "order" does not exist\nLINE 1', 'tableMissing'],
  [
    '缺少前置条件: age extension, semantic schema。请参考公共云文档创建 schema 及授权后重试。',
    'databaseNotReady',
  ],
])('%s', (text, meaning) => expect(explainError(text)).toBe(`knownErrors.${meaning}`))

test('what is not known is left to its own words', () => {
  expect(explainError('Something else')).toBeUndefined()
})
