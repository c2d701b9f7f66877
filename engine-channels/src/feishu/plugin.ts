/*
 * Describes the `feishu` channel type: the config fields it requires, and how a channel is made
 * from them.
 */
import type { ChannelPlugin } from '../plugin'
import { FeishuChannel, type FeishuConfig } from './feishu-channel'

export const plugin: ChannelPlugin<FeishuConfig> = {
  channelType: 'feishu',
  displayName: 'Feishu',
  requiredConfigFields: ['clientId', 'clientSecret'],
  createChannel: (name, config, bridge, options) => new FeishuChannel(name, config, bridge, options),
}
