import type { SystemPromptPreset } from './agent-types'

/** All that an agent needs to change one configuration file. */
export const MINI_DADUD_TOOLS = ['Read', 'Edit', 'Write', 'Glob', 'Grep', 'Bash']
export const MINI_DADUD_MCP_KEYS = ['session']

export interface MiniDadudConfig {
  enabled: boolean
  tools: string[]
  mcpServerKeys: string[]
  minimizeThinking: boolean
}

/** For a backend that can leave tools and servers out of an agent; the engine offers its agents all of them. */
export function getMiniDadudConfig(preset: SystemPromptPreset | undefined): MiniDadudConfig {
  const enabled = preset === 'mini'
  return {
    enabled,
    tools: enabled ? [...MINI_DADUD_TOOLS] : [],
    mcpServerKeys: enabled ? [...MINI_DADUD_MCP_KEYS] : [],
    minimizeThinking: enabled,
  }
}
