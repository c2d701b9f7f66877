import type { ChannelLoopController } from '../loops/channel-loop'
import type { ChannelMemoryStore, MemoryIntentClassifier } from '../memory/channel-memory'
import type { SessionRouter } from '../routing/session-router'

/** What the host gives a channel beside its settings. */
export interface ChannelOptions {
  /** The address of a proxy through which the platform is reached. */
  proxy?: string
  channelMemory?: ChannelMemoryStore
  memoryIntentClassifier?: MemoryIntentClassifier
  groupHistoryPath?: string
  loopController?: ChannelLoopController
  /** Shared by the host's channels; without it the channel has one of its own. */
  router?: SessionRouter
  /** Whether the channel listens to the bridge itself, instead of being told by the host. */
  registerBridgeEvents?: boolean
}
