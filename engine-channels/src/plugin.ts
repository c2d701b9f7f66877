import type { ChannelBase } from './base/channel-base'
import type { ChannelOptions } from './base/channel-options'
import type { ChannelBridge } from './bridge/channel-bridge'
import type { ChannelConfig } from './channel-config'

/** What a platform's folder exports as `plugin`. */
export interface ChannelPlugin<Config extends ChannelConfig = ChannelConfig> {
  channelType: string
  displayName: string
  /** The host refuses a channel that lacks one of these. */
  requiredConfigFields?: string[]
  createChannel(name: string, config: Config, bridge: ChannelBridge, options?: ChannelOptions): ChannelBase
}
