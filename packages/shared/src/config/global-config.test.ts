import {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { setNetworkProxySettings } from './app-settings'
import { ensureConfigDir, getConfigDefaultsPath, loadConfigDefaults } from './config-defaults'
import type { StoredConfig } from './config-types'
import { getOrvanConfigDir } from '../utils/orvan-config-dir'
import { getHomeConfigDir } from './user-folder'
import { getConfigPath, loadStoredConfig, saveConfig, updateStoredConfig } from './global-config'

let folder: string

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'config-'))
  process.env.LUMET_CONFIG_DIR = folder
  ensureConfigDir()
})

function store(config: object): void {
  writeFileSync(getConfigPath(), JSON.stringify(config))
}

function stored(): StoredConfig {
  return JSON.parse(readFileSync(getConfigPath(), 'utf8')) as StoredConfig
}

test('a change keeps what this version does not know, and stores no secret in clear', () => {
  const remoteServer = { url: 'wss://there', token: 'clear-token', remoteWorkspaceId: 'r' }
  store({
    workspaces: [{ id: 'a', name: 'A', rootPath: '~/x', remoteServer, later: 1 }],
    activeWorkspaceId: 'gone',
    serverConfig: { enabled: true, port: 9100, token: 'server-token' },
    networkProxy: { enabled: true, httpProxy: 'http://open:1', httpsProxy: 'http://ann:proxy-password@p:1' },
    fromTheFuture: { kept: true },
  })
  const before = loadStoredConfig()
  expect(before).toMatchObject({ activeWorkspaceId: 'a', workspaces: [{ rootPath: join(homedir(), 'x') }] })

  expect(updateStoredConfig((config) => void (config.spellCheck = true))).toBe(true)
  expect(stored()).toMatchObject({
    fromTheFuture: { kept: true },
    networkProxy: { httpProxy: 'http://open:1', httpsProxy: 'http://p:1' },
    workspaces: [{ rootPath: '~/x', later: 1 }],
  })
  expect(readFileSync(getConfigPath(), 'utf8')).not.toMatch(/clear-token|server-token|proxy-password/)
  expect(loadStoredConfig()).toEqual({ ...before, spellCheck: true })
})

test.each(['{ broken', '{"workspaces": {}}', 'null'])('an unreadable file is left alone: %s', (text) => {
  writeFileSync(getConfigPath(), text)
  expect(loadStoredConfig()).toBeNull()
  expect(() => updateStoredConfig(() => {})).toThrow("can't be read")
  expect(readFileSync(getConfigPath(), 'utf8')).toBe(text)
})

test("a proxy's login from another machine costs neither its address nor, for that machine, the login", () => {
  const networkProxy = { enabled: true, httpProxy: 'http://p:1', httpProxyLogin: 'protected:v1:b3RoZXI=' }
  store({ workspaces: [], networkProxy })
  expect(loadStoredConfig()?.networkProxy?.httpProxy).toBe('http://p:1')
  updateStoredConfig((config) => void (config.spellCheck = true))
  setNetworkProxySettings({ enabled: false, httpProxy: 'http://p:1' })
  expect(stored().networkProxy).toEqual({ ...networkProxy, enabled: false })
  setNetworkProxySettings({ enabled: true, httpProxy: 'http://other:1' })
  expect(stored().networkProxy).toEqual({ enabled: true, httpProxy: 'http://other:1' })
})

test('one workspace that can’t be used costs no other its place', () => {
  const loop = join(folder, 'loop')
  symlinkSync(loop, loop)
  const nameless = { id: 'n', name: 'No folder' }
  const workspaces = [
    { id: 'a', name: 'A', rootPath: folder },
    nameless,
    null,
    { id: 'l', name: 'L', rootPath: loop },
  ]
  store({ workspaces, activeWorkspaceId: 'a' })
  expect(updateStoredConfig((config) => void (config.spellCheck = true))).toBe(true)
  expect(loadStoredConfig()?.workspaces.map(({ id }) => id)).toEqual(['a', 'l'])
  expect(stored()).toMatchObject({ spellCheck: true, unusableWorkspaces: [nameless, null] })
})

test.each([
  [{}, []],
  [[null, { slug: 'own' }], [{ slug: 'own' }]],
])('odd connections (%j) cost no more than themselves', (llmConnections, usable) => {
  store({ workspaces: [{ id: 'a', name: 5, rootPath: '/x/sales' }], llmConnections })
  expect(loadStoredConfig()).toMatchObject({ workspaces: [{ name: 'sales' }], llmConnections: usable })
})

test('reading repairs only what can be repaired without losing sight of sessions', () => {
  const make = (name: string, ...entries: string[]): { id: string; name: string; rootPath: string } => {
    const rootPath = join(tmpdir(), `${folder.slice(-6)}-${name}`)
    for (const entry of entries) mkdirSync(join(rootPath, entry), { recursive: true })
    return { id: name, name, rootPath }
  }
  const project = make('project', '.git')
  const lostConfig = make('lost', 'sessions/s1', '.git')
  const away = make('away')
  const unmounted = make('unmounted', '.')
  saveConfig({
    workspaces: [project, lostConfig, away, unmounted] as StoredConfig['workspaces'],
    activeWorkspaceId: null,
    activeSessionId: null,
  })

  const workspaces = loadStoredConfig()?.workspaces ?? []
  const managed = join(folder, 'workspaces', 'project')
  expect(workspaces.map(({ rootPath }) => rootPath)).toEqual([
    managed,
    lostConfig.rootPath,
    away.rootPath,
    unmounted.rootPath,
  ])
  expect(JSON.parse(readFileSync(join(managed, 'config.json'), 'utf8'))).toMatchObject({
    defaults: { workingDirectory: project.rootPath },
  })
  expect(existsSync(join(lostConfig.rootPath, 'config.json'))).toBe(true)
  expect(existsSync(away.rootPath)).toBe(false)
  expect(loadStoredConfig()?.workspaces).toEqual(workspaces)
})

test('the defaults come with the app, and older names of permission modes still count', () => {
  expect(loadConfigDefaults().workspaceDefaults.permissionMode).toBe('allow-all')
  writeFileSync(
    getConfigDefaultsPath(),
    JSON.stringify({
      workspaceDefaults: { permissionMode: 'Plan', cyclablePermissionModes: ['safe', 'allow-all'] },
    }),
  )
  ensureConfigDir()
  expect(loadConfigDefaults().workspaceDefaults).toEqual({
    permissionMode: 'safe',
    cyclablePermissionModes: ['allow-all', 'safe', 'ask', 'auto-edit'],
  })
})

test.skipIf(process.platform === 'win32')(
  'the folders of secrets are closed to others, whoever made them',
  () => {
    const folders = [getHomeConfigDir(), getOrvanConfigDir()]
    for (const folder of folders) {
      mkdirSync(folder, { recursive: true })
      chmodSync(folder, 0o755)
    }
    ensureConfigDir()
    for (const folder of folders) expect(statSync(folder).mode & 0o777).toBe(0o700)
  },
)
