/*
 * Offers a getter and a setter for single fields of the global configuration, made in pairs by
 * `setting`. A getter loads the configuration at each call and falls back to a default, which
 * comes either from the shipped defaults or from a value given here. The setters of a pair write
 * through `store`. Where a value needs more than being assigned, as with the pet size, the browser
 * tool and the proxy, only the getter is taken from the pair and the setter is written out. The
 * listeners of the browser tool are kept in memory only.
 */
import { toHalfWidth } from '@lumet/core/half-width'
import { DEFAULT_PET_SIZE, normalizePetSize } from './appearance/pet-size'
import { FALLBACK_CONFIG_DEFAULTS, loadConfigDefaults } from './config-defaults'
import type { ConfigDefaults, NetworkProxySettings, ServerConfig, StoredConfig } from './config-types'
import { loadStoredConfig, updateStoredConfig } from './global-config'
import { findForeignLogins } from './proxy-logins'

/**
 * The setter doesn't accept undefined, so a field can be removed only through `store`, as the
 * functions that clear a setting do.
 */
type Setting<K extends keyof StoredConfig, D> = [
  get: () => NonNullable<StoredConfig[K]> | D,
  set: (value: NonNullable<StoredConfig[K]>) => void,
]

/** The getter and the setter of a field of the global configuration. Without a configuration nothing is stored. */
function setting<K extends keyof StoredConfig, D>(key: K, getDefault: () => D): Setting<K, D> {
  // Only a missing or null field gets the default; a stored `false`, 0 or empty text is kept. The
  // setter drops the answer of `store`, so its caller doesn't learn whether anything was written.
  return [() => loadStoredConfig()?.[key] ?? getDefault(), (value) => void store(key, value)]
}

/** No value: the field is removed. False when nothing could be stored. */
function store<K extends keyof StoredConfig>(key: K, value: StoredConfig[K] | undefined): boolean {
  return updateStoredConfig((config) => {
    if (value === undefined) delete config[key]
    else config[key] = value
  })
}

/**
 * Gives back a function, so the defaults file is read when a default is needed and not while this
 * module loads. A key that the file lacks comes from the built-in defaults.
 */
function shipped<K extends keyof ConfigDefaults['defaults']>(key: K): () => ConfigDefaults['defaults'][K] {
  return () => {
    try {
      return loadConfigDefaults().defaults[key] ?? FALLBACK_CONFIG_DEFAULTS.defaults[key]
    } catch {
      // A missing or damaged file comes back at the next start.
      return FALLBACK_CONFIG_DEFAULTS.defaults[key]
    }
  }
}

/**
 * For settings that have no value until one is chosen; their getters may return undefined.
 */
const none = (): undefined => undefined

export const [getNotificationsEnabled, setNotificationsEnabled] = setting(
  'notificationsEnabled',
  shipped('notificationsEnabled'),
)
export const [getKeepAwakeWhileRunning, setKeepAwakeWhileRunning] = setting(
  'keepAwakeWhileRunning',
  shipped('keepAwakeWhileRunning'),
)
export const [getAutoCapitalisation, setAutoCapitalisation] = setting(
  'autoCapitalisation',
  shipped('autoCapitalisation'),
)
export const [getSendMessageKey, setSendMessageKey] = setting('sendMessageKey', shipped('sendMessageKey'))
export const [getSpellCheck, setSpellCheck] = setting('spellCheck', shipped('spellCheck'))
export const [getRichToolDescriptions, setRichToolDescriptions] = setting(
  'richToolDescriptions',
  shipped('richToolDescriptions'),
)
export const [getExtendedPromptCache, setExtendedPromptCache] = setting(
  'extendedPromptCache',
  shipped('extendedPromptCache'),
)
export const [getEnable1MContext, setEnable1MContext] = setting('enable1MContext', () => true)
export const [getColorTheme, setColorTheme] = setting('colorTheme', shipped('colorTheme'))

