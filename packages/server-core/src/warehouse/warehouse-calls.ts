/*
 * Runs warehouse tools and returns their failures as values. A call goes through the agent
 * engine's server or through a server started for it alone. `callTavrelMcpTool` and, given a
 * workspace, `executeDataSourceSql` try the engine first and start their own server only when that
 * path gives null; the other exported calls go straight to `callOnce`. The engine path depends on
 * `platform`, which has to be set beforehand.
 */
import { getWorkspaceByNameOrId } from '@lumet/shared/config/workspaces/workspace-registry'
import { callTavrelMcpToolViaAcp } from '@lumet/shared/dadud/backend/settings/engine-settings-client'
import { AcpTimeoutError } from '@lumet/shared/dadud/backend/process/engine-errors'
import type { KbToolResult, TavrelToolResult } from '@lumet/shared/warehouse/data-source-types'
import type { PlatformServices } from '../runtime/platform-services'
import { ServerAnswerError, runOneShot, type OneShotOptions } from './one-shot-call'
import { loadDataSources } from './data-source-store'
import { TAVREL_SOURCE_SLUG, buildTavrelMcpCommand, buildTavrelMcpEnv } from './server-launch'
import {
  WRITE_REFUSAL,
  isWriteStatement,
  mcpCallToolResultText,
  parseJsonOrText,
  parseMcpCallToolResult,
  sqlToMcpTool,
  textOfResult,
} from './tool-results'
import { ensureWorkspaceMcpConfig } from './workspace-bindings'

type Arguments = Record<string, unknown>

export const NOT_BOUND = 'Tavrel data source not bound to this workspace.'

const MINUTE = 60_000

let platform: PlatformServices | undefined

/** Until the host is known, calls can't go through the agent engine. */
export function setTavrelMcpToolDeps(deps: { platform: PlatformServices } | undefined): void {
  // Undefined takes the host away again, and calls then go to servers of their own.
  platform = deps?.platform
}

interface ToolCall {
  tool: string
  args: Arguments
  options: Omit<OneShotOptions, 'env'>
  extraEnv?: Record<string, string>
  /** Said when the server fails without a text. */
  failureText: string
}

/** Starts a server for one tool call. Failures of the call are values; only our own files' failures are thrown. */
async function callOnce({ tool, args, options, extraEnv, failureText }: ToolCall): Promise<TavrelToolResult> {
  // This stands outside the `try`, so a configuration that can't be written rejects instead of
  // becoming a result. `extraEnv` comes last and wins over the shared values.
  const env = { ...(await buildTavrelMcpEnv()), ...extraEnv }
  try {
    const answer = await runOneShot({ ...options, env }, (request) =>
      request('tools/call', { name: tool, arguments: args }),
    )
    const { text, isError } = textOfResult(answer)
    return isError
      ? { success: false, error: text.slice(0, 500) || failureText }
      : { success: true, result: text }
  } catch (error) {
    // An error without a message still needs a text: `failureText` if the server answered with the
    // error, "Spawn error" otherwise.
    const message = (error as Error).message
    return {
      success: false,
      error: message || (error instanceof ServerAnswerError ? failureText : 'Spawn error'),
    }
  }
}

/** A tool of the workspace's data source: through the engine's own server, or through one started for the call. */
export async function callTavrelMcpTool(
  workspaceId: string,
  tool: string,
  args: Arguments = {},
  timeoutMs = MINUTE,
): Promise<TavrelToolResult> {
  const source = await ensureWorkspaceMcpConfig(workspaceId)
  if (!source) return { success: false, error: NOT_BOUND }
  // A data source named in the arguments wins over the workspace's; null or undefined counts as
  // not named. The workspace must be bound in either case.
  const routed = { ...args, data_source_id: args.data_source_id ?? source.id }
  // 90000 ms reads as "90s", and 1500 ms is rounded to "2s".
  const timeoutText = `MCP tool '${tool}' timeout (${Math.round(timeoutMs / 1000)}s)`
  const pooled = await callTavrelMcpViaWorkspacePool(workspaceId, tool, routed, { timeoutMs, timeoutText })
  // A failure from the engine is an answer too and ends the call here. Only null goes on to a new
  // server.
  if (pooled) return pooled
  const env = await buildTavrelMcpEnv()
  try {
    const answer = await runOneShot(
      { clientName: 'tavrel-desktop-ontology', env, timeoutMs, timeoutText },
      (request) => request('tools/call', { name: tool, arguments: routed }),
    )
    return parseMcpCallToolResult(answer, tool)
  } catch (error) {
    // Errors with a code, like Node's ENOENT for a command that isn't found, get the prefix;
    // others give their message alone.
    const { message, code } = error as NodeJS.ErrnoException
    return { success: false, error: code ? `Spawn error: ${message}` : message }
  }
}

