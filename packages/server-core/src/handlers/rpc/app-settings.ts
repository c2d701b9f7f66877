import { isRecord } from '@lumet/core/is-record'
import * as appSettings from '@lumet/shared/config/app-settings'
import { getPetsDir, loadCustomPets } from '@lumet/shared/config/appearance/custom-pets'
import {
  getDefaultThinkingLevel,
  setDefaultThinkingLevel,
} from '@lumet/shared/config/connections/llm-connections'
import { getPreferencesPath } from '@lumet/shared/config/preferences/preferences'
import { THINKING_LEVEL_IDS, type ThinkingLevel } from '@lumet/shared/dadud/thinking-level'
import { RPC_CHANNELS } from '@lumet/shared/protocol/channel-names'
import type { HandlerFn, RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import { safeJsonParse, stripBom } from '@lumet/shared/utils/json-files'
import { replaceJsonFileSync } from '@lumet/shared/utils/replaceable-json-file'
import { resolveVoiceTransport } from '@lumet/shared/voice/voice-transport'
import { existsSync, mkdirSync, readFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { requestClientOpenPath } from '../../transport/client-requests'
import { answerFailure } from '../failure-answer'
import type { HandlerDeps } from '../handler-deps'

const { input, power, appearance, caching, tools, settings, preferences } = RPC_CHANNELS

/** The settings that hold for the whole app, and the user's file about themselves. */
export function createAppSettingsHandlers(server: RpcServer, { platform: { logger } }: HandlerDeps) {
  return {
    [input.GET_AUTO_CAPITALISATION]: () => appSettings.getAutoCapitalisation(),
    [input.SET_AUTO_CAPITALISATION]: storing(appSettings.setAutoCapitalisation),
    [input.GET_SEND_MESSAGE_KEY]: () => appSettings.getSendMessageKey(),
    [input.SET_SEND_MESSAGE_KEY]: storing(appSettings.setSendMessageKey),
    [input.GET_SPELL_CHECK]: () => appSettings.getSpellCheck(),
    [input.SET_SPELL_CHECK]: storing(appSettings.setSpellCheck),
    [input.GET_VOICE_ENABLED]: () => appSettings.getVoiceEnabled(),
    [input.SET_VOICE_ENABLED]: storing(appSettings.setVoiceEnabled),
    [input.GET_VOICE_MODEL]: () => appSettings.getVoiceModel(),
    [input.SET_VOICE_MODEL]: (_ctx, model: string) => {
      if (resolveVoiceTransport(model) === 'unsupported') {
        throw new Error(`Unsupported voice model: ${model}`)
      }
      appSettings.setVoiceModel(model)
    },

    // Switching it on or off also concerns the running app; the desktop does that.
    [power.GET_KEEP_AWAKE]: () => appSettings.getKeepAwakeWhileRunning(),
    [settings.GET_NETWORK_PROXY]: () => appSettings.getNetworkProxySettings() ?? { enabled: false },

    [appearance.GET_RICH_TOOL_DESCRIPTIONS]: () => appSettings.getRichToolDescriptions(),
    [appearance.SET_RICH_TOOL_DESCRIPTIONS]: storing(appSettings.setRichToolDescriptions),
    [appearance.GET_SELECTED_PET_ID]: () => appSettings.getSelectedPetId(),
    [appearance.SET_SELECTED_PET_ID]: storing(appSettings.setSelectedPetId),
    [appearance.GET_PET_SIZE]: () => appSettings.getPetSize(),
    [appearance.SET_PET_SIZE]: storing(appSettings.setPetSize),
    [appearance.GET_PET_ENABLED]: () => appSettings.getPetEnabled(),
    [appearance.SET_PET_ENABLED]: (_ctx, isEnabled: boolean) => {
      appSettings.setPetEnabled(isEnabled)
      server.push(appearance.PET_ENABLED_CHANGED, { to: 'all' }, isEnabled)
    },
    [appearance.LOAD_CUSTOM_PETS]: () => loadCustomPets(),
    [appearance.OPEN_PETS_FOLDER]: async ({ clientId }) => {
      const folder = getPetsDir()
      mkdirSync(folder, { recursive: true })
      const { error } = await requestClientOpenPath(server, clientId, folder)
      if (error) throw new Error(error)
      return folder
    },

    [caching.GET_EXTENDED_PROMPT_CACHE]: () => appSettings.getExtendedPromptCache(),
    [caching.SET_EXTENDED_PROMPT_CACHE]: storing(appSettings.setExtendedPromptCache),
    [caching.GET_ENABLE_1M_CONTEXT]: () => appSettings.getEnable1MContext(),
    [caching.SET_ENABLE_1M_CONTEXT]: storing(appSettings.setEnable1MContext),
    [tools.GET_BROWSER_TOOL_ENABLED]: () => appSettings.getBrowserToolEnabled(),
    [tools.SET_BROWSER_TOOL_ENABLED]: storing(appSettings.setBrowserToolEnabled),

    [settings.GET_DEFAULT_THINKING_LEVEL]: () => getDefaultThinkingLevel(),
    [settings.SET_DEFAULT_THINKING_LEVEL]: (_ctx, level: ThinkingLevel) => {
      if (!THINKING_LEVEL_IDS.includes(level)) {
        const valid = THINKING_LEVEL_IDS.map((id) => `'${id}'`).join(', ')
        throw new Error(`Invalid thinking level: ${String(level)}. Valid values: ${valid}`)
      }
      if (!setDefaultThinkingLevel(level)) throw new Error('Failed to persist default thinking level')
      return { success: true }
    },

    [preferences.READ]: () => {
      const path = getPreferencesPath()
      const exists = existsSync(path)
      return { content: exists ? stripBom(readFileSync(path, 'utf8')) : '{}', exists, path }
    },
    // Kept as the user wrote it.
    [preferences.WRITE]: (_ctx, content: string) =>
      answerFailure(logger, 'Failed to write the preferences', () => {
        safeJsonParse(content)
        const path = getPreferencesPath()
        mkdirSync(dirname(path), { recursive: true })
        replaceJsonFileSync(path, content, isRecord)
        return { success: true }
      }),
  } satisfies Record<string, HandlerFn>
}

function storing<Value>(store: (value: Value) => void): HandlerFn {
  return (_ctx, value: Value) => store(value)
}
