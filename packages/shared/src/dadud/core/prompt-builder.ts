import { formatPreferencesForPrompt } from '../../config/preferences/preferences-prompt'
import { isLocalMcpEnabled } from '../../config/workspaces/workspace-folder'
import type { Workspace } from '../../config/workspaces/workspace-types'
import { getDateTimeContext, getWorkingDirectoryContext } from '../../prompts/turn-context'
import { getSessionDataPath, getSessionPath, getSessionPlansPath } from '../../sessions/session-folders'
import { formatSessionState } from '../permission-mode-state'
import type { AgentDebugMode, AgentSessionSettings, ContextMessage, SystemPromptPreset } from './agent-types'
import { buildRecoveryContext } from './context-blocks'

export interface PromptBuilderConfig {
  workspace?: Pick<Workspace, 'rootPath'>
  session?: Pick<AgentSessionSettings, 'id' | 'workingDirectory' | 'timeZone'>
  debugMode?: AgentDebugMode
  systemPromptPreset?: SystemPromptPreset
  isHeadless?: boolean
  getWritersTimeZone?: () => string | undefined
}

/** Builds what stands in front of each of an agent's turns. */
export class PromptBuilder {
  private pinnedPreferences: string | undefined
  private toldTime = ''

  constructor(private config: PromptBuilderConfig) {}

  setWorkspace(workspace: PromptBuilderConfig['workspace']): void {
    this.config = { ...this.config, workspace }
  }

  setSession(session: PromptBuilderConfig['session']): void {
    this.config = { ...this.config, session }
  }

  getWorkspaceRootPath(): string {
    return this.config.workspace?.rootPath ?? ''
  }

  isDebugMode(): boolean {
    return this.config.debugMode?.enabled ?? false
  }

  getSystemPromptPreset(): SystemPromptPreset {
    return this.config.systemPromptPreset ?? 'default'
  }

  private getTime(): string {
    return getDateTimeContext(this.config.session?.timeZone, this.config.getWritersTimeZone?.())
  }

  /** The time, for a message on another day than its turn was told; "today" means that day in it. */
  getTimeOfNewDay(): string {
    const now = this.getTime()
    const [day = ''] = now.split(' at ')
    return this.toldTime === '' || this.toldTime.startsWith(day) ? '' : now
  }

  /** What is so in one turn; it takes the news of a changed permission mode with it. */
  buildContextParts(
    /** A session may have got another id than the one that it began with. */
    options: { sessionId?: string; plansFolderPath?: string; dataFolderPath?: string } = {},
    sourcesBlock?: string,
  ): string[] {
    const root = this.getWorkspaceRootPath()
    const sessionId = options.sessionId ?? this.config.session?.id ?? `temp-${Date.now()}`
    return [
      (this.toldTime = this.getTime()),
      formatSessionState(sessionId, {
        plansFolderPath: options.plansFolderPath ?? getSessionPlansPath(root, sessionId),
        dataFolderPath: options.dataFolderPath ?? getSessionDataPath(root, sessionId),
        consumeModeChangeUserSignal: true,
      }),
      sourcesBlock,
    ].filter((part): part is string => !!part)
  }

  /** What is so in all turns, unless the user changes it. */
  buildPlaceParts(): string[] {
    return [this.formatWorkspaceCapabilities(), this.getWorkingDirectoryContext()]
  }

  formatWorkspaceCapabilities(): string {
    const localMcp = isLocalMcpEnabled(this.getWorkspaceRootPath())
      ? 'local-mcp: enabled (stdio subprocess servers supported)'
      : 'local-mcp: disabled (only HTTP/SSE servers)'
    return `<workspace_capabilities>\n${localMcp}\n</workspace_capabilities>`
  }

  getWorkingDirectoryContext(): string {
    const { session } = this.config
    if (!session) return ''
    const { id, workingDirectory } = session
    if (workingDirectory) return getWorkingDirectoryContext(workingDirectory)
    return id ? getWorkingDirectoryContext(getSessionPath(this.getWorkspaceRootPath(), id), true) : ''
  }

  buildRecoveryContext(messages: ContextMessage[]): string | undefined {
    return buildRecoveryContext(messages)
  }

  /** Stays the same until it is cleared or refreshed, so that a running conversation keeps its prompt. */
  formatPreferences(forceRefresh = false): string {
    if (forceRefresh) this.clearPinnedPreferences()
    return (this.pinnedPreferences ??= formatPreferencesForPrompt())
  }

  clearPinnedPreferences(): void {
    this.pinnedPreferences = undefined
  }
}
