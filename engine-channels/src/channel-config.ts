export type SessionScope = 'user' | 'thread' | 'single'
export type DispatchMode = 'steer' | 'collect' | 'followup'

/** Settings of one group chat, or under "*" of all that have none of their own. */
export interface GroupConfig {
  /** True when absent. */
  requireMention?: boolean
  dispatchMode?: DispatchMode
  groupHistoryLimit?: number
}

/** Where the answer to an event of a webhook source goes. */
export interface WebhookTarget {
  chatId: string
  senderId: string
  threadId?: string
  isGroup?: boolean
}

/** Something outside that reports events. */
export interface WebhookSource {
  /** What it must show to be believed. */
  secret?: string
  targets?: Record<string, WebhookTarget>
}

/** A channel's settings, as the host has checked them. Each platform adds fields of its own. */
export interface ChannelConfig {
  /** The platform, for the host. */
  type?: string
  /** The folder in which the channel's sessions work. */
  cwd: string
  senderPolicy: 'open' | 'allowlist' | 'pairing'
  allowedUsers: string[]
  groups: Record<string, GroupConfig>
  /** Who shares a session; "user" when absent. */
  sessionScope?: SessionScope
  /** "disabled" when absent. */
  groupPolicy?: 'disabled' | 'allowlist' | 'open'
  /** "open" when absent. */
  dmPolicy?: 'open' | 'disabled'
  /** What a message does to a session at work; "steer" when absent. */
  dispatchMode?: DispatchMode
  /** Stands before the first message of each session. A channel may fill it in while it connects. */
  instructions?: string
  /** "on" sends an answer in pieces while it is written. */
  blockStreaming?: string
  blockStreamingChunk?: { minChars?: number; maxChars?: number }
  blockStreamingCoalesce?: { idleMs?: number }
  /** How many unanswered messages of a group are kept for the agent to read; none when absent. */
  groupHistoryLimit?: number
  /** How tool calls are approved in the channel's sessions; "default" when absent. */
  approvalMode?: string
  webhooks?: { sources?: Record<string, WebhookSource> }
  /** The address of a proxy through which the platform is reached. */
  proxy?: string
  /** How the bot is introduced to the agent. */
  identity?: { id?: string; displayName?: string; description?: string }
  /** What becomes of what the bot is asked to remember. */
  memory?: {
    namespace?: string
    mode?: string
    /** Whether the agent is told of it; true when absent. */
    inject?: boolean
    /** Whether the model is asked when a message may be about it; true when absent. */
    classifyIntent?: boolean
  }
}
