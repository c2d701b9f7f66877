import { existsSync } from 'node:fs'
import { isAbsolute, join, relative } from 'node:path'
import { FEATURE_FLAGS } from '../../config/feature-flags'
import { followLinks } from '../../utils/path-containment'
import { expandPath } from '../../utils/paths'
import { getSessionDataPath, getSessionPlansPath } from '../../sessions/session-folders'
import { PERMISSION_MODE_NAMES } from '../permission-mode'
import { getPermissionMode, getPermissionModeDiagnostics } from '../permission-mode-state'
import { EXPORT_TOOL, type PermissionRequest } from '../permission-request'
import { getSessionToolConsent } from '../session-tools'
import { classifyAdminApproval, wrapCommandForMacAdminPrompt } from './admin-approval'
import { getApiCall, isApiCallAllowedWithConfig } from './api-calls'
import { formatBashRejectionMessage, judgeShellCommand } from './command-rejection'
import { validateConfigWrite } from './config-writes'
import { getConfigCliRedirect } from './cli-domains'
import { isGuardedFile, saysWhatRuns } from './guarded-files'
import { matchesAny } from '../../utils/match-patterns'
import { FILE_WRITE_TOOLS, type MergedPermissionsConfig } from './merged-permissions'
import { PermissionManager } from './permission-manager'
import { permissionsConfigCache } from './permissions-config'
import { isLineAllowed } from './shell-approval'
import { shouldAllowToolInMode, type ModeCheckResult, type ToolInput } from './plan-mode-gate'
import { PrerequisiteManager } from './prerequisite-manager'
import { isInSessionFolder, matchesAllowedWritePath, type SessionFolders } from './write-targets'

export interface ToolCall {
  /** As the app names tools: `Bash`, `Write`, `mcp__<server>__<tool>`. */
  toolName: string
  input: ToolInput
  /** Stands for what the user's rules forbid. */
  limits?: string
  /** Those commands of a shell's line that the user's rules allow by themselves. */
  allowed?: readonly string[]
}

/** What becomes of a call: a reason is for the agent, a request for the user, and a modified input for the tool. */
export type ToolVerdict =
  | { type: 'allow' }
  | { type: 'block'; reason: string }
  | { type: 'prompt'; request?: Partial<PermissionRequest>; modifiedInput?: ToolInput }

export interface ToolGateOwner {
  /** They may change at any time. */
  getPlace(): {
    sessionId: string
    workspaceRootPath: string
    workingDirectory: string
    activeSourceSlugs: string[]
    apiSourceSlugs: readonly string[]
  }
  debug(text: string): void
}

const ALLOW: ToolVerdict = { type: 'allow' }
const PROMPT: ToolVerdict = { type: 'prompt' }

/** What the engine asks there is meant for the user, whatever the rules say. */
const USER_DECIDES = new Set(['ExitPlanMode', 'ask_user_question', 'WebFetch'])

const replacesFile = ({ file_path: path }: ToolInput): boolean => typeof path === 'string' && existsSync(path)

/** Judges the calls of one agent before they run. */
export class ToolGate {
  readonly permissions = new PermissionManager(() => this.owner.getPlace().workingDirectory)
  readonly prerequisites = new PrerequisiteManager()

  constructor(private readonly owner: ToolGateOwner) {}

  /** For a call that the engine asks about. */
  async runPreToolUseChecks(call: ToolCall): Promise<ToolVerdict> {
    const { toolName, input, limits } = call
    this.permissions.holdTo(limits)
    const check = await this.evaluateToolCall(toolName, input)
    const reason = this.explainRefusal(check, call)
    if (reason !== undefined) return { type: 'block', reason }
    const { sessionId } = this.owner.getPlace()
    if (USER_DECIDES.has(toolName)) return PROMPT
    const mode = getPermissionMode(sessionId)
    if (mode === 'allow-all') return ALLOW
    if (getSessionToolConsent(toolName, input) === 'ask') return PROMPT
    if (mode === 'safe') return check.allowed && check.isForUser ? PROMPT : ALLOW
    if (FILE_WRITE_TOOLS.has(toolName) || toolName === EXPORT_TOOL) {
      // Whoever always allows exports has agreed to new files, not to the loss of those that are there.
      const isLoss = toolName === EXPORT_TOOL && replacesFile(input)
      const isFree = mode === 'auto-edit' || (this.permissions.isToolAllowed(toolName) && !isLoss)
      if (isFree && !this.isGuarded(toolName, input)) return ALLOW
      return toolName === EXPORT_TOOL ? this.judgeExport(call) : this.askForFile(call)
    }
    return this.judgeInAskMode(call, this.getConfig())
  }

