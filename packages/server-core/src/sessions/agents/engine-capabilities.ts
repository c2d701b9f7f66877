/*
 * Decides at run time whether an agent offers the calls that one area of engine settings needs.
 * The types come from the same table as the check, so code that has passed it may call just those
 * methods without testing for each.
 */
import type { Agent, EngineCapabilities } from '@lumet/shared/dadud/core/agent-types'

/** What an agent must offer before a page of engine settings can work with it. */
const CAPABILITIES = {
  'permission settings': ['getPermissionSettings', 'setPermissionRules'],
  settings: [
    'getCoreSettings',
    'setCoreSetting',
    'setMcpServer',
    'removeMcpServer',
    'setHook',
    'removeHook',
    'setExtensionSetting',
  ],
  providers: ['listProviders', 'connectProvider'],
} as const satisfies Record<string, readonly (keyof EngineCapabilities)[]>

export type EngineSettingsArea = keyof typeof CAPABILITIES

export type SettingsCapability<Area extends EngineSettingsArea> = (typeof CAPABILITIES)[Area][number]

export type AgentManaging<Area extends EngineSettingsArea> = Agent &
  Pick<EngineCapabilities, SettingsCapability<Area>>

export function canManageOrvanSettings<Area extends EngineSettingsArea>(
  agent: Agent,
  area: Area,
): agent is AgentManaging<Area> {
  // One missing method refuses the whole area: an agent with getPermissionSettings but without
  // setPermissionRules fails for 'permission settings'.
  return CAPABILITIES[area].every((name) => typeof agent[name] === 'function')
}
