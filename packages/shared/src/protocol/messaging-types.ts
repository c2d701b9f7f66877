export type MessagingPlatform = 'telegram' | 'whatsapp'

/** How one messaging platform is doing in one workspace. Never stored. */
export interface MessagingPlatformRuntimeInfo {
  platform: MessagingPlatform
  /** The user has set it up and not disconnected it. */
  configured: boolean
  connected: boolean
  state: 'disconnected' | 'connecting' | 'connected' | 'reconnect_required' | 'error'
  /** Who the workspace is there: the bot's or the account's name. */
  identity?: string
  lastError?: string
  updatedAt: number
}

/** Joins a session to a chat on a platform. */
export interface MessagingBinding {
  id: string
  workspaceId: string
  sessionId: string
  platform: MessagingPlatform
  channelId: string
  channelName?: string
  enabled: boolean
  createdAt: number
}

export type WhatsAppUiEvent =
  | { type: 'qr'; qr: string }
  | { type: 'pairing_code'; code: string }
  | { type: 'connected'; jid?: string; name?: string }
  | { type: 'disconnected'; loggedOut: boolean; reason?: string }
  | { type: 'unavailable'; reason: string; message: string }
  | { type: 'error'; message: string }
