/*
 * Decides whether a tool call may run in the session's mode, and gives the agent a reason when it
 * may not. The modes other than Plan pass at once. In Plan mode a call first meets the block list,
 * then the list of tools that are always allowed, and then the one check for its sort: shell
 * command, file write or server tool. The merged permission config and the session's folders are
 * handed through to each of these checks, which keep no state between calls.
 */
import { expandPath } from '../../utils/paths'
import { isBrowserToolNameOrAlias } from '../browser-tool-names'
import type { PermissionMode } from '../permission-mode'
import { getSessionSafeAllowedToolNames, SESSION_TOOL_PREFIX } from '../session-tools'
import { getApiCall, isApiCallAllowedWithConfig } from './api-calls'
import { findFolders } from './command-folders'
import { formatBashRejectionMessage, judgeShellCommand, switchModeHint } from './command-rejection'
import { mayRunGit } from './git-programs'
import { readsKeys } from './key-reading'
import { readsProcesses } from './process-secrets'
import { runsProjectPrograms } from './project-programs'
import { matchesAny } from '../../utils/match-patterns'
import { FILE_WRITE_TOOLS, SAFE_MODE_CONFIG, type MergedPermissionsConfig } from './merged-permissions'
import {
  getPathHint,
  isInSessionFolder,
  listFolders,
  matchesAllowedWritePath,
  type SessionFolders,
} from './write-targets'

export type ToolInput = Record<string, unknown>

/** `isForUser`: allowed by the mode, but only the user may agree to it. */
export type ModeCheckResult = { allowed: true; isForUser?: true } | { allowed: false; reason: string }

export interface ModeCheckOptions extends SessionFolders {
  /** Where relative paths begin. */
  workingDirectory?: string
  /**
   * Sources whose tool calls are judged by HTTP method and path instead of by tool name.
   */
  apiSourceSlugs?: readonly string[]
  config?: MergedPermissionsConfig
}

const DOCS_SERVER_PREFIX = 'mcp__lumet-agents-docs__'

const ALWAYS_ALLOWED_TOOLS = [
  'Read',
  'Glob',
  'Grep',
  'Task',
  'TaskOutput',
  'WebFetch',
  'WebSearch',
  'TodoWrite',
  'SubmitPlan',
  'LSP',
  'browser_tool',
]

const ALLOWED: ModeCheckResult = { allowed: true }
const refuse = (reason: string): ModeCheckResult => ({ allowed: false, reason })

/** Whether a call may run in the session's mode; only Plan mode forbids any. The reason is for the agent. */
export async function shouldAllowToolInMode(
  toolName: string,
  input: ToolInput,
  mode: PermissionMode,
  options: ModeCheckOptions = {},
): Promise<ModeCheckResult> {
  const { config = SAFE_MODE_CONFIG } = options
  // Modes are allowed by name, so one that is added later is treated as strictly as Plan mode
  // until it is listed here.
  if (mode === 'allow-all' || mode === 'ask' || mode === 'auto-edit') return ALLOWED
  const isWriteTool = FILE_WRITE_TOOLS.has(toolName)
  // The block list comes before the allowed tools, so a workspace can forbid WebSearch although it
  // is listed above. File-writing tools skip it, because for them the path decides: a plan may be
  // written even where Write is blocked.
  if (!isWriteTool && isBlockedByFile(toolName, config)) return refuse(explainBlockedTool(toolName))
  // Any other server may name its tools as it likes.
  const isOwn = !toolName.startsWith('mcp__') || toolName.startsWith(SESSION_TOOL_PREFIX)
  if (isOwn && (ALWAYS_ALLOWED_TOOLS.includes(toolName) || isBrowserToolNameOrAlias(toolName))) return ALLOWED
  if (toolName === 'Bash') return checkBash(input, options, config)
  if (isWriteTool) return checkWrite(toolName, input, options, config)
  return checkServerTool(toolName, input, options, config)
}

/** Under its whole name, or under the one that its server gives it. */
function isBlockedByFile(toolName: string, { blockedTools }: MergedPermissionsConfig): boolean {
  // The server's name ends at the first double underscore that leaves a tool name behind it:
  // mcp__linear__list_secrets gives list_secrets, and mcp__a__b__c gives b__c.
  const ownName = /^mcp__.+?__(.+)$/.exec(toolName)?.[1] ?? ''
  // A server's tool that merely shares its name with a file-writing tool is not caught by the
  // entry meant for that one; its whole name can still be listed.
  return blockedTools.has(toolName) || (blockedTools.has(ownName) && !FILE_WRITE_TOOLS.has(ownName))
}

