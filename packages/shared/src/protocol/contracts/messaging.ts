/*
 * Types the requests and pushes that link chat platforms to sessions. A Telegram token is tested
 * and saved by separate requests, while connecting WhatsApp is a start, a phone number and a
 * stream of pushed events. A pairing code is made for one session and one platform and carries its
 * expiry. Bindings can be dropped by session, optionally for one platform, or singly by their own
 * id.
 */
import type { SuccessResult } from '../app-requests'
import { call, push } from '../contract'
import type {
  MessagingBinding,
  MessagingPlatform,
  MessagingPlatformRuntimeInfo,
  WhatsAppUiEvent,
} from '../messaging-types'

/**
 * The part of the configuration that an update sends. Reading adds `runtime`, which is state and
 * not a setting; TypeScript accepts a variable holding the read result for an update, so pick out
 * these two fields to keep `runtime` from going along.
 */
export interface MessagingConfig {
  enabled: boolean
  /**
   * A platform may be absent here, while `runtime` has an entry for each one. The settings of a
   * platform are untyped, so check a value before using it.
   */
  platforms: Partial<Record<MessagingPlatform, Record<string, unknown>>>
}

/**
 * `onWhatsAppEvent` passes one object that holds the workspace id and the event, unlike the other
 * two pushes, which pass their values as separate arguments.
 */
export const MESSAGING = {
  onMessagingBindingChanged: push<[workspaceId: string]>('messaging:bindingChanged'),
  onMessagingPlatformStatus:
    push<[workspaceId: string, platform: MessagingPlatform, status: MessagingPlatformRuntimeInfo]>(
      'messaging:platformStatus',
    ),
  getMessagingConfig:
    call<
      () => Promise<MessagingConfig & { runtime: Record<MessagingPlatform, MessagingPlatformRuntimeInfo> }>
    >('messaging:getConfig'),
  updateMessagingConfig: call<(config: MessagingConfig) => Promise<SuccessResult>>('messaging:updateConfig'),
  testTelegramToken:
    call<
      (
        token: string,
      ) => Promise<
        { success: true; botName?: string; botUsername?: string } | { success: false; error: string }
      >
    >('messaging:testTelegram'),
  saveTelegramToken: call<(token: string) => Promise<SuccessResult>>('messaging:saveTelegram'),
  disconnectMessagingPlatform:
    call<(platform: MessagingPlatform) => Promise<SuccessResult>>('messaging:disconnect'),
  forgetMessagingPlatform: call<(platform: MessagingPlatform) => Promise<SuccessResult>>('messaging:forget'),
  getMessagingBindings: call<() => Promise<MessagingBinding[]>>('messaging:getBindings'),
  generateMessagingPairingCode:
    call<
      (
        sessionId: string,
        platform: MessagingPlatform,
      ) => Promise<{ code: string; expiresAt: number; botUsername?: string }>
    >('messaging:generateCode'),
  unbindMessagingSession:
    call<(sessionId: string, platform?: MessagingPlatform) => Promise<SuccessResult>>('messaging:unbind'),
  unbindMessagingBinding: call<(bindingId: string) => Promise<SuccessResult>>('messaging:unbindBinding'),
  startWhatsAppConnect: call<() => Promise<SuccessResult>>('messaging:wa:startConnect'),
  submitWhatsAppPhone: call<(phone: string) => Promise<SuccessResult>>('messaging:wa:submitPhone'),
  onWhatsAppEvent: push<[notice: { workspaceId: string; event: WhatsAppUiEvent }]>('messaging:wa:uiEvent'),
}
