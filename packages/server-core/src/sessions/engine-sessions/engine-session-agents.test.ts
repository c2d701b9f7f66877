import { ensureConfigDir } from '@lumet/shared/config/config-defaults'
import { createEmptyConfig, saveConfig } from '@lumet/shared/config/global-config'
import { resolveBackendContext } from '@lumet/shared/dadud/backend/backend-factory'
import { mkdirSync, rmSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { createHeadlessPlatform } from '../../runtime/headless-platform'
import { createTestContext } from '../fixtures/test-context'
import { setSessionPlatform } from '../host-hooks'
import { getListingAgent } from './engine-session-agents'

test('one engine lists and reads the chats of all workspaces, but none that works in a folder that is away', () => {
  ensureConfigDir()
  saveConfig(createEmptyConfig())
  setSessionPlatform(createHeadlessPlatform())
  const addWorkspace = (id: string) => {
    const rootPath = join(homedir(), id)
    mkdirSync(rootPath)
    return { id, name: id, slug: id, rootPath, createdAt: 1 }
  }
  const [first, second] = [addWorkspace('first'), addWorkspace('second')]
  const context = createTestContext()
  context.knownWorkspaces = new Map([first, second].map((workspace) => [workspace.id, workspace]))
  const backend = resolveBackendContext({})
  const agent = getListingAgent(context, first, backend)
  expect(getListingAgent(context, second, backend)).toBe(agent)
  rmSync(first.rootPath, { recursive: true })
  expect(getListingAgent(context, second, backend)).not.toBe(agent)
})
