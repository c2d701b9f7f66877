/*
 * Stands in for a real platform in tests: texts end up in `sent`, and hook calls become short
 * lines in `hooks`, in the order in which they came. A test gets the channel from
 * `aRecordingChannel` together with its scripted engine, lets messages in, and then compares the
 * two lists.
 */
import { ChannelBase } from '../base/channel-base'
import type { ChannelOptions } from '../base/channel-options'
import type { ChannelConfig } from '../channel-config'
import type { SessionTarget } from '../envelope'
import type { ChannelPlugin } from '../plugin'
import { ScriptedBridge } from './scripted-bridge'
import { tryChannel } from './try-channel'

/** A platform that nobody uses: what would go to it is kept. */
export class RecordingChannel extends ChannelBase {
  /** Every text that was sent, oldest first. */
  readonly sent: string[] = []
  /** The names of the hooks that were called, with what they say about messages. */
  readonly hooks: string[] = []
  /** What a send fails with. */
  sendError: Error | undefined

  async connect(): Promise<void> {}

  disconnect(): void {}

  async sendMessage(_chatId: string, text: string): Promise<void> {
    // Thrown before the text is kept, so `sent` holds only what got through. The error stays in
    // force until the test clears it.
    if (this.sendError) throw this.sendError
    this.sent.push(text)
  }

  override supportsProactiveSend(): boolean {
    return true
  }

  override async pushProactive({ chatId, threadId }: SessionTarget, text: string): Promise<void> {
    // Goes through `sendMessage`, so `sendError` fails this too. The thread is put in front to be
    // seen: "hi" for thread 7 is kept as "[7] hi".
    await this.sendMessage(chatId, `${threadId ? `[${threadId}] ` : ''}${text}`)
  }

  override onResponseChunk(_chatId: string, chunk: string): void {
    this.hooks.push(`chunk ${chunk}`)
  }

  override onTaskLifecycle(event: Parameters<ChannelBase['onTaskLifecycle']>[0]): void {
    // `onResponseChunk` notes pieces of text with their content; here they would only add noise.
    if (event.type === 'text_chunk') return
    this.hooks.push(event.type === 'cancelled' ? `cancelled ${event.reason}` : event.type)
  }

  override onPromptEnd(_chatId: string, _sessionId: string, messageId?: string): void {
    // Without a message id the line is just "end", with no blank behind it.
    this.hooks.push(`end ${messageId ?? ''}`.trim())
  }

  override onPromptBuffered(_chatId: string, _sessionId: string, messageId?: string): void {
    this.hooks.push(`buffered ${messageId}`)
  }

  override onPromptBufferDrained(_chatId: string, _sessionId: string, messageIds: string[]): void {
    this.hooks.push(`drained ${messageIds.join()}`)
  }

  override onPromptBufferDropped(_chatId: string, _sessionId: string, messageIds: string[]): void {
    this.hooks.push(`dropped ${messageIds.join()}`)
  }
}

const plugin: ChannelPlugin = {
  channelType: 'recording',
  displayName: 'Recording',
  createChannel: (name, config, bridge, options) => new RecordingChannel(name, config, bridge, options),
}

export function aRecordingChannel(
  settings: Partial<ChannelConfig> = {},
  options: ChannelOptions & { bridge?: ScriptedBridge } = {},
): { channel: RecordingChannel; bridge: ScriptedBridge } {
  const { channel, bridge } = tryChannel(plugin, settings, options)
  // The cast holds because the plugin above makes no other kind of channel.
  return { channel: channel as RecordingChannel, bridge }
}
