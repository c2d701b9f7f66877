/*
 * Merges the contract families into one table, keyed by the name of the page method, and derives
 * from it which channels are local. Each entry carries its `channel` and may carry `isLocal`. A
 * new family needs both an import and a spread here, or pages can't reach it. When two families
 * share a name, the later spread replaces the earlier one without an error, which is why a test
 * looks for duplicates.
 */
import { APP_SETTINGS } from './contracts/app-settings'
import { AUTH } from './contracts/auth'
import { AUTOMATIONS } from './contracts/automations'
import { BROWSER_PANE } from './contracts/browser-pane'
import { CONNECTION } from './contracts/connection'
import { DATA_SOURCES } from './contracts/data-sources'
import { DRAFTS } from './contracts/drafts'
import { ENGINE_MEMORY } from './contracts/engine-memory'
import { ENGINE_SETTINGS } from './contracts/engine-settings'
import { FILES } from './contracts/files'
import { KNOWLEDGE_BASE } from './contracts/knowledge-base'
import { LABELS } from './contracts/labels'
import { LLM_CONNECTIONS } from './contracts/llm-connections'
import { MESSAGING } from './contracts/messaging'
import { OAUTH } from './contracts/oauth'
import { ONBOARDING } from './contracts/onboarding'
import { ONTOLOGY } from './contracts/ontology'
import { PERMISSIONS } from './contracts/permissions'
import { PET_WINDOW } from './contracts/pet-window'
import { RESOURCES } from './contracts/resources'
import { SERVER_INFO } from './contracts/server-info'
import { SERVER_SETTINGS } from './contracts/server-settings'
import { SESSIONS } from './contracts/sessions'
import { SETTINGS_GUI } from './contracts/settings-gui'
import { SKILLS } from './contracts/skills'
import { SOURCES } from './contracts/sources'
import { STATUSES } from './contracts/statuses'
import { SYSTEM } from './contracts/system'
import { SYSTEM_GUI } from './contracts/system-gui'
import { THEMES } from './contracts/themes'
import { TRANSFER } from './contracts/transfer'
import { WINDOW_DRAG } from './contracts/window-drag'
import { WORKSPACE_GUI } from './contracts/workspace-gui'
import { WORKSPACE_SETTINGS } from './contracts/workspace-settings'
import { WORKSPACES } from './contracts/workspaces'

/** Every channel under the name of its page method. */
export const ALL_CONTRACTS = {
  ...APP_SETTINGS,
  ...AUTH,
  ...AUTOMATIONS,
  ...BROWSER_PANE,
  ...CONNECTION,
  ...DATA_SOURCES,
  ...DRAFTS,
  ...ENGINE_MEMORY,
  ...ENGINE_SETTINGS,
  ...FILES,
  ...KNOWLEDGE_BASE,
  ...LABELS,
  ...LLM_CONNECTIONS,
  ...MESSAGING,
  ...OAUTH,
  ...ONBOARDING,
  ...ONTOLOGY,
  ...PERMISSIONS,
  ...PET_WINDOW,
  ...RESOURCES,
  ...SERVER_INFO,
  ...SERVER_SETTINGS,
  ...SESSIONS,
  ...SETTINGS_GUI,
  ...SKILLS,
  ...SOURCES,
  ...STATUSES,
  ...SYSTEM,
  ...SYSTEM_GUI,
  ...THEMES,
  ...TRANSFER,
  ...WINDOW_DRAG,
  ...WORKSPACE_GUI,
  ...WORKSPACE_SETTINGS,
  ...WORKSPACES,
}

/**
 * Built once, when the module loads. The table is keyed by method name, while isLocalOnly is asked
 * by channel, so the marked channels are gathered in a set of their own. A contract without
 * `isLocal` adds nothing.
 */
const LOCAL_CHANNELS = new Set(
  Object.values(ALL_CONTRACTS).flatMap(({ channel, isLocal }) => (isLocal ? [channel] : [])),
)

/** Whether the channel belongs to this machine, whatever workspace a window shows. */
export function isLocalOnly(channel: string): boolean {
  // A channel that no contract names, such as "__transport:reconnected", is not in the set and so
  // gives false.
  return LOCAL_CHANNELS.has(channel)
}
