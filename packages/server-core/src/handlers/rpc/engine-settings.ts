/*
 * Forwards settings calls to the engine by method name, with a client made for each request from
 * the caller's context. Reads go through passOn; changes go through passChangeOn, which also tells
 * the windows. The approval mode takes a path of its own, changeMode, because the session manager
 * keeps track of that mode too.
 */
import { mapPermissionModeToOrvan } from '@lumet/shared/dadud/backend/settings/engine-modes'
import { orvanSettingsViaAcp } from '@lumet/shared/dadud/backend/settings/engine-settings-client'
import type {
  OrvanCoreSettingsSnapshot,
  OrvanSettingsScope,
} from '@lumet/shared/dadud/core/engine-settings-types'
import { parsePermissionMode } from '@lumet/shared/dadud/permission-mode'
import { ENGINE_SETTINGS } from '@lumet/shared/protocol/contracts/engine-settings'
import type { RequestContext, RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import { getOrvanWorkspaceAcpOptions } from '../engine-call-options'
import type { HandlerDeps } from '../handler-deps'
import { registerHandlers } from '../register-handlers'
import { permissionModeFromOrvanCoreSettings } from './engine-permission-mode'

const APPROVAL_MODE_KEY = 'tools.approvalMode'

type Engine = ReturnType<typeof orvanSettingsViaAcp>

/** The agent engine's own settings, as they are for the caller's workspace. The engine checks what it is sent. */
export function registerEngineSettingsHandlers(server: RpcServer, deps: HandlerDeps): void {
  const { sessionManager } = deps
  const engineFor = (ctx: RequestContext) => orvanSettingsViaAcp(getOrvanWorkspaceAcpOptions(deps, ctx))

  // Name ties the arguments and result to one engine method, so a handler built here follows that
  // method's signature. The cast is needed because TypeScript cannot call a method picked by a
  // generic key with its own parameters.
  const passOn =
    <Name extends keyof Engine>(name: Name) =>
    (ctx: RequestContext, ...args: Parameters<Engine[Name]>) =>
      (engineFor(ctx)[name] as (...args: Parameters<Engine[Name]>) => ReturnType<Engine[Name]>)(...args)

  const passChangeOn =
    <Name extends keyof Engine>(name: Name) =>
    async (
      ctx: RequestContext,
      ...args: Parameters<Engine[Name]>
    ): Promise<Awaited<ReturnType<Engine[Name]>>> => {
      // Awaited before the push: windows that reload on the event find the new state, and a change
      // that the engine refuses is not announced.
      const answer = await passOn(name)(ctx, ...args)
      server.push(ENGINE_SETTINGS.onOrvanSettingsChanged, { to: 'all' })
      return answer
    }

  const changeMode = async (ctx: RequestContext, scope: OrvanSettingsScope, value: unknown) => {
    let snapshot: OrvanCoreSettingsSnapshot
    // The mode is worked out from the engine's whole answer, not from the value just sent. Setting
    // it in another scope while the user's own settings hold a mode, for instance, leaves the
    // user's mode in force.
    await sessionManager.takeStoredPermissionMode(async () => {
      snapshot = await engineFor(ctx).setCoreSetting(scope, APPROVAL_MODE_KEY, value)
      return permissionModeFromOrvanCoreSettings(snapshot)
    })
    // The assertion relies on takeStoredPermissionMode having run its callback before it resolves.
    return snapshot!
  }

  registerHandlers(server, ENGINE_SETTINGS, {
    getGlobalPermissionMode: (ctx) =>
      sessionManager.readGlobalPermissionMode(async () =>
        permissionModeFromOrvanCoreSettings(await engineFor(ctx).getCoreSettings()),
      ),
    setGlobalPermissionMode: async (ctx, text) => {
      // The text comes from a client, so it is parsed and refused before it can reach the engine.
      const mode = parsePermissionMode(text)
      if (!mode) throw new Error(`Invalid permission mode: ${text}`)
      await changeMode(ctx, 'user', mapPermissionModeToOrvan(mode))
      return { success: true }
    },

    getOrvanCoreSettings: passOn('getCoreSettings'),
    setOrvanCoreSetting: async (ctx, scope, key, value: unknown) => {
      // The generic setter can name the approval mode as well. Sending it through changeMode keeps
      // the session manager informed whichever call is used.
      return key === APPROVAL_MODE_KEY
        ? changeMode(ctx, scope, value)
        : passChangeOn('setCoreSetting')(ctx, scope, key, value)
    },
    setOrvanMcpServer: passChangeOn('setMcpServer'),
    removeOrvanMcpServer: passChangeOn('removeMcpServer'),
    setOrvanHook: passChangeOn('setHook'),
    removeOrvanHook: passChangeOn('removeHook'),
    setOrvanExtensionSetting: passChangeOn('setExtensionSetting'),
    getOrvanPermissionSettings: passOn('getPermissionSettings'),
    setOrvanPermissionRules: passChangeOn('setPermissionRules'),
  })
}
