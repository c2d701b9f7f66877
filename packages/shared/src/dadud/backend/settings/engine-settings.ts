/*
 * Builds the engine's settings operations on top of one function that sends a method with its
 * params. How the call travels is left to that function, so the same operations work with a
 * session or without. Core settings and permissions come back just as the engine sent them, while
 * providers, connection results and skills are read field by field, with fallbacks for what the
 * answer lacks. No state is kept between calls, so every read asks the engine again.
 */
import type {
  OrvanCoreSettingsSnapshot,
  OrvanHookDefinition,
  OrvanMcpServerConfig,
  OrvanPermissionRuleType,
  OrvanPermissionSettings,
  OrvanProviderCatalog,
  OrvanProviderConnectParams,
  OrvanProviderConnectResult,
  OrvanSettingsScope,
  OrvanSkillDeleteRequest,
  OrvanSkillDeleteResult,
  OrvanSkillEnableRequest,
  OrvanSkillEnableResult,
  OrvanSkillInstallRequest,
  OrvanSkillInstallResult,
} from '../../core/engine-settings-types'
import { asRecord, asRecords, asText, type LooseRecord } from '../lenient-record'

/**
 * These limits are handed to `call` along with each method: ten seconds for plain settings, more
 * for connecting and two minutes for installing a skill.
 */
const SETTING_TIMEOUT_MS = 10_000
const CONNECT_TIMEOUT_MS = 30_000
const SKILL_INSTALL_TIMEOUT_MS = 120_000

/** Sends one of the engine's settings methods for a folder. */
export type CallEngineSettings = (
  method: string,
  params: LooseRecord,
  timeoutMs: number,
) => Promise<LooseRecord>

/** The engine's own settings, which only the engine reads and writes. */
export function createEngineSettings(call: CallEngineSettings) {
  // Serves the plain read as well: `getCore` and the changing methods are all taken to answer with
  // the same kind of snapshot, so a caller can replace its copy after each change.
  const change = async (name: string, params: LooseRecord) =>
    (await call(`orvan/settings/${name}`, params, SETTING_TIMEOUT_MS)) as unknown as OrvanCoreSettingsSnapshot
  const permissions = async (name: string, params: LooseRecord) =>
    (await call(
      `orvan/permissions/${name}`,
      params,
      SETTING_TIMEOUT_MS,
    )) as unknown as OrvanPermissionSettings
  // The default scope stands before the request in the spread, so a scope in the request wins.
  // Leave the key out to get 'global'.
  const skill = async (name: string, request: { slug: string; scope?: string }, timeoutMs: number) => {
    const answer = await call(`orvan/skills/${name}`, { skill: { scope: 'global', ...request } }, timeoutMs)
    return readSkillAnswer(answer, request.slug)
  }

  return {
    getCoreSettings: () => change('getCore', {}),
    setCoreSetting: (scope: OrvanSettingsScope, key: string, value: unknown) =>
      change('setCoreValue', { scope, key, value }),
    setMcpServer: (scope: OrvanSettingsScope, name: string, server: OrvanMcpServerConfig) =>
      change('setMcpServer', { scope, name, server }),
    removeMcpServer: (scope: OrvanSettingsScope, name: string) => change('removeMcpServer', { scope, name }),
    setHook: (
      scope: OrvanSettingsScope,
      event: string,
      index: number | undefined,
      hook: OrvanHookDefinition,
    ) => change('setHook', { scope, event, index, hook }),
    removeHook: (scope: OrvanSettingsScope, event: string, index: number) =>
      change('removeHook', { scope, event, index }),
    setExtensionSetting: (
      extensionId: string,
      settingKey: string,
      scope: OrvanSettingsScope,
      value: unknown,
    ) => change('setExtensionSetting', { extensionId, settingKey, scope, value }),

    getPermissionSettings: () => permissions('getSettings', {}),
    setPermissionRules: (scope: OrvanSettingsScope, ruleType: OrvanPermissionRuleType, rules: string[]) =>
      permissions('setRules', { scope, ruleType, rules }),
    // Only a literal true permits reading. A missing or differently typed field counts as no.
    mayReadFile: async (path: string) =>
      (await call('orvan/permissions/mayRead', { path }, SETTING_TIMEOUT_MS)).mayRead === true,

    listProviders: async (): Promise<OrvanProviderCatalog> => {
      const { providers } = await call('orvan/providers/list', {}, SETTING_TIMEOUT_MS)
      // Entries without a text id are dropped first, so the id can stand in for a missing label
      // below.
      const known = asRecords(providers).filter((provider) => asText(provider.id) !== undefined)
      return {
        providers: known.map((provider) => ({ ...provider, label: provider.label ?? provider.id })),
      } as OrvanProviderCatalog
    },
    connectProvider: async (params: OrvanProviderConnectParams): Promise<OrvanProviderConnectResult> => {
      const answer = await call('orvan/providers/connect', { ...params }, CONNECT_TIMEOUT_MS)
      // A refused connection is a normal result with `success: false`; only a failed call rejects.
      const result: OrvanProviderConnectResult = { success: answer.success === true }
      // Each optional field is set only when the answer has text for it, so absent ones do not
      // show up as undefined keys.
      for (const field of ['error', 'providerId', 'providerLabel', 'authType', 'modelId'] as const) {
        const text = asText(answer[field])
        if (text !== undefined) result[field] = text
      }
      return result
    },

    installSkill: async (request: OrvanSkillInstallRequest): Promise<OrvanSkillInstallResult> => {
      // `rest` holds the slug, the installed path and the message. The raw answer is taken out so
      // that it does not leak into the result.
      const { answer, id, ...rest } = await skill('install', request, SKILL_INSTALL_TIMEOUT_MS)
      // An answer without `installed` counts as installed; the engine has to say false to deny it.
      return { id: id ?? request.id, installed: answer.installed !== false, ...rest }
    },
    deleteSkill: async (request: OrvanSkillDeleteRequest): Promise<OrvanSkillDeleteResult> => {
      const { answer, slug, message } = await skill('delete', request, SETTING_TIMEOUT_MS)
      // As with installing, only an explicit false means that the skill was not deleted.
      return { slug, deleted: answer.deleted !== false, message }
    },
    setSkillEnabled: async (request: OrvanSkillEnableRequest): Promise<OrvanSkillEnableResult> => {
      const { answer, slug, message, installedPath } = await skill('setEnabled', request, SETTING_TIMEOUT_MS)
      // The engine's own word goes first. If it gives no boolean, the requested state is taken as
      // reached.
      const enabled = typeof answer.enabled === 'boolean' ? answer.enabled : request.enabled
      return { slug, enabled, message, installedPath }
    },
  }
}

/** Engines name a skill's fields on the answer itself or on its `skill`. */
function readSkillAnswer(answer: LooseRecord, requestedSlug: string) {
  // For each field the answer itself goes before the nested record. `{ skill: { slug: 'sql-2',
  // installed_path: '/s' } }` gives the slug 'sql-2' and the path '/s', whatever slug was
  // requested.
  const skill = asRecord(answer.skill)
  const pathOf = (record: LooseRecord) => asText(record.installedPath) ?? asText(record.installed_path)
  return {
    answer,
    id: asText(answer.id) ?? asText(skill.id),
    slug: asText(answer.slug) ?? asText(skill.slug) ?? requestedSlug,
    installedPath: pathOf(answer) ?? pathOf(skill),
    message: asText(answer.message),
  }
}
