/*
 * Answers the calls that read and store app-wide settings, mostly by handing them straight to the
 * shared config modules. A few setters do more: they check the value first, tell the host about
 * the microphone, or push the news to all clients. The preferences file is treated apart, as text:
 * it is read in the user's own wording where that still parses, and it is replaced only by text
 * that holds a JSON object. Writing and editing it answer a failure through the shared helper.
 */
import { isRecord } from '@lumet/core/is-record'
import * as appSettings from '@lumet/shared/config/app-settings'
import { getPetsDir, loadCustomPets } from '@lumet/shared/config/appearance/custom-pets'
import {
  getDefaultThinkingLevel,
  setDefaultThinkingLevel,
} from '@lumet/shared/config/connections/llm-connections'
import { getPreferencesPath, loadPreferences } from '@lumet/shared/config/preferences/preferences'
import { editPreferences } from '@lumet/shared/config/preferences/preferences-form'
import { checkThinkingLevel } from '@lumet/shared/dadud/thinking-level'
import { APP_SETTINGS } from '@lumet/shared/protocol/contracts/app-settings'
import type { RequestContext, RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import { withFileLockSync } from '@lumet/shared/utils/file-lock'
import { safeJsonParse, stripBom } from '@lumet/shared/utils/json-files'
import { readTextIfPresent, replaceStoredJson } from '@lumet/shared/utils/stored-json'
import { resolveVoiceTransport } from '@lumet/shared/voice/voice-transport'
import { existsSync, mkdirSync } from 'node:fs'
import { dirname } from 'node:path'
import { requestClientOpenPath } from '../../transport/client-requests'
import { answerFailure } from '../failure-answer'
import type { HandlerDeps } from '../handler-deps'
import { registerHandlers } from '../register-handlers'

/** The settings that hold for the whole app, and the user's file about themselves. */
export function registerAppSettingsHandlers(
  server: RpcServer,
  { platform: { logger }, allowMicrophone }: HandlerDeps,
): void {
  registerHandlers(server, APP_SETTINGS, {
    getAutoCapitalisation: () => appSettings.getAutoCapitalisation(),
    setAutoCapitalisation: storing(appSettings.setAutoCapitalisation),
    getSendMessageKey: () => appSettings.getSendMessageKey(),
    setSendMessageKey: storing(appSettings.setSendMessageKey),
    getSpellCheck: () => appSettings.getSpellCheck(),
    setSpellCheck: storing(appSettings.setSpellCheck),
    getVoiceEnabled: () => appSettings.getVoiceEnabled(),
    // Stores the choice first, so a failure to store it leaves the microphone permission as it
    // was.
    setVoiceEnabled: (_ctx, enabled) => {
      appSettings.setVoiceEnabled(enabled)
      // Only a host that passed the callback has pages to allow it for; elsewhere the setting is
      // just stored.
      allowMicrophone?.(enabled)
    },
    getVoiceModel: () => appSettings.getVoiceModel(),
    setVoiceModel: (_ctx, model) => {
      // Checked before storing, so a model without a voice transport never replaces the one in
      // use.
      if (resolveVoiceTransport(model) === 'unsupported') {
        throw new Error(`Unsupported voice model: ${model}`)
      }
      appSettings.setVoiceModel(model)
    },

    // Switching it on or off also concerns the running app; the desktop does that.
    getKeepAwakeWhileRunning: () => appSettings.getKeepAwakeWhileRunning(),
    // Without stored settings the caller still gets an object, with the proxy off, and needs no
    // case for undefined.
    getNetworkProxySettings: () => appSettings.getNetworkProxySettings() ?? { enabled: false },

    getRichToolDescriptions: () => appSettings.getRichToolDescriptions(),
    setRichToolDescriptions: storing(appSettings.setRichToolDescriptions),
    getSelectedPetId: () => appSettings.getSelectedPetId(),
    setSelectedPetId: storing(appSettings.setSelectedPetId),
    getPetSize: () => appSettings.getPetSize(),
    setPetSize: storing(appSettings.setPetSize),
    getPetEnabled: () => appSettings.getPetEnabled(),
    setPetEnabled: (_ctx, isEnabled) => {
      appSettings.setPetEnabled(isEnabled)
      // Goes to all clients, the caller included, so every open window follows the same state.
      server.push(APP_SETTINGS.onPetEnabledChanged, { to: 'all' }, isEnabled)
    },
    loadCustomPets: () => loadCustomPets(),
    openPetsFolder: async ({ clientId }) => {
      const folder = getPetsDir()
      // The folder may not exist until somebody asks for it; with recursive, an existing one is no
      // error.
      mkdirSync(folder, { recursive: true })
      // The client does the opening, and it reports a failure in its answer instead of throwing,
      // hence the check that follows.
      const { error } = await requestClientOpenPath(server, clientId, folder)
      if (error) throw new Error(error)
      return folder
    },

    getExtendedPromptCache: () => appSettings.getExtendedPromptCache(),
    setExtendedPromptCache: storing(appSettings.setExtendedPromptCache),
    getEnable1MContext: () => appSettings.getEnable1MContext(),
    setEnable1MContext: storing(appSettings.setEnable1MContext),
    getBrowserToolEnabled: () => appSettings.getBrowserToolEnabled(),
    setBrowserToolEnabled: storing(appSettings.setBrowserToolEnabled),

    getDefaultThinkingLevel: () => getDefaultThinkingLevel(),
    setDefaultThinkingLevel: (_ctx, level) => {
      checkThinkingLevel(level)
      // The store reports failure by its return value; thrown here, it can't pass for a success.
      if (!setDefaultThinkingLevel(level)) throw new Error('Failed to persist default thinking level')
      return { success: true }
    },

    readPreferences: () => {
      const path = getPreferencesPath()
      // The path and whether the file exists go along, since the content alone can't tell an
      // absent file from an empty object.
      return { content: readPreferencesText(), exists: existsSync(path), path }
    },
    // Kept as the user wrote it.
    writePreferences: (_ctx, content) =>
      answerFailure(logger, 'Failed to write the preferences', () => {
        // The result is dropped: the call is there to throw on text that isn't JSON, before the
        // folder or the file is touched.
        safeJsonParse(content)
        const path = getPreferencesPath()
        mkdirSync(dirname(path), { recursive: true })
        replaceStoredJson(path, content, isRecord, { keepsCopy: true })
        return { success: true }
      }),
    editPreferences: (_ctx, edits) =>
      answerFailure(logger, 'Failed to edit the preferences', () => {
        const path = getPreferencesPath()
        mkdirSync(dirname(path), { recursive: true })
        // Reading and replacing share one lock. Otherwise two edits at once could both start from
        // the same text, and the later one would undo the earlier.
        return withFileLockSync(path, () => {
          replaceStoredJson(path, editPreferences(readPreferencesText(), edits), isRecord, {
            keepsCopy: true,
          })
          return { success: true }
        })
      }),
  })
}

/** As the user wrote them. A damaged text would keep them from ever changing anything. */
function readPreferencesText(): string {
  // The fallback is built from the loaded preferences, so an edit has a valid object to start from
  // even when the file has none.
  const text = JSON.stringify(loadPreferences(), null, 2)
  try {
    // A missing file counts as an empty object. A byte order mark is cut off, as it would make the
    // parsing fail.
    const written = stripBom(readTextIfPresent(getPreferencesPath()) ?? '{}')
    // An array or a bare number is valid JSON but no record, so it gives way to the fallback, too.
    return isRecord(safeJsonParse(written)) ? written : text
  } catch {
    return text
  }
}

/**
 * Fits a plain setter to the handler's shape by dropping the request context, and returns nothing
 * to the caller.
 */
function storing<Value>(store: (value: Value) => void) {
  return (_ctx: RequestContext, value: Value): void => store(value)
}
