import { expect, test } from 'vitest'
import { trimMessage } from './trim-message'

test.each([
  ['\n \n    SELECT a,\n        b\n    FROM t \n\n', '    SELECT a,\n        b\n    FROM t'],
  ['\r\n  a\r\n  b\r\n', '  a\r\n  b'],
  ['  /compact ', '/compact'],
  [' \n ', ''],
])('%j is sent as %j', (typed, sent) => expect(trimMessage(typed)).toBe(sent))
