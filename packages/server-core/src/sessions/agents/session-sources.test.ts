import { deleteSource, NOT_SIGNED_IN_HERE, saveSourceConfig } from '@lumet/shared/sources/save-source'
import { expect, test } from 'vitest'
import { createTestContext } from '../fixtures/test-context'
import { explainLostSource } from './session-sources'
import type { SessionMcpPool } from './source-seams'

test('a source that its user takes away serves the running turn no longer', async () => {
  const managed = createTestContext().addSession('one', {})
  const isProxyTool = (name: string) => name.startsWith('mcp__crm__')
  managed.mcpPool = { isProxyTool } as Partial<SessionMcpPool> as SessionMcpPool
  const { rootPath } = managed.workspace
  const mcp = { transport: 'http', url: 'https://crm.example', authType: 'oauth' } as const
  const source = { id: 'crm', name: 'CRM', slug: 'crm', provider: 'crm', type: 'mcp', mcp } as const
  const isLost = () => explainLostSource(managed, 'mcp__crm__drop') !== undefined

  const states = [
    { enabled: true, isAuthenticated: true },
    { enabled: false, isAuthenticated: true },
    { enabled: true, isAuthenticated: false },
    { enabled: true, isAuthenticated: false, connectionError: NOT_SIGNED_IN_HERE },
  ]
  const lost = states.map((state) => {
    saveSourceConfig(rootPath, { ...source, ...state })
    return isLost()
  })
  expect(lost).toEqual([false, true, true, false])
  saveSourceConfig(rootPath, { ...source, ...states[0]! })
  await deleteSource(rootPath, 'crm')
  expect(isLost()).toBe(true)
  expect(explainLostSource(managed, 'mcp__session__look')).toBeUndefined()
})
