/*
 * Declares how pages read and change the engine's settings, servers, hooks, permission rules and
 * global mode on the workspace's server. Writes of a core setting or of permission rules resolve
 * to the new settings type, whereas those for servers, hooks and extensions resolve to `unknown`,
 * which a caller must narrow before use. The settings push has no arguments and calls for a fresh
 * read; the mode push brings the mode.
 */
import type {
  OrvanCoreSettingsSnapshot,
  OrvanHookDefinition,
  OrvanMcpServerConfig,
  OrvanPermissionRuleType,
  OrvanPermissionSettings,
  OrvanSettingsScope,
} from '../../dadud/core/engine-settings-types'
import type { PermissionMode } from '../../dadud/permission-mode'
import type { SuccessResult } from '../app-requests'
import { call, push } from '../contract'

/**
 * `setOrvanHook` needs its `index` argument even when it is undefined, because the hook follows
 * it; `removeOrvanHook` accepts only a number. `scope` comes first wherever it is taken, except in
 * `setOrvanExtensionSetting`, where it is third.
 */
export const ENGINE_SETTINGS = {
  getOrvanCoreSettings: call<() => Promise<OrvanCoreSettingsSnapshot>>('settings:getOrvanCoreSettings'),
  setOrvanCoreSetting: call<
    (scope: OrvanSettingsScope, key: string, value: unknown) => Promise<OrvanCoreSettingsSnapshot>
  >('settings:setOrvanCoreSetting'),
  setOrvanMcpServer: call<
    (scope: OrvanSettingsScope, name: string, server: OrvanMcpServerConfig) => Promise<unknown>
  >('settings:setOrvanMcpServer'),
  removeOrvanMcpServer: call<(scope: OrvanSettingsScope, name: string) => Promise<unknown>>(
    'settings:removeOrvanMcpServer',
  ),
  setOrvanHook:
    call<
      (
        scope: OrvanSettingsScope,
        event: string,
        index: number | undefined,
        hook: OrvanHookDefinition,
      ) => Promise<unknown>
    >('settings:setOrvanHook'),
  removeOrvanHook:
    call<(scope: OrvanSettingsScope, event: string, index: number) => Promise<unknown>>(
      'settings:removeOrvanHook',
    ),
  setOrvanExtensionSetting: call<
    (extensionId: string, settingKey: string, scope: OrvanSettingsScope, value: unknown) => Promise<unknown>
  >('settings:setOrvanExtensionSetting'),
  getOrvanPermissionSettings: call<() => Promise<OrvanPermissionSettings>>(
    'settings:getOrvanPermissionSettings',
  ),
  setOrvanPermissionRules: call<
    (
      scope: OrvanSettingsScope,
      ruleType: OrvanPermissionRuleType,
      rules: string[],
    ) => Promise<OrvanPermissionSettings>
  >('settings:setOrvanPermissionRules'),
  /** Its entries and rules, in any scope. */
  onOrvanSettingsChanged: push<[]>('settings:orvanSettingsChanged'),
  getGlobalPermissionMode: call<() => Promise<PermissionMode>>('settings:getGlobalPermissionMode'),
  setGlobalPermissionMode: call<(mode: PermissionMode) => Promise<SuccessResult>>(
    'settings:setGlobalPermissionMode',
  ),
  onGlobalPermissionModeChanged: push<[mode: PermissionMode]>('settings:globalPermissionModeChanged'),
}
