/*
 * Tests workspace folders on real files, with a new configuration folder for each test. Many
 * checks compare two views of one configuration: what the loading functions return and, through
 * `stored`, what the file literally holds. They differ on purpose, for instance in how the working
 * directory is written.
 */
import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ensureConfigDir } from '../config-defaults'
import {
  createWorkspaceAtPath,
  getWorkspaceColorTheme,
  getWorkspaceSummary,
  isLocalMcpEnabled,
  loadWorkspaceConfig,
  saveWorkspaceConfig,
  setWorkspaceColorTheme,
} from './workspace-folder'
import { generateUniqueWorkspacePath } from './workspace-paths'
import type { WorkspaceConfig } from './workspace-types'

let root: string

beforeEach(() => {
  process.env.LUMET_CONFIG_DIR = mkdtempSync(join(tmpdir(), 'workspace-'))
  ensureConfigDir()
  // Only the path is set here; a test makes the folder itself or lets `createWorkspaceAtPath` do
  // it.
  root = join(process.env.LUMET_CONFIG_DIR, 'root')
})
afterEach(() => vi.unstubAllEnvs())

const stored = (): WorkspaceConfig =>
  JSON.parse(readFileSync(join(root, 'config.json'), 'utf8')) as WorkspaceConfig

test('a new workspace has its defaults, and one that lost its config keeps its own statuses and labels', () => {
  const config = createWorkspaceAtPath(root, 'Sales Q3', { workingDirectory: join(homedir(), 'x') })
  expect(config).toMatchObject({ id: expect.stringMatching(/^ws_[0-9a-f]{8}$/), slug: 'sales-q3' })
  // The path went in as an absolute one below the home folder and is stored as `~/x`.
  expect(stored().defaults).toEqual({
    permissionMode: 'allow-all',
    cyclablePermissionModes: ['allow-all', 'safe', 'ask', 'auto-edit'],
    enabledSourceSlugs: [],
    workingDirectory: '~/x',
  })
  mkdirSync(join(root, 'sessions', 's1'))
  expect(getWorkspaceSummary(root)).toMatchObject({ name: 'Sales Q3', sessionCount: 1, sourceCount: 0 })

  const labels = join(root, 'labels', 'config.json')
  writeFileSync(labels, '{"version":1,"labels":[]}')
  writeFileSync(join(root, 'config.json'), '{ broken')
  // The file is broken by now, yet the former values come back from the kept copy. `updatedAt` may
  // differ, as saving stamps its own time.
  expect(loadWorkspaceConfig(root)).toEqual({ ...config, updatedAt: expect.any(Number) as number })
  // Creating again replaces the configuration, but the label file exists and so isn't overwritten.
  createWorkspaceAtPath(root, 'Again')
  expect(readFileSync(labels, 'utf8')).toBe('{"version":1,"labels":[]}')
  expect(readFileSync(join(root, 'config.json.damaged'), 'utf8')).toBe('{ broken')
})

test('older names are understood, unknown values dropped, and unknown keys kept', () => {
  mkdirSync(root)
  const defaults = { permissionMode: 'bogus', thinkingLevel: 'think', workingDirectory: '~/proj', later: 1 }
  // The text starts with a byte order mark, which `JSON.parse` alone would reject.
  writeFileSync(join(root, 'config.json'), `\uFEFF${JSON.stringify({ id: 'ws_1', defaults, future: [1] })}`)
  const config = loadWorkspaceConfig(root)
  expect(config?.defaults).toMatchObject({
    thinkingLevel: 'medium',
    workingDirectory: join(homedir(), 'proj'),
  })
  // A load and a save together show what is lost: `bogus` became undefined and vanishes from the
  // JSON, `think` became `medium`, while `later` and `future` pass through.
  if (config) saveWorkspaceConfig(root, config)
  expect(stored()).toEqual({
    id: 'ws_1',
    defaults: { thinkingLevel: 'medium', workingDirectory: '~/proj', later: 1 },
    future: [1],
    updatedAt: expect.any(Number),
  })
})

test('a configuration without defaults, or with an odd name, can be used', () => {
  mkdirSync(root)
  // An object as the name is no text, so the field is dropped and the rest still loads.
  writeFileSync(join(root, 'config.json'), '{"id":"ws_1","name":{}}')
  expect(loadWorkspaceConfig(root)).toMatchObject({ defaults: { enabledSourceSlugs: [] } })
  expect(loadWorkspaceConfig(root)).not.toHaveProperty('name')
})

test('only a plain id is stored as the colour theme', () => {
  createWorkspaceAtPath(root, 'W')
  setWorkspaceColorTheme(root, 'ocean-dark')
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  setWorkspaceColorTheme(root, '../x')
  // The dots and the slash in `../x` don't fit the pattern, so it warns and the earlier theme
  // stays.
  expect(warn).toHaveBeenCalledOnce()
  expect(getWorkspaceColorTheme(root)).toBe('ocean-dark')
  setWorkspaceColorTheme(root)
  expect(stored().defaults).not.toHaveProperty('colorTheme')
})

// The workspace says false in each row: unset leaves that standing, `TRUE` overrules it whatever
// its case, and `1` is not the word true.
test.each([
  [undefined, false],
  ['TRUE', true],
  ['1', false],
])('with LUMET_LOCAL_MCP_ENABLED=%s, a workspace without local servers answers %s', (value, enabled) => {
  const config = createWorkspaceAtPath(root, 'W')
  saveWorkspaceConfig(root, { ...config, localMcpServers: { enabled: false } })
  vi.stubEnv('LUMET_LOCAL_MCP_ENABLED', value)
  expect(isLocalMcpEnabled(root)).toBe(enabled)
})

test('a free folder name is found', () => {
  mkdirSync(join(root, 'my-workspace'), { recursive: true })
  // `my-workspace` is taken, so the number 2 is added; `!!!` leaves nothing for a slug and falls
  // back to `workspace`.
  expect(generateUniqueWorkspacePath('My Workspace!', root)).toBe(join(root, 'my-workspace-2'))
  expect(generateUniqueWorkspacePath('!!!', root)).toBe(join(root, 'workspace'))
})