export const [getVoiceEnabled, setVoiceEnabled] = setting('voiceEnabled', () => true)
export const [getVoiceModel, setVoiceModel] = setting('voiceModel', () => 'orvan3-asr-flash')

export const [isSetupDeferred, setSetupDeferred] = setting('setupDeferred', () => false)

export const [getDismissedUpdateVersion, setDismissedUpdateVersion] = setting('dismissedUpdateVersion', none)
export const clearDismissedUpdateVersion = (): void => void store('dismissedUpdateVersion', undefined)
export const [getGitBashPath, setGitBashPath] = setting('gitBashPath', none)
export const clearGitBashPath = (): void => void store('gitBashPath', undefined)

export const [getPetEnabled, setPetEnabled] = setting('petEnabled', () => false)
export const [getSelectedPetId, setSelectedPetId] = setting('selectedPetId', none)
export const [getPetWindowBounds, setPetWindowBounds] = setting('petWindowBounds', none)
/**
 * The setter of the pair is left out on purpose, since it would store a size that
 * `normalizePetSize` hasn't seen.
 */
export const [getPetSize] = setting('petSize', () => DEFAULT_PET_SIZE)

export function setPetSize(size: number): void {
  store('petSize', normalizePetSize(size))
}

export const DEFAULT_SERVER_CONFIG: ServerConfig = { enabled: false, port: 9100 }

/**
 * While nothing is stored, callers receive the shared default object itself, so they must not
 * change it.
 */
export const [getServerConfig, setServerConfig] = setting('serverConfig', () => DEFAULT_SERVER_CONFIG)

export const [getBrowserToolEnabled] = setting('browserToolEnabled', shipped('browserToolEnabled'))
const browserToolListeners = new Set<() => void>()

export function setBrowserToolEnabled(enabled: boolean): void {
  // Listeners run only after the value is stored, so a getter called from one of them gives the
  // new value. They are also called when the value is the same as before.
  if (!store('browserToolEnabled', enabled)) return
  for (const listener of browserToolListeners) listener()
}

/** For whoever keeps sets of tools that the browser tool belongs to. */
export function onBrowserToolEnabledChanged(listener: () => void): () => void {
  // The set holds a function once: if it is added twice, it is called once, and the first removal
  // ends both.
  browserToolListeners.add(listener)
  return () => browserToolListeners.delete(listener)
}

export const [getNetworkProxySettings] = setting('networkProxy', none)

/** Settings that are switched off keep their addresses, for the next time. */
export function setNetworkProxySettings(settings: NetworkProxySettings): void {
  const { enabled, ...addresses } = normalizeNetworkProxySettings(settings)
  // Normalizing leaves out blank addresses, so counting the keys is enough. `{ enabled: false,
  // httpProxy: ' ' }` leaves none, and the field is removed.
  const isEmpty = !enabled && Object.keys(addresses).length === 0
  updateStoredConfig((config) => {
    // Needs the settings stored so far, hence the work inside the update. The new addresses are
    // spread last and win over a field of the same name.
    if (isEmpty) delete config.networkProxy
    else config.networkProxy = { ...findForeignLogins(config.networkProxy, addresses), enabled, ...addresses }
  })
}

function normalizeNetworkProxySettings(settings: NetworkProxySettings): NetworkProxySettings {
  const normalized: NetworkProxySettings = { enabled: settings.enabled === true }
  for (const key of ['httpProxy', 'httpsProxy', 'noProxy'] as const) {
    const text = settings[key]?.trim()
    // Half width comes first, so that a full-width semicolon is a plain one by the time it is
    // replaced: `b.cn：80；c` becomes `b.cn:80,c`. The proxy addresses themselves are only trimmed.
    if (text) normalized[key] = key === 'noProxy' ? toHalfWidth(text).replace(/[、;]/g, ',') : text
  }
  return normalized
}
