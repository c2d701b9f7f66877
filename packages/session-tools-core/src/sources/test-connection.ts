/*
 * Picks the connection test that fits the source's type, and does the one for local paths itself,
 * which asks the file system and needs no credential.
 */
import type { LoadedSource } from '@lumet/shared/sources/source-types'
import { statSync } from 'node:fs'
import { connected, failed, type ConnectionOutcome } from './connection-outcome'
import { testApiConnection } from './test-api-connection'
import { testMcpConnection } from './test-mcp-connection'

export async function testConnection(
  source: LoadedSource,
  hasCredential: boolean,
): Promise<ConnectionOutcome> {
  switch (source.config.type) {
    case 'api':
      return testApiConnection(source, hasCredential)
    case 'mcp':
      return testMcpConnection(source, hasCredential)
    case 'local':
      return testLocalConnection(source)
  }
}

function testLocalConnection({ config: { local } }: LoadedSource): ConnectionOutcome {
  if (!local?.path) return failed('No local path configured')
  // Without this option a missing path would throw instead of giving undefined. Links are
  // followed, so a link to a folder is reported as a directory.
  const info = statSync(local.path, { throwIfNoEntry: false })
  if (info) {
    return connected(
      `✓ Local path exists: ${local.path}`,
      `  Type: ${info.isDirectory() ? 'Directory' : 'File'}`,
    )
  }
  const advice = '  Verify the path exists and is accessible'
  return failed('Path not found', `✗ Local path not found: ${local.path}`, advice)
}
