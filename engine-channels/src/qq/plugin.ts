import type { ChannelPlugin } from '../plugin'
import { QQChannel } from './qq-channel'
import type { QQConfig } from './qq-config'

export const plugin: ChannelPlugin<QQConfig> = {
  channelType: 'qq',
  displayName: 'QQ',
  requiredConfigFields: [],
  createChannel: (name, config, bridge, options) => new QQChannel(name, config, bridge, options),
}
