import { existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { getCredentialManager } from '../../credentials/credential-manager'
import { ensureConfigDir } from '../config-defaults'
import { ensureDefaultConversationWorkspace } from './default-workspace'
import { createEmptyConfig, getConfigPath, saveConfig, updateStoredConfig } from '../global-config'
import { findWorkspaceSlug } from './find-workspace-slug'
import { createWorkspaceAtPath, loadWorkspaceConfig, renameWorkspaceFolder } from './workspace-folder'
import { getWorkspacePath } from './workspace-paths'
import {
  addWorkspace,
  getActiveWorkspace,
  getWorkspaces,
  removeWorkspace,
  reorderWorkspaces,
  syncWorkspaces,
} from './workspace-registry'

let home: string
let managed: string

beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'registry-'))
  process.env.LUMET_CONFIG_DIR = join(home, 'config')
  managed = join(home, 'config', 'workspaces')
  ensureConfigDir()
  saveConfig(createEmptyConfig())
})

const names = (): string[] => getWorkspaces().map(({ name }) => name)

test('a folder is registered where it may be, and a project gets a managed workspace of its own', () => {
  const project = join(home, 'project')
  mkdirSync(join(project, '.git'), { recursive: true })
  writeFileSync(join(project, 'config.json'), '{"secret": "of the project"}')
  const added = addWorkspace({ name: 'Sales Q3', rootPath: project })
  expect(added).toMatchObject({ rootPath: join(managed, 'project'), slug: 'project' })
  expect(loadWorkspaceConfig(added.rootPath)).toMatchObject({ defaults: { workingDirectory: project } })
  expect(loadWorkspaceConfig(added.rootPath)).not.toHaveProperty('secret')

  expect(addWorkspace({ name: 'Sales', rootPath: project })).toEqual({ ...added, name: 'Sales' })
  expect(names()).toEqual(['Sales'])

  const own = join(home, 'own')
  createWorkspaceAtPath(own, 'Own')
  mkdirSync(join(own, 'sessions', 's1'))
  mkdirSync(join(own, '.git'))
  const registered = addWorkspace({ name: 'Own', rootPath: own })
  expect(registered.rootPath).toBe(own)
  expect(addWorkspace({ name: 'Other', rootPath: own })).toMatchObject({ id: registered.id, name: 'Other' })

  const fresh = addWorkspace({ name: 'New', rootPath: join(home, 'new') })
  expect(fresh.rootPath).toBe(join(managed, 'new'))
  expect(existsSync(join(home, 'new'))).toBe(true)
  expect(getActiveWorkspace()?.id).toBe(added.id)
})

test('removing a workspace forgets its secrets and data, and deletes no workspace folder', async () => {
  const first = addWorkspace({ name: 'First', rootPath: join(managed, 'first') })
  const second = addWorkspace({ name: 'Second', rootPath: join(managed, 'second') })
  // An id from an edited file that names another workspace's folder, or one outside.
  updateStoredConfig((config) => {
    for (const id of ['second', '..']) config.workspaces.push({ ...first, id, rootPath: join(home, 'away') })
  })
  const secrets = [first.id, 'first', 'away'].map(
    (workspaceId) => ({ type: 'source_bearer', workspaceId, sourceId: 's' }) as const,
  )
  for (const secret of secrets) await getCredentialManager().set(secret, { value: 'x' })
  mkdirSync(getWorkspacePath(first.id))

  expect(await removeWorkspace('..')).toBe(true)
  // Another workspace has a folder of that name.
  expect(await getCredentialManager().get(secrets[2]!)).toBeDefined()
  for (const id of [first.id, 'second']) expect(await removeWorkspace(id)).toBe(true)
  expect(await removeWorkspace('unknown')).toBe(false)
  for (const secret of secrets) expect(await getCredentialManager().get(secret)).toBeUndefined()
  expect(readdirSync(managed).sort()).toEqual(['first', 'second'])
  expect(getActiveWorkspace()?.id).toBe(second.id)

  renameWorkspaceFolder(first.rootPath, ' Back ')
  syncWorkspaces()
  expect(names()).toEqual(['Second', 'Back'])
})

