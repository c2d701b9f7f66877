import { afterEach, expect, test, vi } from 'vitest'
import { FEATURE_FLAGS } from './feature-flags'

afterEach(() => vi.unstubAllEnvs())

test.each([
  [{ LUMET_FEATURE_EMBEDDED_SERVER: ' Yes ' }, 'embeddedServer', true],
  [{ LUMET_FEATURE_EMBEDDED_SERVER: 'maybe' }, 'embeddedServer', false],
  [{ LUMET_DEBUG: '1' }, 'developerFeedback', true],
  [{ LUMET_DEBUG: 'true' }, 'developerFeedback', false],
  [{ LUMET_DEBUG: '1', LUMET_FEATURE_DEVELOPER_FEEDBACK: 'off' }, 'developerFeedback', false],
  [{ NODE_ENV: 'Dev' }, 'developerFeedback', true],
] as const)('with %j, %s is %j', (env, flag, expected) => {
  for (const [name, value] of Object.entries(env)) vi.stubEnv(name, value)
  expect(FEATURE_FLAGS[flag]).toBe(expected)
})