/** Null when the engine can't serve the call, so that the caller starts a server of its own. */
async function callTavrelMcpViaWorkspacePool(
  workspaceId: string,
  tool: string,
  args: Arguments,
  { timeoutMs, timeoutText, rawText }: { timeoutMs: number; timeoutText: string; rawText?: boolean },
): Promise<TavrelToolResult | null> {
  // Null both before the host is set and for a workspace that the registry doesn't know.
  const workspace = platform && getWorkspaceByNameOrId(workspaceId)
  if (!platform || !workspace) return null
  const { appRootPath, resourcesPath, isPackaged, logger } = platform
  try {
    const folder = workspace.rootPath
    const server = {
      transport: 'stdio',
      ...buildTavrelMcpCommand(),
      env: await buildTavrelMcpEnv(),
      timeout: timeoutMs,
    }
    const answer = await callTavrelMcpToolViaAcp(
      { hostRuntime: { appRootPath, resourcesPath, isPackaged }, cwd: folder, processCwd: folder, timeoutMs },
      TAVREL_SOURCE_SLUG,
      server,
      tool,
      args,
      timeoutMs,
    )
    // Returned as it is, not as null, so a call that the engine reports as failed isn't run a
    // second time.
    if (!answer.success) return answer
    return rawText ? mcpCallToolResultText(answer.result) : parseMcpCallToolResult(answer.result, tool)
  } catch (error) {
    // The server had the call; a second try would only load the database twice.
    if (error instanceof AcpTimeoutError && error.method === 'orvan/mcp/callTool')
      return { success: false, error: timeoutText }
    // Other errors end here, a timeout in another method among them. So does a failure to build
    // the environment, which the caller then tries again itself.
    logger.warn(
      `[tavrel-mcp] ACP pooled path failed, falling back to one-shot spawn (tool=${tool}): ${(error as Error).message}`,
    )
    return null
  }
}

/**
 * The text spells out the 60 seconds, so it must change together with `MINUTE`.
 */
const SQL_LIMIT = { timeoutMs: MINUTE, timeoutText: 'SQL execution timeout (60s)' }

/**
 * A database is passed twice, as an argument of the tool and in the environment of the server. An
 * empty name counts as none and is left out of both.
 */
function runSqlOnce(
  clientName: string,
  sql: string,
  dataSourceId: string,
  database?: string,
  signal?: AbortSignal,
) {
  return callOnce({
    tool: 'execute_select_sql',
    args: { query: sql, data_source_id: dataSourceId, ...(database && { database }) },
    options: { clientName, ...SQL_LIMIT, signal, hasNext: true },
    extraEnv: database ? { TAVREL_DATABASE: database } : undefined,
    failureText: 'SQL execution failed',
  })
}

/** Read-only SQL on a data source, or on that of the workspace. */
export async function executeConsoleSql(
  { workspaceId, dataSourceId }: { workspaceId: string; dataSourceId?: string },
  sql: string,
  database?: string,
  signal?: AbortSignal,
): Promise<TavrelToolResult> {
  // An unknown id is an error and doesn't fall back to the workspace's data source.
  const source = dataSourceId
    ? loadDataSources().find(({ id }) => id === dataSourceId)
    : await ensureWorkspaceMcpConfig(workspaceId)
  // The source is checked before the statement: a DROP in an unbound workspace reports the missing
  // binding, not the refused write.
  if (!source) return { success: false, error: dataSourceId ? 'Data source not found.' : NOT_BOUND }
  if (isWriteStatement(sql)) return { success: false, error: WRITE_REFUSAL }
  return runSqlOnce('suite-sql-editor', sql, source.id, database, signal)
}

