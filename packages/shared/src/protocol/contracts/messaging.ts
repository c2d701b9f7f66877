import { call, push } from '../contract'
import type {
  MessagingBinding,
  MessagingPlatform,
  MessagingPlatformRuntimeInfo,
  WhatsAppUiEvent,
} from '../messaging-types'

export const MESSAGING = {
  onMessagingBindingChanged: push<[workspaceId: string]>('messaging:bindingChanged'),
  onMessagingPlatformStatus:
    push<[workspaceId: string, platform: MessagingPlatform, status: MessagingPlatformRuntimeInfo]>(
      'messaging:platformStatus',
    ),
  getMessagingConfig: call('messaging:getConfig'),
  updateMessagingConfig: call('messaging:updateConfig'),
  testTelegramToken: call('messaging:testTelegram'),
  saveTelegramToken: call('messaging:saveTelegram'),
  disconnectMessagingPlatform: call('messaging:disconnect'),
  forgetMessagingPlatform: call('messaging:forget'),
  getMessagingBindings: call<() => Promise<MessagingBinding[]>>('messaging:getBindings'),
  generateMessagingPairingCode: call('messaging:generateCode'),
  unbindMessagingSession: call('messaging:unbind'),
  unbindMessagingBinding: call('messaging:unbindBinding'),
  startWhatsAppConnect: call('messaging:wa:startConnect'),
  submitWhatsAppPhone: call('messaging:wa:submitPhone'),
  onWhatsAppEvent: push<[notice: { workspaceId: string; event: WhatsAppUiEvent }]>('messaging:wa:uiEvent'),
}
