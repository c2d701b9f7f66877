import { setTimeout as sleep } from 'node:timers/promises'
import type { ChannelBase } from '../base/channel-base'
import type { ChannelOptions } from '../base/channel-options'
import type { ChannelConfig } from '../channel-config'
import type { ChannelEnvelope } from '../envelope'
import type { ChannelPlugin } from '../plugin'
import { ScriptedBridge } from './scripted-bridge'

/** Settings that let everybody in. */
export const openConfig: ChannelConfig = {
  cwd: '/work',
  senderPolicy: 'open',
  groupPolicy: 'open',
  allowedUsers: [],
  groups: {},
}

/**
 * A platform's channel as the host makes it, on an engine whose answers the test gives. The test connects it, to a
 * platform of its own.
 */
export function tryChannel<Config extends ChannelConfig>(
  plugin: ChannelPlugin<Config>,
  settings: Omit<Config, keyof ChannelConfig> & Partial<ChannelConfig>,
  { bridge = new ScriptedBridge(), ...options }: ChannelOptions & { bridge?: ScriptedBridge } = {},
): { channel: ChannelBase; bridge: ScriptedBridge } {
  const config = { ...openConfig, ...settings } as unknown as Config
  return { channel: plugin.createChannel('bot', config, bridge, options), bridge }
}

/**
 * Completes when the channel has answered all that it has taken. What comes later would come into the next test.
 */
export async function allAnswered({ sessionQueues }: ChannelBase): Promise<void> {
  while (sessionQueues.size > 0) await sleep(5)
}

/** A direct message, with whatever the test cares for. */
export function anEnvelope(fields: Partial<ChannelEnvelope> = {}): ChannelEnvelope {
  return {
    channelName: 'bot',
    senderId: 'ann',
    senderName: 'Ann',
    chatId: 'chat',
    text: 'hello',
    isGroup: false,
    isMentioned: false,
    isReplyToBot: false,
    ...fields,
  }
}
