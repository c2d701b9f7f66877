import { mapPermissionModeToOrvan } from '@lumet/shared/dadud/backend/settings/engine-modes'
import { orvanSettingsViaAcp } from '@lumet/shared/dadud/backend/settings/engine-settings-client'
import type { OrvanSettingsScope } from '@lumet/shared/dadud/core/engine-settings-types'
import { parsePermissionMode } from '@lumet/shared/dadud/permission-mode'
import { RPC_CHANNELS } from '@lumet/shared/protocol/channel-names'
import type { HandlerFn, RequestContext } from '@lumet/shared/protocol/rpc-contracts'
import { getOrvanWorkspaceAcpOptions } from '../engine-call-options'
import type { HandlerDeps } from '../handler-deps'
import { permissionModeFromOrvanCoreSettings } from './engine-permission-mode'

const { settings: CHANNELS } = RPC_CHANNELS

const APPROVAL_MODE_KEY = 'tools.approvalMode'

type Engine = ReturnType<typeof orvanSettingsViaAcp>

/** The agent engine's own settings, as they are for the caller's workspace. The engine checks what it is sent. */
export function createEngineSettingsHandlers(deps: HandlerDeps) {
  const { sessionManager } = deps
  const engineFor = (ctx: RequestContext) => orvanSettingsViaAcp(getOrvanWorkspaceAcpOptions(deps, ctx))

  const passOn =
    <Name extends keyof Engine>(name: Name): HandlerFn =>
    (ctx, ...args: unknown[]) =>
      (engineFor(ctx)[name] as (...args: unknown[]) => unknown)(...args)

  return {
    [CHANNELS.GET_GLOBAL_PERMISSION_MODE]: async (ctx) => {
      const mode = permissionModeFromOrvanCoreSettings(await engineFor(ctx).getCoreSettings())
      sessionManager.applyGlobalPermissionMode(mode, { changedBy: 'restore' })
      return mode
    },
    [CHANNELS.SET_GLOBAL_PERMISSION_MODE]: async (ctx, text: string) => {
      const mode = parsePermissionMode(text)
      if (!mode) throw new Error(`Invalid permission mode: ${text}`)
      const snapshot = await engineFor(ctx).setCoreSetting(
        'user',
        APPROVAL_MODE_KEY,
        mapPermissionModeToOrvan(mode),
      )
      sessionManager.applyGlobalPermissionMode(permissionModeFromOrvanCoreSettings(snapshot))
      return { success: true }
    },

    [CHANNELS.GET_ORVAN_CORE_SETTINGS]: passOn('getCoreSettings'),
    [CHANNELS.SET_ORVAN_CORE_SETTING]: async (
      ctx,
      scope: OrvanSettingsScope,
      key: string,
      value: unknown,
    ) => {
      const snapshot = await engineFor(ctx).setCoreSetting(scope, key, value)
      if (key === APPROVAL_MODE_KEY) {
        sessionManager.applyGlobalPermissionMode(permissionModeFromOrvanCoreSettings(snapshot))
      }
      return snapshot
    },
    [CHANNELS.SET_ORVAN_MCP_SERVER]: passOn('setMcpServer'),
    [CHANNELS.REMOVE_ORVAN_MCP_SERVER]: passOn('removeMcpServer'),
    [CHANNELS.SET_ORVAN_HOOK]: passOn('setHook'),
    [CHANNELS.REMOVE_ORVAN_HOOK]: passOn('removeHook'),
    [CHANNELS.SET_ORVAN_EXTENSION_SETTING]: passOn('setExtensionSetting'),
    [CHANNELS.GET_ORVAN_PERMISSION_SETTINGS]: passOn('getPermissionSettings'),
    [CHANNELS.SET_ORVAN_PERMISSION_RULES]: passOn('setPermissionRules'),
  } satisfies Record<string, HandlerFn>
}
