/*
 * Ties the page's settings methods to channels, with their argument and result types. Thinking
 * level and preferences go to the workspace's server; proxy, input, power, appearance, tools and
 * caching stay on this machine. Nothing is sent from here: each entry is a plain object that other
 * code reads for its channel and its side. The two pushes differ in what they bring: a preferences
 * change comes without arguments, so a listener has to read again, while the pet switch brings its
 * new value.
 */
import type { NetworkProxySettings, SendMessageKey } from '../../config/config-types'
import type { PreferencesFormState } from '../../config/preferences/preferences-form'
import type { ThinkingLevel } from '../../dadud/thinking-level'
import type { CustomPetEntry, SuccessResult } from '../app-requests'
import { call, localCall, localPush, push } from '../contract'

/**
 * Has no type annotation on purpose of inference: declared as `ContractFamily`, each entry would
 * widen to `AnyContract`, and `Handlers` could no longer tell calls from pushes or find their
 * arguments. `setPetSize` is at run time just { kind: 'call', channel: 'appearance:setPetSize',
 * isLocal: true }; its signature exists for the compiler alone, so no value is checked here. The
 * choice between `call` and `localCall` sets `isLocal`, while `LOCAL_ONLY_CHANNELS` is built
 * separately from `RPC_CHANNELS`: moving a channel to the other side means changing both.
 */
export const APP_SETTINGS = {
  getDefaultThinkingLevel: call<() => Promise<ThinkingLevel>>('settings:getDefaultThinkingLevel'),
  setDefaultThinkingLevel: call<(level: ThinkingLevel) => Promise<SuccessResult>>(
    'settings:setDefaultThinkingLevel',
  ),
  getNetworkProxySettings: localCall<() => Promise<NetworkProxySettings>>('settings:getNetworkProxy'),
  readPreferences:
    call<() => Promise<{ content: string; exists: boolean; path: string }>>('preferences:read'),
  writePreferences: call<(content: string) => Promise<SuccessResult>>('preferences:write'),
  /** Changes these fields only. */
  editPreferences: call<(edits: Partial<PreferencesFormState>) => Promise<SuccessResult>>('preferences:edit'),
  onPreferencesChanged: push<[]>('preferences:changed'),
  getAutoCapitalisation: localCall<() => Promise<boolean>>('input:getAutoCapitalisation'),
  setAutoCapitalisation: localCall<(enabled: boolean) => Promise<void>>('input:setAutoCapitalisation'),
  getSendMessageKey: localCall<() => Promise<SendMessageKey>>('input:getSendMessageKey'),
  setSendMessageKey: localCall<(key: SendMessageKey) => Promise<void>>('input:setSendMessageKey'),
  getVoiceModel: localCall<() => Promise<string>>('input:getVoiceModel'),
  setVoiceModel: localCall<(model: string) => Promise<void>>('input:setVoiceModel'),
  getVoiceEnabled: localCall<() => Promise<boolean>>('input:getVoiceEnabled'),
  setVoiceEnabled: localCall<(enabled: boolean) => Promise<void>>('input:setVoiceEnabled'),
  getSpellCheck: localCall<() => Promise<boolean>>('input:getSpellCheck'),
  setSpellCheck: localCall<(enabled: boolean) => Promise<void>>('input:setSpellCheck'),
  getKeepAwakeWhileRunning: localCall<() => Promise<boolean>>('power:getKeepAwake'),
  getRichToolDescriptions: localCall<() => Promise<boolean>>('appearance:getRichToolDescriptions'),
  setRichToolDescriptions: localCall<(enabled: boolean) => Promise<void>>(
    'appearance:setRichToolDescriptions',
  ),
  getSelectedPetId: localCall<() => Promise<string | undefined>>('appearance:getSelectedPetId'),
  setSelectedPetId: localCall<(petId: string) => Promise<void>>('appearance:setSelectedPetId'),
  getPetEnabled: localCall<() => Promise<boolean>>('appearance:getPetEnabled'),
  setPetEnabled: localCall<(enabled: boolean) => Promise<void>>('appearance:setPetEnabled'),
  onPetEnabledChanged: localPush<[enabled: boolean]>('appearance:petEnabledChanged'),
  getPetSize: localCall<() => Promise<number>>('appearance:getPetSize'),
  setPetSize: localCall<(size: number) => Promise<void>>('appearance:setPetSize'),
  loadCustomPets: localCall<() => Promise<CustomPetEntry[]>>('appearance:loadCustomPets'),
  openPetsFolder: localCall<() => Promise<string>>('appearance:openPetsFolder'),
  getBrowserToolEnabled: localCall<() => Promise<boolean>>('tools:getBrowserToolEnabled'),
  setBrowserToolEnabled: localCall<(enabled: boolean) => Promise<void>>('tools:setBrowserToolEnabled'),
  getExtendedPromptCache: localCall<() => Promise<boolean>>('caching:getExtendedPromptCache'),
  setExtendedPromptCache: localCall<(enabled: boolean) => Promise<void>>('caching:setExtendedPromptCache'),
  getEnable1MContext: localCall<() => Promise<boolean>>('caching:getEnable1MContext'),
  setEnable1MContext: localCall<(enabled: boolean) => Promise<void>>('caching:setEnable1MContext'),
}
