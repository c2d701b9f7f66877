/*
 * Checks permission files from disk to decision: how workspace and source files are merged and
 * cached, how an older default file takes up new rules, and how editors load and save. The tests
 * work on real temporary folders and on the one shared cache, so each makes a workspace root of
 * its own. Several expectations depend on the order of writing, invalidating and merging, since a
 * written file goes unnoticed until its path is invalidated.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { isApiCallAllowedWithConfig } from './api-calls'
import { migratePermissions } from './default-permissions'
import { matchesAny } from '../../utils/match-patterns'
import {
  loadRawSourcePermissions,
  loadRawWorkspacePermissions,
  saveSourcePermissions,
  saveWorkspacePermissions,
} from './permission-storage'
import { permissionsConfigCache } from './permissions-config'

test('a workspace and its active sources add to what is allowed, each source for its own tools', () => {
  const root = mkdtempSync(join(homedir(), 'workspace-'))
  const write = (path: string, content: unknown) => writeFileSync(join(root, path), JSON.stringify(content))
  mkdirSync(join(root, 'sources/linear'), { recursive: true })
  write('permissions.json', {
    allowedBashPatterns: ['(', '^make test$'],
    allowedApiEndpoints: [{ method: 'POST', path: '^/search$' }],
    blockedTools: ['WebSearch'],
  })
  // Alone this is no valid pattern, but put between parentheses it would read (x)|(.*) and match
  // any tool of any server. The github tools below have to stay out in spite of it.
  const evil = 'x)|(.*'
  write('sources/linear/permissions.json', {
    allowedMcpPatterns: ['list|search', '^get_', evil],
    allowedApiEndpoints: ['^/query$', '^/草稿/'].map((path) => ({ method: 'POST', path })),
    blockedTools: ['list_secrets'],
  })
  const merge = (...activeSourceSlugs: string[]) =>
    permissionsConfigCache.getMergedConfig({ workspaceRootPath: root, activeSourceSlugs })

  const merged = merge('linear', 'github')
  // `toBe` asks for the very same object: the order in which sources are named must not lead to a
  // second entry in the cache.
  expect(merge('github', 'linear')).toBe(merged)
  expect(merged.readOnlyBashPatterns.map(({ source }) => source)).toEqual(['^make test$'])
  expect([...merged.blockedTools]).toEqual(
    expect.arrayContaining(['Write', 'WebSearch', 'mcp__linear__list_secrets']),
  )
  // A source's patterns see the name without its server prefix: 'list|search' may match anywhere
  // in my_search, while '^get_' fits get_issue but not forget_it, where get_ isn't at the start.
  const passes = (name: string) => matchesAny(merged.readOnlyMcpPatterns, name)
  expect(['mcp__linear__list_issues', 'mcp__linear__my_search', 'mcp__linear__get_issue'].every(passes)).toBe(
    true,
  )
  expect(['mcp__github__search', 'mcp__linear__forget_it', 'mcp__github__x'].some(passes)).toBe(false)
  expect(merge().readOnlyMcpPatterns).toEqual([])
  const mayPost = (sourceSlug: string, path: string) =>
    isApiCallAllowedWithConfig({ sourceSlug, method: 'POST', path }, merged)
  expect([mayPost('linear', '/query'), mayPost('github', '/search')]).toEqual([true, true])
  expect(mayPost('github', '/query')).toBe(false)
  // %2F is an encoded slash, so the second path means /草稿/../orders and leaves the folder,
  // although its beginning matches the pattern.
  expect([mayPost('linear', '/草稿/1'), mayPost('linear', '/草稿/..%2Forders')]).toEqual([true, false])

  write('permissions.json', {
    allowedApiEndpoints: [{ method: 'get', path: '.' }],
    allowedBashPatterns: ['^ls'],
  })
  // The file on disk has changed, but nobody has said so yet, and the old object is still handed
  // out.
  expect(merge('linear', 'github')).toBe(merged)
  permissionsConfigCache.invalidateWorkspace(root)
  // One bad endpoint entry makes the whole file count for nothing, its good '^ls' included; alone,
  // the same '^ls' is accepted at the end of this test. The invalid '(' above cost only itself.
  expect(merge('linear').readOnlyBashPatterns).toEqual([])

  // Nobody tells when a file can be read again.
  const path = join(root, 'permissions.json')
  rmSync(path)
  // A folder in the file's place exists but can't be read as a file. Such a failure must not be
  // cached, so the last merge sees the new file without another invalidation.
  mkdirSync(path)
  permissionsConfigCache.invalidateWorkspace(root)
  expect(merge().readOnlyBashPatterns).toEqual([])
  rmSync(path, { recursive: true })
  write('permissions.json', { allowedBashPatterns: ['^ls'] })
  expect(merge().readOnlyBashPatterns).toHaveLength(1)
})

test('new rules reach an older file, behind those that the user has', () => {
  const installed = {
    version: '2026-01-01',
    own: 1,
    // The last one came with an earlier version, and would run a project's own program.
    allowedBashPatterns: [
      '^mine$',
      '^ls$',
      '^(node|npm|pnpm|yarn|python|python3|pip|pip3|uv|java|go|cargo|rustc|ruby|php|psql|dbt|docker|gcc|make|cmake) --version$',
    ],
    allowedWritePaths: ['/a'],
  }
  const shipped = {
    version: '2026-02-07',
    allowedBashPatterns: [{ pattern: '^ls$', comment: 'ls' }, { pattern: '^cat$' }],
    allowedWritePaths: ['/b'],
    blockedCommandHints: [{ command: 'awk', reason: 'It writes' }],
  }
  // '^ls$' is known already and keeps the user's form, '^cat$' goes behind the user's own, and the
  // long version pattern is gone. Write paths stay the user's: '/b' is not added.
  expect(migratePermissions(installed, shipped)).toEqual({
    version: '2026-02-07',
    own: 1,
    allowedBashPatterns: ['^mine$', '^ls$', { pattern: '^cat$' }],
    allowedMcpPatterns: [],
    allowedWritePaths: ['/a'],
    blockedCommandHints: shipped.blockedCommandHints,
  })
})

test('an editor of permission files gets them as they were written, and what it saves holds at once', () => {
  const root = mkdtempSync(join(homedir(), 'workspace-'))
  expect([loadRawWorkspacePermissions(root), loadRawSourcePermissions(root, 'crm')]).toEqual([null, null])
  const context = { workspaceRootPath: root, activeSourceSlugs: ['crm'] }
  // This puts the empty result into the cache, so the counts at the end can only come out right if
  // both saves invalidate it.
  expect(permissionsConfigCache.getMergedConfig(context).readOnlyBashPatterns).toEqual([])
  const file = { allowedBashPatterns: ['^ls', { pattern: '^make', comment: 'Builds' }] }
  saveWorkspacePermissions(root, file)
  saveSourcePermissions(root, 'crm', { allowedMcpPatterns: ['^list'] })
  expect(loadRawWorkspacePermissions(root)).toEqual(file)
  const { readOnlyBashPatterns, readOnlyMcpPatterns } = permissionsConfigCache.getMergedConfig(context)
  expect([readOnlyBashPatterns.length, readOnlyMcpPatterns.length]).toEqual([2, 1])
})
