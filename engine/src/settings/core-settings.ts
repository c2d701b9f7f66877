import { isDeepStrictEqual } from 'node:util'
import { isRecord } from '@lumet/core/is-record'
import { INVALID_PARAMS, JsonRpcError } from '@lumet/shared/utils/json-rpc-peer'
import type {
  OrvanCoreSettingsScopeState,
  OrvanCoreSettingsSnapshot,
  OrvanHookCommand,
  OrvanHookDefinition,
  OrvanHookEntry,
  OrvanMcpServerConfig,
  OrvanMcpServerEntry,
} from '@lumet/shared/dadud/core/engine-settings-types'
import {
  asRecord,
  getSettingsPath,
  isWorkspaceTrusted,
  readMergedSettings,
  readSettings,
  readSettingsInForce,
  updateSettings,
  type Settings,
  type SettingsScope,
} from './settings-file'

/** Parts of the file with methods of their own, or with secrets in them. */
const NOT_CORE = ['env', 'modelProviders', 'channels', 'mcpServers', 'hooks', 'permissions', 'security']

function flatten(settings: Record<string, unknown>, prefix = ''): [string, unknown][] {
  return Object.entries(settings).flatMap(([key, value]): [string, unknown][] => {
    if (prefix === '' && NOT_CORE.includes(key)) return []
    const isBranch = value !== null && typeof value === 'object' && !Array.isArray(value)
    return isBranch ? flatten(asRecord(value), `${prefix}${key}.`) : [[prefix + key, value]]
  })
}

function withTransport(server: Record<string, unknown>): OrvanMcpServerConfig {
  const transport = server.transport ?? (server.command ? 'stdio' : server.httpUrl ? 'http' : 'sse')
  return { ...server, transport } as OrvanMcpServerConfig
}

/** What was only added for those who read the settings must not get into the file: there it would change the server. */
function withoutAddedTransport(
  { transport, ...server }: Record<string, unknown>,
  stored: Record<string, unknown>,
): Record<string, unknown> {
  const isAdded = stored.transport === undefined && transport === withTransport(stored).transport
  return isAdded || transport === undefined ? server : { ...server, transport }
}

function listMcpServers(settings: Settings, scope: SettingsScope): OrvanMcpServerEntry[] {
  return Object.entries(asRecord(settings.mcpServers)).map(([name, server]) => ({
    name,
    scope,
    server: withTransport(asRecord(server)),
  }))
}

/** Who writes a single hook by hand may leave out the brackets of the list. */
const toList = (hooks: unknown): unknown[] => [hooks ?? []].flat()

function listHooks(settings: Settings, scope: SettingsScope): OrvanHookEntry[] {
  return Object.entries(asRecord(settings.hooks)).flatMap(([event, hooks]) =>
    toList(hooks)
      .map(asRecord)
      .map((hook, index) => ({
        event,
        index,
        scope,
        hook: { ...hook, hooks: toList(hook.hooks) as OrvanHookCommand[] },
      })),
  )
}

/** With the variables that the workspace's settings give to their own hooks. */
export type HookInForce = OrvanHookDefinition & { ownVariables?: Settings }

/** The user's and, in a trusted folder, the workspace's; an entry edited by hand may lack its commands. */
export function listHooksInForce(cwd: string, event: string): HookInForce[] {
  const { user, workspace } = readSettingsInForce(cwd)
  if (user.disableAllHooks === true) return []
  const list = (settings: Settings, ownVariables?: Settings): HookInForce[] => {
    const definitions = toList(asRecord(settings.hooks)[event]).map(asRecord)
    return definitions.map((definition) => ({
      ...definition,
      hooks: toList(definition.hooks).filter(isRecord) as never[],
      ownVariables,
    }))
  }
  // A folder's settings can switch off what they bring, but not what the user guards all folders with.
  const own = workspace.disableAllHooks === true ? [] : list(workspace, asRecord(workspace.env))
  return [...list(user), ...own]
}

function readScope(scope: SettingsScope, cwd: string): OrvanCoreSettingsScopeState {
  const settings = readSettings(scope, cwd)
  return {
    path: getSettingsPath(scope, cwd),
    values: Object.fromEntries(flatten(settings)),
    mcpServers: listMcpServers(settings, scope),
    hooks: listHooks(settings, scope),
  }
}

export function readCoreSettings(cwd: string): OrvanCoreSettingsSnapshot {
  const user = readScope('user', cwd)
  const workspace = readScope('workspace', cwd)
  const workspaceTrusted = isWorkspaceTrusted(cwd)
  const inForce = workspaceTrusted ? [user, workspace] : [user]
  return {
    user,
    workspace,
    merged: {
      values: Object.fromEntries(flatten(readMergedSettings(cwd))),
      mcpServers: inForce.flatMap((scope) => scope.mcpServers),
      hooks: inForce.flatMap((scope) => scope.hooks),
      extensions: [],
    },
    workspaceTrusted,
  }
}

/** Null and nothing remove the value. */
export function setCoreValue(scope: SettingsScope, cwd: string, key: string, value: unknown): void {
  const path = key.split('.')
  const last = path.pop() ?? ''
  if (
    [...path, last].some((part) => part === '' || part === '__proto__') ||
    NOT_CORE.includes(path[0] ?? last)
  )
    throw new JsonRpcError(INVALID_PARAMS, `Not a core setting: ${key}`)
  updateSettings(scope, cwd, (settings) => {
    let branch = settings
    for (const part of path) {
      const next = { ...asRecord(Object.hasOwn(branch, part) ? branch[part] : undefined) }
      branch[part] = next
      branch = next
    }
    if (value == null) delete branch[last]
    else branch[last] = value
  })
}

/** Without a server, the entry is removed. */
export function setMcpServer(
  scope: SettingsScope,
  cwd: string,
  name: string,
  server: Record<string, unknown> | undefined,
): void {
  if (server && !(server.command || server.httpUrl || server.url))
    throw new JsonRpcError(INVALID_PARAMS, `The MCP server ${name} has neither a command nor a URL`)
  updateSettings(scope, cwd, (settings) => {
    const servers = asRecord(settings.mcpServers)
    const others = Object.entries(servers).filter(([other]) => other !== name)
    const stored = Object.hasOwn(servers, name) ? asRecord(servers[name]) : undefined
    const written = server && stored ? withoutAddedTransport(server, stored) : server
    settings.mcpServers = Object.fromEntries(written ? [...others, [name, written]] : others)
  })
}

/**
 * Without a hook, the one at the index is removed; without an index, the hook is added at the end. One that stands there
 * already is not added: it is sent again when the line was cut before the answer.
 */
export function setHook(
  scope: SettingsScope,
  cwd: string,
  event: string,
  index: number | undefined,
  hook: Record<string, unknown> | undefined,
): void {
  updateSettings(scope, cwd, (settings) => {
    const hooks = new Map(Object.entries(asRecord(settings.hooks)))
    const list = toList(hooks.get(event))
    if (index !== undefined && !(index in list))
      throw new JsonRpcError(INVALID_PARAMS, `There is no hook ${index} for ${event}`)
    if (index === undefined && list.some((known) => isDeepStrictEqual(known, hook))) return
    list.splice(index ?? list.length, index === undefined ? 0 : 1, ...(hook ? [hook] : []))
    if (list.length > 0) hooks.set(event, list)
    else hooks.delete(event)
    settings.hooks = Object.fromEntries(hooks)
  })
}
