/*
 * Checks the storing of connections against real files, in a fresh temporary folder for each test.
 * The first test lays out an older config, a workspace and a secret, then migrates twice. The
 * second takes two connections through adding, finding, updating and deleting, each step building
 * on what the one before stored. The last writes a thinking level by hand and reads it back.
 */
import { findCompatibleLlmConnection } from './compatible-connection'
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { getCredentialManager } from '../../credentials/credential-manager'
import { ensureConfigDir } from '../config-defaults'
import { deleteLlmConnection, migrateLegacyLlmConnectionsConfig } from './connection-clean-up'
import { createEmptyConfig, getConfigPath, loadStoredConfig, saveConfig } from '../global-config'
import {
  addLlmConnection,
  getDefaultThinkingLevel,
  getLlmConnection,
  updateLlmConnection,
} from './llm-connections'
import { createWorkspaceAtPath, loadWorkspaceConfig } from '../workspaces/workspace-folder'

let folder: string

beforeEach(() => {
  folder = process.env.LUMET_CONFIG_DIR = mkdtempSync(join(tmpdir(), 'connections-'))
  ensureConfigDir()
  saveConfig(createEmptyConfig())
})

const engine = { slug: 'orvan-code', name: 'Engine', providerType: 'orvan', authType: 'none' } as const

test('whatever an older version stored, the engine is the only connection, and later starts write nothing', async () => {
  const rootPath = join(folder, 'workspaces', 'w')
  createWorkspaceAtPath(rootPath, 'W', { defaultLlmConnection: 'other' })
  const secret = { type: 'llm_api_key', connectionSlug: 'other' } as const
  await getCredentialManager().set(secret, { value: 'x' })
  // 'older' has the engine's provider type, so its name, default model and creation time pass to
  // the new 'orvan-code' record; 'other' has not, so it goes together with its secret.
  writeFileSync(
    getConfigPath(),
    JSON.stringify({
      workspaces: [{ id: 'w', name: 'W', rootPath }],
      authType: 'api_key',
      llmConnections: [
        { ...engine, slug: 'other', providerType: 'anyone' },
        { models: ['m'], ...engine, slug: 'older', defaultModel: 'm', createdAt: 5 },
      ],
      defaultLlmConnection: 'other',
    }),
  )
  migrateLegacyLlmConnectionsConfig()
  expect(loadStoredConfig()).toMatchObject({ defaultLlmConnection: 'orvan-code' })
  expect(loadStoredConfig()?.llmConnections).toEqual([{ ...engine, defaultModel: 'm', createdAt: 5 }])
  expect(loadStoredConfig()).not.toHaveProperty('authType')
  expect(loadWorkspaceConfig(rootPath)?.defaults).not.toHaveProperty('defaultLlmConnection')
  // The migration starts this deletion without waiting for it, so the secret may still be there
  // for a moment.
  await vi.waitFor(async () => expect(await getCredentialManager().get(secret)).toBeUndefined())

  // One more newline than a save leaves behind: writing the same config again would lose it and
  // show up as a difference.
  const text = `${readFileSync(getConfigPath(), 'utf8')}\n`
  writeFileSync(getConfigPath(), text)
  migrateLegacyLlmConnectionsConfig()
  expect(readFileSync(getConfigPath(), 'utf8')).toBe(text)
})

test('a connection keeps only what is to be stored, and the default always names one', () => {
  expect(addLlmConnection({ ...engine, models: [{ id: 'm' }] })).toBe(true)
  expect(addLlmConnection(engine)).toBe(false)
  expect(addLlmConnection({ ...engine, slug: 'b' })).toBe(true)
  expect(loadStoredConfig()?.defaultLlmConnection).toBe('orvan-code')
  const rootPath = join(folder, 'workspaces', 'w')
  expect(findCompatibleLlmConnection(rootPath, 'orvan')).toBe('orvan-code')
  createWorkspaceAtPath(rootPath, 'W', { defaultLlmConnection: 'b' })
  expect(findCompatibleLlmConnection(rootPath, 'orvan')).toBe('b')

  // A variable, as the compiler would refuse the unknown keys `models` and `baseUrl` in a literal
  // passed directly. Null keeps the old name but is stored as `lastUsedAt`.
  const update = { name: null, defaultModel: 'm2', lastUsedAt: null, models: [{ id: 'm' }], baseUrl: 'x' }
  expect(updateLlmConnection('orvan-code', update)).toBe(true)
  expect(getLlmConnection('orvan-code')).toEqual({
    ...engine,
    createdAt: expect.any(Number),
    defaultModel: 'm2',
    lastUsedAt: null,
  })

  // The default moves on to the first connection left, here 'b', and is dropped with the last one.
  expect(deleteLlmConnection('orvan-code')).toBe(true)
  expect(loadStoredConfig()?.defaultLlmConnection).toBe('b')
  expect(deleteLlmConnection('b')).toBe(true)
  expect(loadStoredConfig()).not.toHaveProperty('defaultLlmConnection')
  expect(deleteLlmConnection('b')).toBe(false)
})

test.each([
  ['think', 'medium'],
  ['high', 'high'],
  ['turbo', 'medium'],
])('the stored thinking level %s counts as %s', (stored, level) => {
  // A stored level counts only after normalizing, so a value that isn't a current level still
  // gives a usable one.
  writeFileSync(getConfigPath(), JSON.stringify({ workspaces: [], defaultThinkingLevel: stored }))
  expect(getDefaultThinkingLevel()).toBe(level)
})
