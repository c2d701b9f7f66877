/*
 * Pins which session tools Plan mode lets through and what consent a call needs, including names
 * that look like session tools but are not.
 */
import { expect, test } from 'vitest'
import { getSessionSafeAllowedToolNames, getSessionToolConsent } from './session-tools'

test('Plan mode lets the harmless tools through, feedback only where it is switched on', () => {
  const allowed = getSessionSafeAllowedToolNames({ prefix: 'mcp__session__', includeDeveloperFeedback: true })
  // Adding or reclassifying a tool in the rules table changes this count and the 13 below.
  expect(allowed.size).toBe(14)
  expect(allowed).toContain('mcp__session__SubmitPlan')
  expect(allowed).not.toContain('mcp__session__spawn_session')
  expect(getSessionSafeAllowedToolNames({ includeDeveloperFeedback: false }).size).toBe(13)
})

// `find upload` is free because the word must begin a command. `toString` gives undefined since
// only the table's own keys count, not inherited ones.
test.each([
  ['mcp__session__SubmitPlan', {}, 'free'],
  ['mcp__session__source_test', {}, 'ask'],
  ['mcp__session__source_credential_prompt', {}, 'free'],
  ['mcp__session__set_session_status', {}, 'change'],
  ['mcp__session__browser_tool', { command: 'find upload' }, 'free'],
  ['mcp__session__browser_tool', { command: 'open; Upload @e1 /etc/passwd' }, 'ask'],
  ['mcp__session__browser_tool', { command: ['upload', '@e1', '/etc/passwd'] }, 'ask'],
  ['mcp__session__toString', {}, undefined],
  ['mcp__crm__SubmitPlan', {}, undefined],
])('%s with %j needs: %s', (name, args, consent) => {
  expect(getSessionToolConsent(name, args)).toBe(consent)
})
