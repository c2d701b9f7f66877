/*
 * Checks when workspaces share a listing agent and when one is made for a single call. Two
 * workspaces with folders on disk ask for an agent on the same backend; a third then has work done
 * without any agent being kept for it.
 */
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
import { createManagedSession } from '../managed-session'
import { getListingAgent, withExternalSessionDadud } from './engine-session-agents'

test('one engine lists and reads the chats of all workspaces, but none that works in a folder that is away', async () => {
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
  // The agent's folder is looked up here: a workspace that isn't known can't lend its agent to
  // others.
  context.knownWorkspaces = new Map([first, second].map((workspace) => [workspace.id, workspace]))
  const backend = resolveBackendContext({})
  const agent = getListingAgent(context, first, backend)
  // The first workspace's agent has the same connection and its folder exists, so the second makes
  // none.
  expect(getListingAgent(context, second, backend)).toBe(agent)
  rmSync(first.rootPath, { recursive: true })
  // With that folder gone the first agent is passed over, and a new one is kept under the second
  // workspace's key.
  expect(getListingAgent(context, second, backend)).not.toBe(agent)

  // A name that is given or a chat that is deleted elsewhere must not keep that workspace's engine running.
  const held = [...context.engineMirror.agents.keys()]
  const chat = createManagedSession({ id: 'chat', sdkSessionId: 'of-engine' }, addWorkspace('third'))
  // Without getAgent only an agent under the third workspace's own key would be used. There is
  // none, so one is made and disposed of after the call, and the keys stay the same.
  expect(await withExternalSessionDadud(context, chat, async (_agent, id) => id)).toBe('of-engine')
  expect([...context.engineMirror.agents.keys()]).toEqual(held)
})
