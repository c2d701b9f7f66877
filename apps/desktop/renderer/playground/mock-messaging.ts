/*
 * Plays the messaging part of the desktop API inside the page, with state that changes as the
 * calls ask. The API's calls and the playground handle go through the same few functions, which
 * first write the state and then tell the listeners, so a listener that reads it finds the new
 * one. WhatsApp events are only passed on and leave the state as it is. State and listeners exist
 * once for the page and last until it is reloaded.
 */
import type {
  MessagingBinding,
  MessagingPlatform,
  MessagingPlatformRuntimeInfo,
  WhatsAppUiEvent,
} from '@lumet/shared/protocol/messaging-types'
import { log, type Unsubscribe } from './mock-log'

export const PLAYGROUND_WORKSPACE_ID = 'playground-workspace'

const BOT_NAME = 'Playground Bot'
const BOT_USERNAME = 'playground_bot'
const PAIRING_CODE = '730586'
/**
 * Five minutes, counted from the moment a code is asked for.
 */
const PAIRING_CODE_LIFETIME_MS = 300_000
const QR_DELAY_MS = 400

type StatusListener = (
  workspaceId: string,
  platform: MessagingPlatform,
  info: MessagingPlatformRuntimeInfo,
) => void
type BindingListener = (workspaceId: string) => void
type WhatsAppListener = (message: { workspaceId: string; event: WhatsAppUiEvent }) => void

/**
 * runtimeOf is used above its definition, which works because function declarations are hoisted.
 * As a const it would fail while the module loads.
 */
export const messagingMockState = {
  runtime: { telegram: runtimeOf('telegram', false), whatsapp: runtimeOf('whatsapp', false) },
  bindings: [] as MessagingBinding[],
  platformStatusListeners: new Set<StatusListener>(),
  bindingListeners: new Set<BindingListener>(),
  waEventListeners: new Set<WhatsAppListener>(),
}

/**
 * Configured and connected go together here, so a platform that is set up but offline can't be
 * shown. Without an identity the key is left out altogether.
 */
function runtimeOf(
  platform: MessagingPlatform,
  connected: boolean,
  identity?: string,
): MessagingPlatformRuntimeInfo {
  return {
    platform,
    configured: connected,
    connected,
    state: connected ? 'connected' : 'disconnected',
    ...(identity !== undefined && { identity }),
    updatedAt: Date.now(),
  }
}

/**
 * Each listener has its own try, so one that throws is reported and the rest are still called. A
 * listener may take itself out of the set while it runs, as the WhatsApp preview's does when it
 * fires from its timer or cleanup permits.
 */
function deliver<Args extends unknown[]>(listeners: Set<(...args: Args) => void>, ...args: Args): void {
  for (const listener of listeners) {
    try {
      listener(...args)
    } catch (error) {
      console.error('[Playground] A listener failed:', error)
    }
  }
}

/**
 * Puts a new object in place of the old one, so an info handed out earlier stays as it was.
 * Disconnecting without an identity drops the former one.
 */
function setConnected(platform: MessagingPlatform, connected: boolean, identity?: string): void {
  const info = runtimeOf(platform, connected, identity)
  messagingMockState.runtime[platform] = info
  deliver(messagingMockState.platformStatusListeners, PLAYGROUND_WORKSPACE_ID, platform, info)
}

/** What demos, and a developer at the console, change the mock's state with. */
export const playgroundMessagingHandle = {
  state: messagingMockState,
  setTelegramConnected: (connected: boolean, identity?: string) =>
    setConnected('telegram', connected, identity),
  setWhatsAppConnected: (connected: boolean, identity?: string) =>
    setConnected('whatsapp', connected, identity),
  // Keeps the given array itself, without a copy. Listeners learn only the workspace and have to
  // ask for the bindings.
  setBindings(bindings: MessagingBinding[]) {
    messagingMockState.bindings = bindings
    deliver(messagingMockState.bindingListeners, PLAYGROUND_WORKSPACE_ID)
  },
  fireWAEvent(event: WhatsAppUiEvent) {
    deliver(messagingMockState.waEventListeners, { workspaceId: PLAYGROUND_WORKSPACE_ID, event })
  },
  // Clears the state but keeps the listeners, which are told of each of the three changes.
  reset() {
    setConnected('telegram', false)
    setConnected('whatsapp', false)
    // Relies on this, so reset has to be called on the handle and not passed on by itself.
    this.setBindings([])
  },
}

export type PlaygroundMessagingHandle = typeof playgroundMessagingHandle

