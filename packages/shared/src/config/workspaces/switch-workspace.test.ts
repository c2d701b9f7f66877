/*
 * Runs a switch against a real configuration in a fresh temporary folder and checks what is on
 * disk afterwards.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { expect, test } from 'vitest'
import { ensureConfigDir } from '../config-defaults'
import { createEmptyConfig, loadStoredConfig, saveConfig, updateStoredConfig } from '../global-config'
import { switchWorkspaceAtomic } from './switch-workspace'
import { getDefaultWorkspacesDir } from './workspace-paths'
import { addWorkspace } from './workspace-registry'

test('switching opens the latest session and keeps what changed meanwhile', async () => {
  process.env.LUMET_CONFIG_DIR = mkdtempSync(join(tmpdir(), 'switch-'))
  ensureConfigDir()
  saveConfig(createEmptyConfig())
  addWorkspace({ name: 'a', rootPath: join(getDefaultWorkspacesDir(), 'a') })
  const target = addWorkspace({ name: 'b', rootPath: join(getDefaultWorkspacesDir(), 'b') })
  const switching = switchWorkspaceAtomic(target.id)
  // The switch has already looked up the folder and is waiting for its session, so this write
  // lands in between; saving the copy read earlier would lose `spellCheck`.
  updateStoredConfig((config) => void (config.spellCheck = true))
  const switched = await switching
  expect(basename(switched?.session.workspaceRootPath ?? '')).toBe('b')
  expect(loadStoredConfig()).toMatchObject({ activeWorkspaceId: target.id, spellCheck: true })
  // The second switch finds the session that the first one made, so the ids agree.
  expect((await switchWorkspaceAtomic(target.id))?.session.id).toBe(switched?.session.id)
  expect(await switchWorkspaceAtomic('unknown')).toBeNull()
})
