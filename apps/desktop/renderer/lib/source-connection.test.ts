/*
 * Checks the order in which a source's status is decided: disabled local servers first, then the
 * stored status, then whether a sign-in is needed.
 */
import type { FolderSourceConfig } from '@lumet/shared/sources/source-types'
import { expect, test } from 'vitest'
import { deriveConnectionStatus } from './source-connection'

const stdio = { mcp: { transport: 'stdio' }, connectionStatus: 'connected' } as const
/**
 * The MCP server's type goes before the API's, so "none" doesn't spare this one the sign-in.
 */
const oauth = { mcp: { authType: 'oauth' }, api: { authType: 'none' } } as const

test.each([
  [stdio, false, 'local_disabled'],
  [stdio, true, 'connected'],
  [oauth, true, 'needs_auth'],
  [{ ...oauth, isAuthenticated: true }, true, 'connected'],
  [{ api: { authType: 'none' } }, true, 'connected'],
  [{ type: 'local' }, false, 'connected'],
] as const)('%j with local servers %s is %s', (config, localMcpEnabled, status) => {
  const source = { config: config as unknown as FolderSourceConfig }
  expect(deriveConnectionStatus(source, localMcpEnabled)).toBe(status)
})
