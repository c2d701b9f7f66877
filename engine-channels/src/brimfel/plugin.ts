import type { ChannelPlugin } from '../plugin'
import { BrimfelChannel, type BrimfelConfig } from './brimfel-channel'

export const plugin: ChannelPlugin<BrimfelConfig> = {
  channelType: 'brimfel',
  displayName: 'Brimfel',
  requiredConfigFields: ['clientId', 'clientSecret', 'streamUrl', 'apiRoot'],
  createChannel: (name, config, bridge, options) => new BrimfelChannel(name, config, bridge, options),
}
