/*
 * Assembles the system prompt from the assistant's text, the user's preferences, the debug notes,
 * the project's files and an extra text from the environment, in this order. A part that doesn't
 * apply is an empty string.
 */
import { debug } from '@lumet/core/scoped-logger'
import { formatPreferencesForPrompt } from '../config/preferences/preferences-prompt'
import type { AgentDebugMode, SystemPromptPreset } from '../dadud/core/agent-types'
import { getLumetAssistantPrompt, type AssistantPromptOptions } from './assistant-prompt'
import { formatDebugModeContext } from './debug-mode-prompt'
import { getMiniDadudSystemPrompt } from './mini-prompt'
import { getProjectContextFilesPrompt } from './project-context-files'

export interface SystemPromptOptions extends AssistantPromptOptions {
  /** In place of the preferences as they are stored now. */
  pinnedPreferences?: string
  debugMode?: AgentDebugMode
  workingDirectory?: string
  preset?: SystemPromptPreset
}

export function getSystemPrompt(options: SystemPromptOptions = {}): string {
  const { workspaceRootPath, debugMode } = options
  // Returns before anything else is gathered: preferences, debug notes, project files and the
  // extra text have no effect on this preset.
  if (options.preset === 'mini') {
    debug('[system-prompt] Using the mini prompt')
    return getMiniDadudSystemPrompt(workspaceRootPath)
  }
  // Read at each call, so a change of the variable counts from the next prompt on.
  const extra = process.env.LUMET_EXTRA_SYSTEM_PROMPT
  // Each part brings the line feeds that part it from the one before.
  const prompt = [
    getLumetAssistantPrompt({
      workspaceRootPath,
      backendName: options.backendName,
    }),
    options.pinnedPreferences ?? formatPreferencesForPrompt(),
    debugMode?.enabled ? formatDebugModeContext(debugMode.logFilePath) : '',
    getProjectContextFilesPrompt(options.workingDirectory),
    extra ? `\n\n${extra}` : '',
  ].join('')
  // Logs the length alone, as the prompt holds the user's preferences.
  debug(`[system-prompt] ${prompt.length} characters`)
  return prompt
}
