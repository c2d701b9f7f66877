/*
 * Checks when a running turn has lost a source, and what becomes of a source whose sign-in can't
 * be recorded. The first test rewrites the stored config of one source and asks explainLostSource
 * after each change, with the session itself left alone, so the answer has to come from what is
 * stored now. Its steps follow on each other; the second test has a source of its own.
 */
import {
  deleteSource,
  NOT_SIGNED_IN_HERE,
  recallSignIns,
  saveSourceConfig,
} from '@lumet/shared/sources/save-source'
import { saveSourceCredential } from '@lumet/shared/sources/source-credentials'
import { loadSource } from '@lumet/shared/sources/source-folders'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { createTestContext } from '../fixtures/test-context'
import { explainLostSource } from './session-sources'
import type { SessionMcpPool } from './source-seams'

test('a source that its user takes away serves the running turn no longer', async () => {
  const managed = createTestContext().addSession('one', {})
  // Only names that start with mcp__crm__ belong to the source; the last check of this test needs
  // one that does not.
  const getSourceSlug = (name: string) => (name.startsWith('mcp__crm__') ? 'crm' : undefined)
  managed.mcpPool = { getSourceSlug } as Partial<SessionMcpPool> as SessionMcpPool
  const { rootPath } = managed.workspace
  const mcp = { transport: 'http', url: 'https://crm.example', authType: 'oauth' } as const
  const source = { id: 'crm', name: 'CRM', slug: 'crm', provider: 'crm', type: 'mcp', mcp } as const
  const isLost = () => explainLostSource(managed, 'mcp__crm__drop') !== undefined

  // Switched off or signed out, the source is lost. The last state is signed out as well, but its
  // error says that the sign-in is merely missing here, and that does not count as taken away.
  const states = [
    { enabled: true, isAuthenticated: true },
    { enabled: false, isAuthenticated: true },
    { enabled: true, isAuthenticated: false },
    { enabled: true, isAuthenticated: false, connectionError: NOT_SIGNED_IN_HERE },
  ]
  const lost = states.map((state) => {
    saveSourceConfig(rootPath, { ...source, ...state })
    // Asked within the loop, as the next round overwrites the config.
    return isLost()
  })
  expect(lost).toEqual([false, true, true, false])
  // Back to the state that is not lost, so that the deletion alone explains what follows.
  saveSourceConfig(rootPath, { ...source, ...states[0]! })
  await deleteSource(rootPath, 'crm')
  expect(isLost()).toBe(true)
  const program = { transport: 'stdio', command: 'crm' } as const
  // The same slug again, now as a local program, which the switch for local servers applies to.
  saveSourceConfig(rootPath, { ...source, mcp: program, enabled: true, isAuthenticated: true })
  expect(isLost()).toBe(false)
  // The source's own config still says enabled; the workspace is what turns it off.
  writeFileSync(join(rootPath, 'config.json'), JSON.stringify({ localMcpServers: { enabled: false } }))
  expect(isLost()).toBe(true)
  // This tool belongs to no source, so it is not lost even now.
  expect(explainLostSource(managed, 'mcp__session__look')).toBeUndefined()
})

test('a chat goes on without a source that no longer can be marked as signed in', async () => {
  const { rootPath } = createTestContext().addSession('one', {}).workspace
  const mcp = { transport: 'http', url: 'https://crm.example', authType: 'bearer' } as const
  const config = { id: 'erp', name: 'ERP', slug: 'erp', provider: 'erp', type: 'mcp', mcp } as const
  saveSourceConfig(rootPath, { ...config, enabled: true, connectionError: NOT_SIGNED_IN_HERE })
  const source = loadSource(rootPath, 'erp')!
  await saveSourceCredential(source, { value: 'key' })
  const path = join(rootPath, 'sources', 'erp', 'config.json')
  // A number for a name makes the stored config unfit, while source still holds the one that was
  // loaded before.
  writeFileSync(path, JSON.stringify({ ...source.config, name: 5 }))
  // Must not reject: the failure to mark the source would end the test here. The old error stays
  // in the config instead.
  await recallSignIns([source])
  expect(loadSource(rootPath, 'erp')!.config.connectionError).toBe(NOT_SIGNED_IN_HERE)
})
