import { expect, test } from 'vitest'
import { redactSecrets } from './redact-secrets'

test.each([
  [
    'Authorization: Bearer eyJhbGci.t0ken, then Bearer 0123456789abcdef',
    'Authorization: [REDACTED], then Bearer [REDACTED]',
  ],
  [String.raw`sent "{\"token\":\"s3cret\",\"a\":1}"`, String.raw`sent "{\"token\":[REDACTED],\"a\":1}"`],
  [
    'no answer from postgres://ann:p@ss@db:5432/shop',
    'no answer from postgres://ann:[REDACTED]@db:5432/shop',
  ],
  ['http://localhost:3000/a by ann@example.com', 'http://localhost:3000/a by ann@example.com'],
])('%s', (text, shown) => expect(redactSecrets(text)).toBe(shown))
