import type { ChannelConfig } from '../channel-config'

export type ChatType = 'c2c' | 'group'

export interface QQConfig extends ChannelConfig {
  /** Without both, the bot is bound by a QR code. */
  appID?: string
  appSecret?: string
  /** Whether the platform's sandbox is used. */
  sandbox?: boolean
  /** How often a lost connection is tried again before the bot stays offline; 0, or none, for ever: 20 take five minutes. */
  maxReconnectAttempts?: number
  /** How many of these come before a pause of a minute; 0 for all, 5 when absent. */
  maxGwRetries?: number
  /** What becomes of group messages that don't mention the bot. When absent, they don't come at all. */
  groupAllPolicy?: 'log' | 'keyword' | 'all'
  keywordTriggers?: string[]
  /** Whether the agent sees who is mentioned and may mention people; true when absent. */
  allowMention?: boolean
  /** The types of chats that have not written yet, so that the bot can write to them. */
  chatTypes?: Record<string, ChatType>
  /** At which length a part of an answer goes out while the rest is written; 4096 at most, and when absent. */
  bufferFlushLength?: number
  /** At how many failures in a row the parts of an answer are given up; 0 for never, 3 when absent. */
  maxFlushRetries?: number
  /** Whether texts of scheduled flows, outside of any turn, are sent. */
  'cron-msg-experimental'?: boolean
  /** Where access tokens are given out. */
  authRoot?: string
  /** Where the open API is served. */
  apiRoot?: string
  /** The gateway must lie under this domain. */
  domain?: string
  /** The service that binds a bot by a QR code. */
  bindingRoot?: string
}

export const MAX_BUFFER_LENGTH = 4096

/** The settings with what they imply. What was given stays as it is. */
export function completeConfig(config: QQConfig, log: (text: string) => void): QQConfig {
  const { groupAllPolicy, sessionScope = 'user', bufferFlushLength = MAX_BUFFER_LENGTH } = config
  const complete = { ...config, bufferFlushLength }
  if ((groupAllPolicy === 'keyword' || groupAllPolicy === 'all') && sessionScope !== 'single') {
    log(
      `WARNING: groupAllPolicy is '${groupAllPolicy}' but sessionScope is '${sessionScope}' (not 'single'). Forcing sessionScope to 'single' to ensure shared group context.`,
    )
    complete.sessionScope = 'single'
  }
  const isValid =
    Number.isInteger(bufferFlushLength) && bufferFlushLength >= 1 && bufferFlushLength <= MAX_BUFFER_LENGTH
  if (!isValid) {
    log(`WARNING: invalid bufferFlushLength=${bufferFlushLength}, using default ${MAX_BUFFER_LENGTH}`)
    complete.bufferFlushLength = MAX_BUFFER_LENGTH
  }
  return complete
}

/** Warns of a policy that lets group messages through only for the group gate to stop them. */
export function checkGroupPolicy({ groupAllPolicy, groups }: QQConfig, log: (text: string) => void): void {
  if (groupAllPolicy !== 'keyword' && groupAllPolicy !== 'all') return
  if (Object.values(groups ?? {}).some(({ requireMention }) => requireMention === false)) return
  log(
    `WARNING: groupAllPolicy is '${groupAllPolicy}' but requireMention is true (default). Non-@-bot messages passing keyword/all policy will be silently dropped by GroupGate. Set 'groups': { '*': { 'requireMention': false } } in channel config.`,
  )
}