  /** Whoever agrees to a link should see which file changes, and that one which is there will be replaced. */
  private askForFile({ toolName, input }: ToolCall): ToolVerdict {
    const { file_path: filePath, notebook_path: path = filePath } = input
    if (typeof path !== 'string') return PROMPT
    const { workingDirectory } = this.owner.getPlace()
    const target = followLinks(path)
    const isPlain = target === join(followLinks(workingDirectory), relative(workingDirectory, path))
    const request = {
      ...(!isPlain && target !== path && { description: `${path} → ${target}` }),
      ...(toolName === 'Write' && existsSync(path) && { replacesFile: true }),
    }
    return Object.keys(request).length > 0 ? { type: 'prompt', request } : PROMPT
  }

  private async judgeExport(call: ToolCall): Promise<ToolVerdict> {
    const verdict = await this.judgeInAskMode(call, this.getConfig())
    return verdict.type === 'prompt' && replacesFile(call.input)
      ? { type: 'prompt', request: { replacesFile: true } }
      : verdict
  }

  /** What an agent may write while it plans, it may write in any mode. */
  private isGuarded(
    toolName: string,
    { file_path: filePath, notebook_path: path = filePath }: ToolInput,
  ): boolean {
    if (typeof path !== 'string' || !isAbsolute(path)) return true
    const isFreeInPlanMode =
      isInSessionFolder(path, this.getSessionFolders()) ||
      matchesAllowedWritePath(path, this.getConfig().allowedWritePaths)
    const isEdit = toolName !== EXPORT_TOOL
    if (isFreeInPlanMode || (isEdit && this.permissions.mayEditFile(path))) return false
    const place = this.owner.getPlace()
    return isEdit && this.permissions.mayEditKind(path)
      ? saysWhatRuns(path, place)
      : isGuardedFile(path, place)
  }

  private getSessionFolders(): SessionFolders {
    const { sessionId, workspaceRootPath } = this.owner.getPlace()
    return {
      plansFolderPath: getSessionPlansPath(workspaceRootPath, sessionId),
      dataFolderPath: getSessionDataPath(workspaceRootPath, sessionId),
    }
  }

  private async judgeInAskMode(
    { toolName, input, allowed }: ToolCall,
    config: MergedPermissionsConfig,
  ): Promise<ToolVerdict> {
    if (toolName === 'Bash') {
      const command = typeof input.command === 'string' ? input.command : ''
      const request = classifyAdminApproval(command)
      if (request?.requiresSystemPrompt) {
        const modifiedInput = { ...input, command: wrapCommandForMacAdminPrompt(command.trim()) }
        return { type: 'prompt', request, modifiedInput }
      }
      if (request) return { type: 'prompt', request }
      const place = { ...this.getSessionFolders(), workingDirectory: this.owner.getPlace().workingDirectory }
      const line = { command, directory: input.directory, allowed, place }
      return (await isLineAllowed(line, this.permissions, config)) ? ALLOW : PROMPT
    }
    const apiCall = getApiCall(toolName, input, this.owner.getPlace().apiSourceSlugs)
    if (apiCall) return isApiCallAllowedWithConfig(apiCall, config) ? ALLOW : PROMPT
    return toolName.startsWith('mcp__') && matchesAny(config.readOnlyMcpPatterns, toolName) ? ALLOW : PROMPT
  }