/** Read-only SQL on any data source; with a workspace, through the engine's own server where that works. */
export async function executeDataSourceSql(
  workspaceId: string | undefined,
  dataSourceId: string,
  sql: string,
  database?: string,
): Promise<TavrelToolResult> {
  // Writes are refused before either path is tried.
  const route = sqlToMcpTool(sql)
  if (!route) return { success: false, error: WRITE_REFUSAL }
  const args = { ...route.toolArguments, data_source_id: dataSourceId, ...(database && { database }) }
  // `rawText` keeps the answer a string, as `callOnce` does, so callers get the same form by both
  // paths.
  const pooled =
    workspaceId &&
    (await callTavrelMcpViaWorkspacePool(workspaceId, route.toolName, args, { ...SQL_LIMIT, rawText: true }))
  // No workspace and an engine that can't serve both lead to a new server. A failed result is an
  // object, hence truthy, and is returned.
  return pooled || runSqlOnce('suite-dba-diagnostics', sql, dataSourceId, database)
}

export interface AccessKeyPair {
  accessKeyId: string
  accessKeySecret: string
  regionId?: string
}

/**
 * The key reaches the server through its environment, not among the tool's arguments. Without a
 * region the variable is left out.
 */
function keyEnv({ accessKeyId, accessKeySecret, regionId }: AccessKeyPair): Record<string, string> {
  return {
    CORVESSA_CLOUD_ACCESS_KEY_ID: accessKeyId,
    CORVESSA_CLOUD_ACCESS_KEY_SECRET: accessKeySecret,
    ...(regionId && { CORVESSA_CLOUD_REGION: regionId }),
  }
}

export function callOpenApi(tool: string, args: Arguments, key: AccessKeyPair): Promise<TavrelToolResult> {
  const options = {
    clientName: 'suite-openapi',
    timeoutMs: MINUTE,
    timeoutText: 'OpenAPI call timeout (60s)',
  }
  // Overwrites a region that came with the key, so `keyEnv` sets none for these calls.
  const extraEnv = keyEnv({ ...key, regionId: undefined })
  return callOnce({ tool, args, options, extraEnv, failureText: 'OpenAPI call failed' })
}

/** The databases tell about themselves; only what stands in a cloud alone needs its key. */
export function callCloudTool(tool: string, args: Arguments, key?: AccessKeyPair): Promise<TavrelToolResult> {
  const options = {
    clientName: 'suite-monitoring',
    timeoutMs: MINUTE,
    timeoutText: 'Cloud tool timeout (60s)',
  }
  // Without a key nothing is added to the shared environment.
  return callOnce({ tool, args, options, extraEnv: key && keyEnv(key), failureText: 'Cloud tool failed' })
}

/** For the pages, which see every knowledge base unless they name a data source. */
export async function callKbTool(tool: string, args: Arguments): Promise<KbToolResult> {
  // The presence of the name decides, not its value: a `data_source_id` set to undefined also
  // stops the server from seeing every base. Callers who want them all must leave it out.
  const answer = await callOnce({
    tool,
    args,
    extraEnv: 'data_source_id' in args ? undefined : { TAVREL_KB_SEES_ALL: '1' },
    options: {
      clientName: 'kb-management',
      timeoutMs: MINUTE,
      timeoutText: 'Knowledge-base tool timeout (60s)',
      exitText: (code) => `MCP process exited with code ${code}`,
      hasNext: true,
    },
    failureText: 'Knowledge-base tool failed',
  })
  // A success holds the tool's text, which is parsed here; text that isn't JSON is passed on as a
  // string.
  return answer.success ? { success: true, data: parseJsonOrText(String(answer.result)) } : answer
}
