/*
 * Ties the channel type "telegram" to TelegramChannel, lists `token` as required config, and
 * builds a new instance on each `createChannel` call.
 */
import type { ChannelPlugin } from '../plugin'
import { TelegramChannel, type TelegramConfig } from './telegram-channel'

export const plugin: ChannelPlugin<TelegramConfig> = {
  channelType: 'telegram',
  displayName: 'Telegram',
  requiredConfigFields: ['token'],
  createChannel: (name, config, bridge, options) => new TelegramChannel(name, config, bridge, options),
}
