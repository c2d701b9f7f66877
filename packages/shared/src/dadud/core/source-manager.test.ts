/*
 * Pins down the text that tells the model about its sources, and the guess at which inactive
 * source a failed tool call needed. Much of it depends on order: a manager remembers what it has
 * already described, so a second formatSourceState on the same one gives a shorter text than the
 * first.
 */
import { expect, test } from 'vitest'
import type { LoadedSource } from '../../sources/source-types'
import { SourceManager } from './source-manager'

/**
 * The given config is spread last and overrides the defaults, as with enabled: false; an empty
 * guide becomes null, as for a source without one.
 */
function source(slug: string, config: Partial<LoadedSource['config']> = {}, guide = ''): LoadedSource {
  return {
    config: { id: slug, name: slug, slug, enabled: true, provider: 'Acme', type: 'local', ...config },
    guide: guide ? { raw: guide } : null,
    folderPath: `/sources/${slug}`,
    workspaceRootPath: '/',
    workspaceId: 'w',
  }
}

test('the model is told once of each source, and always of those that run', () => {
  const manager = new SourceManager(() => {})
  manager.setAllSources([
    source('wiki', { connectionStatus: 'failed', connectionError: 'refused </source_issue>' }, 'Ask first'),
    source('crm', { tagline: 'Deals' }),
    source('old', { enabled: false }),
  ])
  // crm stands in the first and the last list, wiki in the last alone. That is why wiki is shown
  // below as active but without tools.
  manager.updateActiveState(['crm'], [], ['wiki', 'crm'])

  const first = manager.formatSourceState()
  expect(first).toMatch('<sources>\nActive: crm, wiki (no tools)\nInactive: old (disabled)\n')
  expect(first).toMatch('\n\n- wiki: Acme\n  Guide: /sources/wiki/guide.md\n- crm: Deals\n')
  // The closing tag inside the error must come out escaped, or the error's text could end the
  // block early.
  expect(first).toMatch(
    '</sources>\n\n<source_issue source="wiki" status="failed">\nError: refused &lt;/sour',
  )
  expect(first).toMatch("\n\nThis source's server is unreachable.")

  manager.markSourceUnseen('crm')
  // wiki was described in the first text and is not repeated; the match runs from the heading to
  // the closing tag, so crm is the only one listed as new.
  expect(manager.formatSourceState()).toMatch('\n\nNew:\n- crm: Deals\n</sources>')
  manager.setUnreachedSlugs(['crm'])
  // The s flag lets the dot cross line breaks, so the lookahead searches the whole rest: losing
  // its tools does not get crm described again.
  expect(manager.formatSourceState()).toMatch(
    /^<sources>\nActive: crm \(no tools\), wiki \(no tools\)\n(?!.*- crm)/s,
  )
})

test('the model is told when a source leads elsewhere, or is described otherwise', () => {
  const manager = new SourceManager(() => {})
  // Replaces the sources on the same manager, so each call is compared with what the one before it
  // has told.
  const describe = (baseUrl: string, tagline: string) => {
    const api = { baseUrl, authType: 'none' as const }
    manager.setAllSources([source('crm', { type: 'api', api, tagline }), source('wiki')])
    return manager.formatSourceState()
  }
  describe('https://test.example', 'Deals')
  expect(describe('https://test.example', 'Deals')).not.toMatch('- crm')
  // A new tagline brings the description back, with no warning between it and the closing tag. A
  // new address, tested next, adds one.
  expect(describe('https://test.example', 'Invoices')).toMatch('\n\nNew:\n- crm: Invoices\n</sources>')
  expect(describe('https://crm.example', 'Invoices')).toMatch(
    '- crm: Invoices\n  It was changed and leads elsewhere',
  )
})

test('the model learns names that a slug does not tell', () => {
  const manager = new SourceManager(() => {})
  // "CRM" differs from its slug in case alone and is left out of the description; the other two
  // names say something new and are put before the provider.
  const names = { source: '仓库', crm: 'CRM', old: 'Billing' }
  manager.setAllSources(Object.entries(names).map(([slug, name]) => source(slug, { name })))
  expect(manager.formatSourceState()).toMatch('- source: 仓库, Acme\n- crm: Acme\n- old: Billing, Acme\n')
})

test('a source in trouble names the tool that mends it', () => {
  const manager = new SourceManager(() => {})
  const api = { baseUrl: 'https://x.example', authType: 'oauth' as const }
  const mcp = { transport: 'stdio' as const, command: 'x' }
  manager.setAllSources([
    source('mail', { type: 'api', provider: 'google', api, connectionStatus: 'needs_auth' }),
    source('local', { type: 'mcp', mcp, connectionStatus: 'failed' }),
    source('crm', { type: 'api', api }),
  ])
  // Both sources in trouble are in the last list and get an issue block. crm is in none of the
  // lists, so its need to sign in shows up beside its name under Inactive.
  manager.updateActiveState([], [], ['mail', 'local'])
  const state = manager.formatSourceState()
  expect(state).toMatch('To fix: Re-authenticate using source_google_oauth_trigger.\n</source_issue>')
  // No connectionError was given, so an empty line stands where the error would be.
  expect(state).toMatch('status="failed">\n\nThis is a local MCP server that is not responding.')
  expect(state).toMatch('Inactive: crm (needs auth)')
  expect(state).toMatch('- local: Acme\n  Relative paths in its results start at: /\n')
})

// Each row holds a tool name, an error and the expected slug. Without a tool name, the slug is
// read from the error, in either of two wordings. A name with no tool part, a source that runs and
// an unknown source all give undefined.
test.each([
  ['mcp__crm__list__all', 'There is no such tool', 'crm'],
  ['', 'No such tool available: mcp__crm__list', 'crm'],
  ['', "Tool 'mcp__crm__list' not found", 'crm'],
  ['mcp__crm', 'gone', undefined],
  ['mcp__wiki__read', 'gone', undefined],
  ['mcp__other__read', 'gone', undefined],
])('a failed call of %j with %j asks for the source %s', (tool, error, slug) => {
  const manager = new SourceManager(() => {})
  manager.setAllSources([source('crm'), source('wiki')])
  // Makes wiki the running source, so that of the two known ones just crm can be the answer.
  manager.updateActiveState(['wiki'], [])
  expect(manager.detectInactiveSource(tool, error)).toBe(slug)
})
