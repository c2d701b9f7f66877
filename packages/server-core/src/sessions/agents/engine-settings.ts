/*
 * Builds the functions that read and change the engine's settings by way of a session's agent.
 * Each export is throughAgent with one area and one method name filled in, and takes the context,
 * a session id and that method's own arguments. A call looks up the session, gets its agent,
 * checks the area and only then passes the arguments on.
 */
import type { EngineCapabilities } from '@lumet/shared/dadud/core/agent-types'
import type { SessionContext } from '../session-context'
import {
  canManageOrvanSettings,
  type EngineSettingsArea,
  type SettingsCapability,
} from './engine-capabilities'

// The engine's own settings, as they are for one session's working folder. Failures reach the caller.

type Result<Name extends keyof EngineCapabilities> = Awaited<ReturnType<EngineCapabilities[Name]>>

/** Has the session's agent call the engine, and makes the agent when there is none. */
function throughAgent<Area extends EngineSettingsArea, Name extends SettingsCapability<Area>>(
  area: Area,
  name: Name,
) {
  return async (
    { sessions, operations }: SessionContext,
    sessionId: string,
    ...args: Parameters<EngineCapabilities[Name]>
  ): Promise<Result<Name>> => {
    // Looked up at each call, as the exports are made once, when the module loads, and hold no
    // session.
    const managed = sessions.get(sessionId)
    if (!managed) throw new Error(`Session ${sessionId} not found`)
    const agent = await operations.getOrCreateDadud(managed)
    // The whole area is checked, not just the method wanted: listProviders is refused, too, when
    // connectProvider is missing.
    if (!canManageOrvanSettings(agent, area))
      throw new Error(`This session backend does not expose Orvan ${area}`)
    const operation = agent[name] as (...args: unknown[]) => Promise<Result<Name>>
    // Taken off its object, the method would lose its this, so apply gives the agent back to it.
    return operation.apply(agent, args)
  }
}

export const getSessionPermissionSettings = throughAgent('permission settings', 'getPermissionSettings')
export const setSessionPermissionRules = throughAgent('permission settings', 'setPermissionRules')
export const getSessionOrvanCoreSettings = throughAgent('settings', 'getCoreSettings')
export const setSessionOrvanCoreSetting = throughAgent('settings', 'setCoreSetting')
export const setSessionOrvanMcpServer = throughAgent('settings', 'setMcpServer')
export const removeSessionOrvanMcpServer = throughAgent('settings', 'removeMcpServer')
export const setSessionOrvanHook = throughAgent('settings', 'setHook')
export const removeSessionOrvanHook = throughAgent('settings', 'removeHook')
export const setSessionOrvanExtensionSetting = throughAgent('settings', 'setExtensionSetting')
export const listSessionOrvanProviders = throughAgent('providers', 'listProviders')
export const connectSessionOrvanProvider = throughAgent('providers', 'connectProvider')