async function checkBash(
  input: ToolInput,
  options: ModeCheckOptions,
  config: MergedPermissionsConfig,
): Promise<ModeCheckResult> {
  const { command } = input
  if (typeof command !== 'string')
    return refuse(`Bash command is missing or invalid. ${switchModeHint('run it')}`)
  // Lets a command write into the session's own folders, so that a redirect into a plan is no
  // reason to reject it.
  const mayWrite = (path: string) => isInSessionFolder(path, options)
  const { rejection, ...found } = await judgeShellCommand(command, config, mayWrite)
  if (!rejection) {
    const { commands } = found
    const folders = findFolders(commands, input.directory, options)
    // Where the folders can't be determined, the checks that follow have nothing to judge by, so
    // the command is refused.
    if (!folders || readsProcesses(commands, folders)) return refuse(PROCESS_REFUSAL)
    if (!(await mayRunGit(commands, folders, options))) return refuse(GIT_REFUSAL)
    // Comes after the refusals: a command that reads keys or runs the project's programs is
    // possible in Plan mode, but only with the user's consent, which a plain `ALLOWED` would skip.
    const isForUser = readsKeys(found, folders) || runsProjectPrograms(commands, folders)
    return isForUser ? { allowed: true, isForUser: true } : ALLOWED
  }
  // Only a rejected operator can carry the file it would write to. With that file and a session
  // folder at hand, the agent is told where it may write instead.
  const target = rejection.type === 'dangerous_operator' ? rejection.writeTarget : undefined
  return refuse(
    target && listFolders(options).length > 0
      ? explainWrite('Write', target, options)
      : formatBashRejectionMessage(rejection, config),
  )
}

const GIT_REFUSAL = `Git is blocked in Plan mode in the session's own folders, and where a repository's own settings or hooks start programs. ${switchModeHint('run it')}`

const PROCESS_REFUSAL =
  'What other programs were given is not shown in Plan mode. Name the folders of a command in full.'

function checkWrite(
  toolName: string,
  input: ToolInput,
  options: ModeCheckOptions,
  config: MergedPermissionsConfig,
): ModeCheckResult {
  const target = input.file_path ?? input.notebook_path
  if (typeof target !== 'string' || !target) return refuse(explainBlockedTool(toolName))
  // The path is made absolute before it is compared: plans/a.md with the working directory /w is
  // judged as /w/plans/a.md.
  const path = expandPath(target, options.workingDirectory)
  if (isInSessionFolder(path, options)) return ALLOWED
  if (config.allowedWritePaths.length > 0 && matchesAllowedWritePath(path, config.allowedWritePaths))
    return ALLOWED
  return refuse(
    listFolders(options).length > 0 ? explainWrite(toolName, path, options) : explainBlockedTool(toolName),
  )
}

function checkServerTool(
  toolName: string,
  input: ToolInput,
  { apiSourceSlugs = [] }: ModeCheckOptions,
  config: MergedPermissionsConfig,
): ModeCheckResult {
  if (toolName.startsWith(DOCS_SERVER_PREFIX)) return ALLOWED
  if (toolName.startsWith(SESSION_TOOL_PREFIX)) {
    // The session's own tools are settled in this block, so no pattern from a permission file can
    // open one that is missing from the safe list.
    if (getSessionSafeAllowedToolNames({ prefix: SESSION_TOOL_PREFIX }).has(toolName)) return ALLOWED
    const purpose = 'create, update, or delete sources and agents'
    return refuse(`Session configuration changes are blocked in Plan mode. ${switchModeHint(purpose)}`)
  }
  const apiCall = getApiCall(toolName, input, apiSourceSlugs)
  // An API call is decided by its endpoint alone; a read-only MCP pattern that fits the tool's
  // name doesn't help it.
  if (apiCall) {
    if (isApiCallAllowedWithConfig(apiCall, config)) return ALLOWED
    const { method, path } = apiCall
    return refuse(`API ${method} ${path} is blocked in Plan mode. ${switchModeHint('make changes')}`)
  }
  // Tools without the mcp__ prefix that got this far are neither blocked nor writing tools, and
  // pass. A server's tool needs a read-only pattern that matches.
  if (!toolName.startsWith('mcp__') || matchesAny(config.readOnlyMcpPatterns, toolName)) return ALLOWED
  const advice = config.permissionPaths
    ? `\n\nA tool that only reads can be allowed in a permission file: ${config.permissionPaths.docsPath}`
    : ''
  return refuse(`MCP write operations are blocked in Plan mode. ${switchModeHint('make changes')}${advice}`)
}

function explainBlockedTool(toolName: string): string {
  // Other writing tools, such as one for notebooks, get the general text with their own name in
  // it.
  return ['Write', 'Edit', 'MultiEdit'].includes(toolName)
    ? `File modifications are blocked in Plan mode. ${switchModeHint('make changes')}`
    : `${toolName} is blocked in Plan mode. ${switchModeHint('use this tool')}`
}

function explainWrite(toolName: string, target: string, folders: SessionFolders): string {
  const { plansFolderPath: plans, dataFolderPath: data } = folders
  // The hint compares the target with the plans folder, so without one there is none.
  const hint = plans && getPathHint(target, plans)
  return [
    `${toolName} blocked (Plan mode) - target not in allowed folders:`,
    '',
    `  Target: ${target}`,
    ...(plans ? [`  Plans:  ${plans}`] : []),
    ...(data ? [`  Data:   ${data}`] : []),
    ...(hint ? ['', hint] : []),
    '',
    'Allowed paths in Plan mode:',
    ...(plans ? [`• For plans, write to: ${plans}`] : []),
    ...(data ? [`• For data output, write to: ${data}`] : []),
    `• Or ask the user to switch to Ask before edits, Edit automatically, or YOLO (SHIFT+TAB) to enable writes anywhere`,
  ].join('\n')
}
