/*
 * Joins the settings handlers of five modules into one object and registers them on the server
 * under a fixed list of channels. The work itself is done in those modules; here it is only
 * decided which channels are answered. A new setting therefore needs two things: its channel in
 * the list and a handler from one of the modules.
 */
import { RPC_CHANNELS } from '@lumet/shared/protocol/channel-names'
import type { RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import type { HandlerDeps } from '../handler-deps'
import { registerHandlers } from '../register-handlers'
import { createAppSettingsHandlers } from './app-settings'
import { createDraftHandlers } from './drafts'
import { createEngineMemoryHandlers } from './engine-memory'
import { createEngineSettingsHandlers } from './engine-settings'
import { createWorkspaceSettingsHandlers } from './workspace-settings'

const { workspace, preferences, drafts, input, power, appearance, caching, memory, sessions, settings } =
  RPC_CHANNELS
const { tools, dialog } = RPC_CHANNELS

/**
 * Declared as const so that the type keeps each channel's exact name and not just string, which
 * lets code that takes the list match handlers to channels by type.
 */
export const HANDLED_CHANNELS = [
  workspace.SETTINGS_GET,
  workspace.SETTINGS_UPDATE,
  preferences.READ,
  preferences.WRITE,
  drafts.GET,
  drafts.SET,
  drafts.DELETE,
  drafts.GET_ALL,
  input.GET_AUTO_CAPITALISATION,
  input.SET_AUTO_CAPITALISATION,
  input.GET_SEND_MESSAGE_KEY,
  input.SET_SEND_MESSAGE_KEY,
  input.GET_VOICE_MODEL,
  input.SET_VOICE_MODEL,
  input.GET_VOICE_ENABLED,
  input.SET_VOICE_ENABLED,
  input.GET_SPELL_CHECK,
  input.SET_SPELL_CHECK,
  power.GET_KEEP_AWAKE,
  appearance.GET_RICH_TOOL_DESCRIPTIONS,
  appearance.SET_RICH_TOOL_DESCRIPTIONS,
  appearance.GET_SELECTED_PET_ID,
  appearance.SET_SELECTED_PET_ID,
  appearance.GET_PET_ENABLED,
  appearance.SET_PET_ENABLED,
  appearance.GET_PET_SIZE,
  appearance.SET_PET_SIZE,
  appearance.LOAD_CUSTOM_PETS,
  appearance.OPEN_PETS_FOLDER,
  caching.GET_EXTENDED_PROMPT_CACHE,
  caching.SET_EXTENDED_PROMPT_CACHE,
  caching.GET_ENABLE_1M_CONTEXT,
  caching.SET_ENABLE_1M_CONTEXT,
  memory.GET_SETTINGS,
  memory.SET_SETTINGS,
  memory.GET_SETTINGS_PATH,
  memory.GET_PATHS,
  memory.OPEN_PATH,
  sessions.GET_MODEL,
  sessions.SET_MODEL,
  settings.GET_DEFAULT_THINKING_LEVEL,
  settings.SET_DEFAULT_THINKING_LEVEL,
  settings.GET_ORVAN_CORE_SETTINGS,
  settings.SET_ORVAN_CORE_SETTING,
  settings.SET_ORVAN_MCP_SERVER,
  settings.REMOVE_ORVAN_MCP_SERVER,
  settings.SET_ORVAN_HOOK,
  settings.REMOVE_ORVAN_HOOK,
  settings.SET_ORVAN_EXTENSION_SETTING,
  settings.GET_ORVAN_PERMISSION_SETTINGS,
  settings.SET_ORVAN_PERMISSION_RULES,
  settings.GET_GLOBAL_PERMISSION_MODE,
  settings.SET_GLOBAL_PERMISSION_MODE,
  tools.GET_BROWSER_TOOL_ENABLED,
  tools.SET_BROWSER_TOOL_ENABLED,
  settings.GET_NETWORK_PROXY,
  dialog.OPEN_FOLDER,
] as const

/** All that a user can set, but for the models and for what only a desktop has. */
export function registerSettingsHandlers(server: RpcServer, deps: HandlerDeps): void {
  // The parts are spread in order, so if two modules returned the same key, the later one would
  // replace the earlier without an error. Keep each channel in one module. Those given the server
  // can push to clients; drafts need neither it nor the dependencies.
  registerHandlers(server, HANDLED_CHANNELS, {
    ...createWorkspaceSettingsHandlers(server, deps),
    ...createDraftHandlers(),
    ...createAppSettingsHandlers(server, deps),
    ...createEngineMemoryHandlers(server, deps),
    ...createEngineSettingsHandlers(deps),
  })
}