  /** Whether the session's mode allows the call. */
  async evaluateToolCall(toolName: string, input: ToolInput): Promise<ModeCheckResult> {
    const { sessionId, workingDirectory, apiSourceSlugs } = this.owner.getPlace()
    const mode = getPermissionMode(sessionId)
    const check = await shouldAllowToolInMode(toolName, input, mode, {
      ...this.getSessionFolders(),
      workingDirectory,
      apiSourceSlugs,
      config: this.getConfig(),
    })
    if (!check.allowed) {
      this.owner.debug(`Permission mode ${mode}: blocking ${toolName} — ${check.reason}`)
    }
    return check
  }

  /** The user chose "always allow" for this call. */
  remember({ toolName, input, allowed, limits }: ToolCall): void {
    if (!this.permissions.holdsTo(limits)) return
    const readOnly = this.getConfig().readOnlyBashPatterns.map(({ regex }) => regex)
    this.permissions.remember(toolName, input, readOnly, allowed)
  }

  /** Why a shell command does more than to read; nothing where it does not, or where the user is asked anyway. */
  async checkBashCommand(command: string): Promise<string | undefined> {
    const mode = getPermissionMode(this.owner.getPlace().sessionId)
    if (mode === 'allow-all' || mode === 'ask') return undefined
    const config = this.getConfig()
    const { rejection } = await judgeShellCommand(command, config)
    return rejection && formatBashRejectionMessage(rejection, config)
  }

  /** Whether the user is asked about the shell command. */
  async requiresBashPermission(command: string): Promise<boolean> {
    const mode = getPermissionMode(this.owner.getPlace().sessionId)
    if (mode === 'allow-all' || mode === 'safe') return false
    const verdict = await this.judgeInAskMode({ toolName: 'Bash', input: { command } }, this.getConfig())
    return verdict.type === 'prompt'
  }

  /** What the agent is told instead of a result, in any mode; nothing for a call that may go on. */
  async findRefusal(call: ToolCall): Promise<string | undefined> {
    return this.explainRefusal(await this.evaluateToolCall(call.toolName, call.input), call)
  }

  private explainRefusal(check: ModeCheckResult, { toolName, input }: ToolCall): string | undefined {
    const { sessionId, workspaceRootPath, workingDirectory } = this.owner.getPlace()
    if (!check.allowed) return withPermissionModeContext(check.reason, sessionId)
    const isReadingSkill = toolName === 'Bash' && this.prerequisites.trackBashSkillRead(input)
    return (
      (isReadingSkill ? undefined : this.prerequisites.checkPrerequisites(toolName, workspaceRootPath)) ??
      validateConfigWrite(toolName, input, workspaceRootPath) ??
      (FEATURE_FLAGS.rozavUvorarCli
        ? getConfigCliRedirect(toolName, input, workspaceRootPath, workingDirectory)
        : undefined)
    )
  }

  private getConfig(): MergedPermissionsConfig {
    return permissionsConfigCache.getMergedConfig(this.owner.getPlace())
  }
}

export function withPermissionModeContext(reason: string, sessionId: string): string {
  const { permissionMode, lastChangedBy, lastChangedAt, modeVersion } =
    getPermissionModeDiagnostics(sessionId)
  return `${reason}

Effective mode: ${PERMISSION_MODE_NAMES[permissionMode].display}
Last mode change: ${lastChangedBy} at ${lastChangedAt} (modeVersion=${modeVersion})`
}

/** The engine's arguments under the names that the rules know, with whole paths. */
export function toPolicyInput(toolName: string, input: ToolInput, workingDirectory: string): ToolInput {
  if (!FILE_WRITE_TOOLS.has(toolName)) return input
  const { path, file_path: filePath = path, old_text: oldString, new_text: newString, ...rest } = input
  return {
    ...rest,
    ...(typeof filePath === 'string' && { file_path: expandPath(filePath, workingDirectory) }),
    ...(oldString !== undefined && { old_string: oldString }),
    ...(newString !== undefined && { new_string: newString }),
  }
}