/**
 * Another platform's name is passed over, and the calls that use this still answer with success.
 */
function disconnect(platform: string): void {
  if (platform === 'telegram' || platform === 'whatsapp') setConnected(platform, false)
}

/**
 * Filtering makes a new array, and the listeners are told even when nothing was dropped.
 */
function keepBindings(isKept: (binding: MessagingBinding) => boolean): void {
  playgroundMessagingHandle.setBindings(messagingMockState.bindings.filter(isKept))
}

/**
 * A set holds the same function only once: added twice, it is called once, and the first
 * unsubscribing ends both.
 */
function listen<Listener>(listeners: Set<Listener>, listener: Listener): Unsubscribe {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

export const mockMessagingApi = {
  async getMessagingConfig() {
    log('getMessagingConfig')
    const platforms = { telegram: { enabled: true }, whatsapp: { enabled: true } }
    // A shallow copy is enough to keep this answer unchanged, since setConnected replaces a
    // platform's entry and doesn't alter it.
    return { enabled: true, platforms, runtime: { ...messagingMockState.runtime } }
  },
  async updateMessagingConfig(config: unknown) {
    log('updateMessagingConfig', config)
    return { success: true }
  },
  async testTelegramToken(token: string) {
    log('testTelegramToken')
    // Asks for a colon and at least 11 characters: 1234567:ABC has just 11 and passes, 123:ABC has
    // 7 and fails.
    return token.includes(':') && token.length > 10
      ? { success: true, botName: BOT_NAME, botUsername: BOT_USERNAME }
      : { success: false, error: 'Invalid token format (expected 1234567:ABC...)' }
  },
  // Takes any token without the test above. The status listeners are told before the promise
  // resolves.
  async saveTelegramToken(_token: string) {
    log('saveTelegramToken')
    setConnected('telegram', true, BOT_NAME)
    return { success: true }
  },
  async disconnectMessagingPlatform(platform: string) {
    log('disconnectMessagingPlatform', platform)
    disconnect(platform)
    return { success: true }
  },
  // Goes further than disconnecting, since the platform's bindings are dropped too. Listeners hear
  // of the status first and of the bindings after.
  async forgetMessagingPlatform(platform: string) {
    log('forgetMessagingPlatform', platform)
    disconnect(platform)
    keepBindings((binding) => binding.platform !== platform)
    return { success: true }
  },
  async getMessagingBindings() {
    log('getMessagingBindings')
    return messagingMockState.bindings
  },
  async generateMessagingPairingCode(sessionId: string, platform: string) {
    log('generateMessagingPairingCode', { sessionId, platform })
    return {
      code: PAIRING_CODE,
      expiresAt: Date.now() + PAIRING_CODE_LIFETIME_MS,
      ...(platform === 'telegram' && { botUsername: BOT_USERNAME }),
    }
  },
  async unbindMessagingSession(sessionId: string, platform?: string) {
    log('unbindMessagingSession', { sessionId, platform })
    // Without a platform all bindings of the session go. With one, only those of that platform do:
    // for session-aaa and whatsapp, its Telegram binding stays.
    keepBindings(
      (binding) => binding.sessionId !== sessionId || (!!platform && binding.platform !== platform),
    )
    return { success: true }
  },
  async unbindMessagingBinding(id: string) {
    log('unbindMessagingBinding', id)
    keepBindings((binding) => binding.id !== id)
    return { success: true }
  },
  async startWhatsAppConnect() {
    log('startWhatsAppConnect')
    // The call resolves before the code arrives. Each call starts a timer of its own, so two
    // connects bring two codes, for whoever is listening by then.
    setTimeout(() => {
      // The random part makes each code differ from the last; slice(2) cuts off the leading "0."
      // of the number.
      const qr = `playground://whatsapp/qr/${Math.random().toString(36).slice(2)}`
      playgroundMessagingHandle.fireWAEvent({ type: 'qr', qr })
    }, QR_DELAY_MS)
    return { success: true }
  },
  async submitWhatsAppPhone(phone: string) {
    log('submitWhatsAppPhone', phone)
    return { success: true }
  },
  onMessagingBindingChanged: (listener: BindingListener) =>
    listen(messagingMockState.bindingListeners, listener),
  onMessagingPlatformStatus: (listener: StatusListener) =>
    listen(messagingMockState.platformStatusListeners, listener),
  onWhatsAppEvent: (listener: WhatsAppListener) => listen(messagingMockState.waEventListeners, listener),
}
