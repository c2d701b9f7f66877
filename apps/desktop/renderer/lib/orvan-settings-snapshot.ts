/*
 * Turns an answer of unknown shape into a snapshot in which the records and lists can be read
 * without checks. Small helpers replace a value of the wrong kind with an empty one; the scope,
 * server, hook and extension functions build on them, and the exported function puts the parts
 * together. Fields that are not checked pass through as they came.
 */
import { isRecord } from '@lumet/core/is-record'
import type {
  OrvanCoreSettingsScopeState,
  OrvanCoreSettingsSnapshot,
  OrvanExtensionSettingsEntry,
  OrvanHookEntry,
  OrvanMcpServerEntry,
} from '@lumet/shared/dadud/core/engine-settings-types'

type Loose = Record<string, unknown>

const recordOf = (value: unknown): Loose => (isRecord(value) ? value : {})
/**
 * Checks only that the value is an array; the item type is asserted, so callers must deal with odd
 * items themselves.
 */
const listOf = <Item>(value: unknown): Item[] => (Array.isArray(value) ? (value as Item[]) : [])
const textOf = (value: unknown) => (typeof value === 'string' ? value : '')

/** Whoever edits the settings by hand may leave out the server, the hook or its commands. */
const serversOf = (value: unknown) =>
  listOf<OrvanMcpServerEntry>(value).map((entry) => ({
    ...entry,
    server: isRecord(entry.server) ? entry.server : { transport: 'stdio' as const },
  }))
/**
 * The spread comes first so that the repaired hook replaces the original, and commands that are no
 * records are filtered out.
 */
const hooksOf = (value: unknown) =>
  listOf<OrvanHookEntry>(value).map((entry) => ({
    ...entry,
    hook: { ...recordOf(entry.hook), hooks: listOf<never>(recordOf(entry.hook).hooks).filter(isRecord) },
  }))

function scopeOf(value: unknown): OrvanCoreSettingsScopeState {
  const { path, values, mcpServers, hooks } = recordOf(value)
  return {
    path: textOf(path),
    values: recordOf(values),
    mcpServers: serversOf(mcpServers),
    hooks: hooksOf(hooks),
  }
}

function extensionOf(value: unknown): OrvanExtensionSettingsEntry {
  const entry = recordOf(value)
  const { id, name, displayName, version, isActive, path } = entry as Partial<OrvanExtensionSettingsEntry>
  // Either of id and name stands in for the other, so an entry with only the name `a` gets the id
  // `a` too.
  return {
    id: id ?? name ?? '',
    name: name ?? id ?? '',
    displayName,
    version,
    isActive,
    path,
    commands: listOf(entry.commands),
    skills: listOf(entry.skills),
    mcpServers: listOf(entry.mcpServers),
    settings: listOf(entry.settings),
  }
}

/** All that the settings pages read is there, whatever an older engine leaves out or puts elsewhere. */
export function normalizeOrvanSettingsSnapshot(answer: unknown): OrvanCoreSettingsSnapshot | undefined {
  if (answer == null) return undefined
  // What is not named here gathers in `top`, where the older places of extensions and trust are
  // looked up below.
  const { user, workspace, merged, workspaceTrusted, ...top } = recordOf(answer)
  const { values, mcpServers, hooks, extensions } = recordOf(merged)
  return {
    user: scopeOf(user),
    workspace: scopeOf(workspace),
    merged: {
      values: recordOf(values),
      mcpServers: serversOf(mcpServers),
      hooks: hooksOf(hooks),
      extensions: listOf(extensions ?? top.extensions).map(extensionOf),
    },
    workspaceTrusted: Boolean(workspaceTrusted ?? top.isTrusted ?? false),
  }
}
