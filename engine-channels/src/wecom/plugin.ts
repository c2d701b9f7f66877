/*
 * Declares WeCom as a channel plugin, with its required settings and a factory that passes its
 * arguments straight to WeComChannel.
 */
import type { ChannelPlugin } from '../plugin'
import { WeComChannel, type WeComConfig } from './wecom-channel'

export const plugin: ChannelPlugin<WeComConfig> = {
  channelType: 'wecom',
  displayName: 'WeCom',
  requiredConfigFields: ['botId', 'secret'],
  createChannel: (name, config, bridge, options) => new WeComChannel(name, config, bridge, options),
}
