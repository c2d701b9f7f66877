/*
 * Describes the WeChat channel to its host and builds a WeixinChannel from what the host passes.
 */
import type { ChannelPlugin } from '../plugin'
import { WeixinChannel, type WeixinConfig } from './weixin-channel'

export const plugin: ChannelPlugin<WeixinConfig> = {
  channelType: 'weixin',
  displayName: 'WeChat',
  createChannel: (name, config, bridge, options) => new WeixinChannel(name, config, bridge, options),
}