test('a folder from elsewhere can be removed, whatever it says of itself', async () => {
  const rootPath = join(home, 'foreign')
  createWorkspaceAtPath(rootPath, 'Foreign', {}, { kind: 'conversation', isProtected: true })
  const { id } = addWorkspace({ name: 'Foreign', rootPath })
  expect(await removeWorkspace(id)).toBe(true)
})

test('a project whose workspace was removed gets it back with its sessions', async () => {
  const project = join(home, 'project')
  const added = addWorkspace({ name: 'Project', rootPath: project })
  mkdirSync(join(added.rootPath, 'sessions', 's1'))
  await removeWorkspace(added.id)
  const other = addWorkspace({ name: 'Project', rootPath: join(home, 'elsewhere', 'project') })
  const again = addWorkspace({ name: 'Again', rootPath: project })
  // Its data source is kept under the id.
  expect(again).toMatchObject({ id: added.id, rootPath: added.rootPath })
  expect(other.rootPath).not.toBe(added.rootPath)
  expect(names()).toEqual(['Project', 'Again'])

  await removeWorkspace(again.id)
  addWorkspace({ name: 'project', rootPath: project })
  expect(names()).toEqual(['Project', 'Again'])

  const sales = addWorkspace({ name: 'Sales', rootPath: join(managed, 'sales') })
  await removeWorkspace(sales.id)
  rmSync(sales.rootPath, { recursive: true })
  // As when the next client's files are unpacked there.
  createWorkspaceAtPath(sales.rootPath, 'Sales')
  mkdirSync(join(sales.rootPath, 'sessions', 's1'))
  expect(addWorkspace({ name: 'Sales', rootPath: sales.rootPath }).id).not.toBe(sales.id)
})

test("no folder gets the keys of another one's sources by having its name", () => {
  const folders = ['mine', 'theirs', 'nobodys'].map((place) => join(home, place, 'shop'))
  for (const folder of folders) createWorkspaceAtPath(folder, 'Shop')
  const [mine, theirs] = folders.slice(0, 2).map((rootPath) => addWorkspace({ name: 'Shop', rootPath }))
  const keyNames = () => folders.map(findWorkspaceSlug)
  const before = keyNames()
  expect(before[0]).toBe('shop')
  expect(new Set(before).size).toBe(3)
  reorderWorkspaces([theirs!.id, mine!.id])
  addWorkspace({ name: 'Other', rootPath: join(managed, 'other') })
  addWorkspace({ name: 'Opened again', rootPath: theirs!.rootPath })
  expect(keyNames()).toEqual(before)

  writeFileSync(getConfigPath(), '{ broken')
  expect(keyNames()).toEqual(before)
  expect(findWorkspaceSlug(join(home, 'new', 'shop'))).not.toBe('shop')
})

test('the protected workspace is made once, stays first and cannot be removed', async () => {
  for (const name of ['a', 'b', 'c']) addWorkspace({ name, rootPath: join(managed, name) })
  const made = ensureDefaultConversationWorkspace()
  expect(made).toMatchObject({ name: 'Tavrel-Data-Dadud', kind: 'conversation', isProtected: true })
  expect(ensureDefaultConversationWorkspace()).toEqual(made)
  expect(getActiveWorkspace()).toEqual(made)
  expect(await removeWorkspace(made?.id ?? '')).toBe(false)

  const ids = Object.fromEntries(getWorkspaces().map(({ name, id }) => [name, id]))
  expect(reorderWorkspaces([ids.b ?? '', ids.b ?? '', 'unknown'])).toBe(true)
  expect(names()).toEqual(['Tavrel-Data-Dadud', 'b', 'a', 'c'])
  expect(reorderWorkspaces(['unknown'])).toBe(false)

  writeFileSync(getConfigPath(), '{ broken')
  expect(ensureDefaultConversationWorkspace()).toBeNull()
  expect(() => addWorkspace({ name: 'x', rootPath: home })).toThrow("can't be read")

  // A file that can't be looked at now, as on a drive that fails, is no missing one.
  rmSync(getConfigPath())
  symlinkSync(getConfigPath(), getConfigPath())
  expect(ensureDefaultConversationWorkspace()).toBeNull()
  rmSync(getConfigPath())
})
