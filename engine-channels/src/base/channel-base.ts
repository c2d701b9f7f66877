import { errorText } from '@lumet/core/error-text'
import type {
  AvailableCommand,
  ChannelBridge,
  PermissionRequestEvent,
  ToolCallEvent,
} from '../bridge/channel-bridge'
import type { ChannelConfig } from '../channel-config'
import type { ChannelEnvelope, SessionTarget } from '../envelope'
import type { ChannelOptions } from './channel-options'
import { writeDebugPayload } from './debug-payload'
import type { TaskLifecycleEvent } from './task-lifecycle'

/** Gives true when it has answered the message; otherwise that goes on to the agent as text. */
export type CommandHandler = (envelope: ChannelEnvelope, args: string) => boolean | Promise<boolean>

/**
 * One configured channel. A platform's own class connects, hands in what people write with `handleInbound`, and sends
 * what comes back; all between is done here.
 */
export abstract class ChannelBase<Config extends ChannelConfig = ChannelConfig> {
  readonly proxy: string | undefined
  readonly commands = new Map<string, CommandHandler>()
  readonly preflightedEnvelopes = new WeakSet<ChannelEnvelope>()
  private readonly sessions = new Map<string, Promise<string>>()

  constructor(
    readonly name: string,
    readonly config: Config,
    public bridge: ChannelBridge,
    options: ChannelOptions = {},
  ) {
    this.proxy = options.proxy
  }

  /** Completes once the platform is connected. */
  abstract connect(): Promise<void>

  /** The channel may be connected again afterwards. */
  abstract disconnect(): void | Promise<void>

  /** Every reply that is no answer of the agent's. */
  abstract sendMessage(chatId: string, text: string): Promise<void>

  /** A finished piece of an answer. */
  async sendResponseMessage(chatId: string, text: string, _sessionId: string): Promise<void> {
    await this.sendMessage(chatId, text)
  }

  /** The whole answer, unless it went out in pieces. */
  async onResponseComplete(chatId: string, text: string, sessionId: string): Promise<void> {
    await this.sendResponseMessage(chatId, text, sessionId)
  }

  onResponseChunk(_chatId: string, _chunk: string, _sessionId: string): void {}

  /** What was said so far was an intermediate remark; the answer begins anew. */
  onResponseBoundary(_chatId: string, _sessionId: string): void {}

  onToolCall(_chatId: string, _event: ToolCallEvent): void {}

  onTaskLifecycle(_event: TaskLifecycleEvent): void | Promise<void> {}

  onPromptStart(_chatId: string, _sessionId: string, _messageId?: string): void {}

  onPromptEnd(_chatId: string, _sessionId: string, _messageId?: string): void {}

  /** The message waits for the running turn to end, and becomes part of the next. */
  onPromptBuffered(_chatId: string, _sessionId: string, _messageId?: string): void {}

  onPromptBufferDrained(_chatId: string, _sessionId: string, _messageIds: string[]): void {}

  onPromptBufferDropped(_chatId: string, _sessionId: string, _messageIds: string[]): void {}

  /** A platform's class forgets what it keeps for the session, then calls this. */
  onSessionDied(_sessionId: string): void {}

  /** Whether the channel can write without having been asked. */
  supportsProactiveSend(): boolean {
    return false
  }

  supportsProactiveTarget(_target: SessionTarget): boolean {
    return true
  }

  async pushProactive(target: SessionTarget, text: string): Promise<void> {
    await this.sendMessage(target.chatId, text)
  }

  setBridge(bridge: ChannelBridge): void {
    this.bridge = bridge
  }

  registerCommand(name: string, handler: CommandHandler): void {
    this.commands.set(name, handler)
  }

  registerCancelCommand(name = 'cancel'): void {
    this.registerCommand(name, () => true)
  }

  /** Takes a message in. Completes when it has been refused, put aside or answered; fails when its turn failed. */
  async handleInbound(envelope: ChannelEnvelope): Promise<void> {
    if (await this.preflightInbound(envelope)) await this.processInbound(envelope)
  }

  /** Whether the message may come in. Costly work on it, such as downloads, is done after this. */
  preflightInbound(envelope: ChannelEnvelope): boolean | Promise<boolean> {
    this.preflightedEnvelopes.add(envelope)
    return true
  }

  /** What follows on `preflightInbound`, once for each message that it let in. */
  async processInbound(envelope: ChannelEnvelope): Promise<void> {
    if (!this.preflightedEnvelopes.delete(envelope))
      throw new Error('processInbound called without a successful preflightInbound check.')
    const { chatId, messageId } = envelope
    let opening = this.sessions.get(chatId)
    if (!opening) this.sessions.set(chatId, (opening = this.bridge.newSession(this.config.cwd)))
    const sessionId = await opening
    const onChunk = (id: string, chunk: string) => {
      if (id === sessionId) this.onResponseChunk(chatId, chunk, sessionId)
    }
    void this.onTaskLifecycle({ type: 'started', chatId, sessionId, messageId })
    this.onPromptStart(chatId, sessionId, messageId)
    this.bridge.on('textChunk', onChunk)
    try {
      const answer = await this.bridge.prompt(sessionId, envelope.text)
      if (answer) await this.onResponseComplete(chatId, answer, sessionId)
      void this.onTaskLifecycle({ type: 'completed', chatId, sessionId, messageId })
    } catch (error) {
      const text = errorText(error)
      void this.onTaskLifecycle({ type: 'failed', error: text, phase: 'dadud', chatId, sessionId, messageId })
      throw error
    } finally {
      this.bridge.off('textChunk', onChunk)
      this.onPromptEnd(chatId, sessionId, messageId)
    }
  }

  /** True when the session's running turn ends without its answer being sent. */
  async requestActivePromptCancellation(sessionId: string): Promise<boolean> {
    await this.bridge.cancelSession(sessionId)
    return true
  }

  dispatchToolCall(event: ToolCallEvent): void {
    this.onToolCall('', event)
  }

  async dispatchPermissionRequest(_event: PermissionRequestEvent): Promise<void> {}

  /** The agent's slash commands, as far as they are known by now. */
  getDadudCommandsForSession(sessionId: string): AvailableCommand[] {
    return this.bridge.getAvailableCommands?.(sessionId) ?? this.bridge.availableCommands
  }

  /** Platforms call it with each raw event; it writes only when the environment asks for that. */
  logDebugPayload(platform: string, payload: unknown): void {
    writeDebugPayload(platform, this.name, payload)
  }
}
