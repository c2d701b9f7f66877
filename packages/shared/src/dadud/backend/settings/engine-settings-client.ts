/*
 * Reaches the engine's settings, memory and tool methods without a session. Each call leases the
 * shared engine process, sends one request and gives the lease back, whether the request succeeds
 * or fails. The settings object binds a folder to such calls and adds memory, path and preflight
 * methods to the common settings operations. A tool call takes the same way and has its answer
 * turned into a success or an error result.
 */
import { homedir } from 'node:os'
import type { OrvanMemoryPaths, OrvanMemorySettings } from '../../../config/engine-memory-settings'
import { DEFAULT_REQUEST_TIMEOUT_MS } from '../process/engine-errors'
import {
  ORVAN_CLI_NOT_FOUND,
  resolveBackendRuntimePaths,
  type BackendHostRuntimeContext,
} from '../process/engine-runtime'
import { createEngineSettings } from './engine-settings'
import { asRecord, asText, type LooseRecord } from '../lenient-record'
import {
  acquireSharedOrvanAcpProcess,
  buildOrvanAcpSpawnCommand,
  MID_TURN_QUEUE_DRAIN_METHOD,
} from '../process/shared-engine-process'

export interface OrvanAcpCallOptions {
  hostRuntime: BackendHostRuntimeContext
  /** The folder whose settings are meant; without it the user's own. */
  cwd?: string
  /** Where the engine process runs; calls with the same one share it. */
  processCwd?: string
  envOverrides?: Record<string, string>
  /** 0 sets no limit. */
  timeoutMs?: number
  /** The project whose memory files are meant. */
  projectRoot?: string
  debug?: (text: string) => void
}

/** One call of an engine method outside any session. */
export async function callOrvanSettingsAcpMethod(
  options: OrvanAcpCallOptions,
  method: string,
  params: LooseRecord = {},
): Promise<LooseRecord> {
  const { orvanCliPath, nodeRuntimePath } = resolveBackendRuntimePaths(options.hostRuntime)
  // Checked before a process is acquired, so a missing engine gives this message rather than a
  // failed start.
  if (!orvanCliPath) throw new Error(ORVAN_CLI_NOT_FOUND)
  const lease = await acquireSharedOrvanAcpProcess(
    {
      ...buildOrvanAcpSpawnCommand(orvanCliPath, nodeRuntimePath),
      cwd: options.processCwd ?? folderOf(options),
      envOverrides: options.envOverrides,
    },
    {
      // No session stands behind these calls, so there is nobody to show updates to.
      onSessionUpdate: () => {},
      // Nobody can be asked here either; the request is answered with a cancellation at once
      // instead of being left open.
      onPermissionRequest: async () => ({ outcome: { outcome: 'cancelled' } }),
      // The engine may ask for queued user messages. It gets an empty list in the expected shape,
      // and an empty object for other methods.
      onExtMethod: async (name) => (name === MID_TURN_QUEUE_DRAIN_METHOD ? { messages: [] } : {}),
      onProcessExit: () => {},
      onDebug: (text) => options.debug?.(text),
    },
  )
  try {
    const timeoutMs = options.timeoutMs ?? DEFAULT_REQUEST_TIMEOUT_MS
    // The answer is awaited inside the try, so the lease is held until the request has settled and
    // released even when it rejects.
    return asRecord(await lease.request(method, params, { timeoutMs }))
  } finally {
    lease.release()
  }
}

/**
 * Decides whose settings are meant, and also where the process runs when no `processCwd` is given.
 */
function folderOf(options: OrvanAcpCallOptions): string {
  return options.cwd ?? homedir()
}

export type TavrelMcpToolResult = { success: true; result: unknown } | { success: false; error: string }

/** The engine's settings without a session: the same operations that an agent offers, and some more. */
export function orvanSettingsViaAcp(options: OrvanAcpCallOptions) {
  const cwd = folderOf(options)
  // `cwd` comes first in the spread, so params that bring their own `cwd` would replace it.
  const call = (method: string, params: LooseRecord = {}) =>
    callOrvanSettingsAcpMethod(options, method, { cwd, ...params })

  return {
    ...createEngineSettings((method, params) => call(method, params)),

    getMemorySettings: async () => (await call('orvan/settings/getMemory')) as unknown as OrvanMemorySettings,
    setMemorySettings: async (updates: Partial<OrvanMemorySettings>) =>
      (await call('orvan/settings/setMemory', { updates })) as unknown as OrvanMemorySettings,
    getMemoryPaths: async (): Promise<OrvanMemoryPaths> => {
      // Without a project root the settings folder takes its place, which is the home folder when
      // no `cwd` was given either.
      const projectRoot = options.projectRoot ?? cwd
      const paths = asRecord((await call('orvan/settings/getMemoryPaths', { projectRoot })).paths)
      const [userMemoryFile, projectMemoryFile, autoMemoryDir] = [
        asText(paths.userMemoryFile),
        asText(paths.projectMemoryFile),
        asText(paths.autoMemoryDir),
      ]
      // All three paths are needed. An empty one counts as missing, so callers never get a partial
      // set.
      if (!userMemoryFile || !projectMemoryFile || !autoMemoryDir) {
        throw new Error('Orvan ACP did not return memory paths')
      }
      return { userMemoryFile, projectMemoryFile, autoMemoryDir }
    },
    // An empty string means that the engine named no path.
    getSettingsPath: async () => asText((await call('orvan/settings/getPath')).path) ?? '',
    getWorkspacePreflight: () => call('orvan/status/workspace/preflight'),
  }
}

/** Calls one tool of an MCP server that the engine starts, or has running, for such calls. */
export async function callTavrelMcpToolViaAcp(
  options: OrvanAcpCallOptions,
  serverName: string,
  server: LooseRecord,
  toolName: string,
  toolArguments: LooseRecord,
  timeoutMs = options.timeoutMs ?? DEFAULT_REQUEST_TIMEOUT_MS,
): Promise<TavrelMcpToolResult> {
  // The limit is used twice: the engine gets it among the params, and the request itself is bound
  // by it. A limit of 5000 means 5000 ms in both places.
  const params = { cwd: folderOf(options), serverName, server, toolName, toolArguments, timeoutMs }
  const answer = await callOrvanSettingsAcpMethod({ ...options, timeoutMs }, 'orvan/mcp/callTool', params)
  // Only a literal true is a success. Any other answer becomes an error result, if need be with a
  // text such as "MCP tool 'list' failed"; a request that fails altogether still rejects.
  if (answer.success === true) return { success: true, result: answer.result }
  return { success: false, error: asText(answer.error) ?? `MCP tool '${toolName}' failed` }
}
