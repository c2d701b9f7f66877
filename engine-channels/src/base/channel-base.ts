import type {
  AvailableCommand,
  ChannelBridge,
  ChannelLoopToolHandler,
  PermissionRequestEvent,
  ToolCallEvent,
} from '../bridge/channel-bridge'
import type { ChannelConfig } from '../channel-config'
import { cancelRunningTurn } from '../commands/cancel-command'
import { registerSharedCommands } from '../commands/shared-commands'
import type { ChannelEnvelope, ChatPlace, SessionTarget } from '../envelope'
import { getChannelFile } from '../files/channel-files'
import { DmGate, GroupGate } from '../gates/chat-gates'
import { PairingStore } from '../gates/pairing-store'
import { SenderGate } from '../gates/sender-gate'
import { GroupHistoryStore } from '../history/group-history-store'
import { ArrivalOrder } from '../inbound/arrival-order'
import { preflightInbound } from '../inbound/preflight'
import { processInbound } from '../inbound/process-inbound'
import type { ChannelLoop, ChannelLoopController } from '../loops/channel-loop'
import { createLoopToolHandler } from '../loops/loop-tool-handler'
import { runLoopPrompt, type LoopRunOptions } from '../loops/run-loop-prompt'
import type { ChannelMemoryStore, MemoryIntentClassifier } from '../memory/channel-memory'
import { dispatchPermissionRequest } from '../permissions/dispatch-permission-request'
import { PendingPermissions } from '../permissions/pending-permissions'
import { SessionRouter } from '../routing/session-router'
import { errorLine, logChannel } from '../text/channel-log'
import { requestActivePromptCancellation } from '../turns/cancel-turn'
import type { CollectBufferEntry } from '../turns/collect-buffer'
import { nameQuestion } from '../turns/name-question'
import type { PromptState } from '../turns/prompt-state'
import { UnansweredMessages } from '../turns/unanswered-messages'
import { runWebhookTask } from '../webhooks/run-webhook-task'
import type { WebhookTask } from '../webhooks/webhook-task'
import type { ChannelOptions } from './channel-options'
import { writeDebugPayload } from './debug-payload'
import { dispatchToolCall } from './dispatch-tool-call'
import { resolveIdentity, resolveMemoryScope, type ChannelIdentity, type MemoryScope } from './identity'
import type { CancelReason, TaskLifecycleEvent } from './task-lifecycle'

/** Gives true when it has answered the message; otherwise that goes on to the agent as text. */
export type CommandHandler = (envelope: ChannelEnvelope, args: string) => boolean | Promise<boolean>

/**
 * One configured channel. A platform's own class connects, hands in what people write with `handleInbound`, and sends
 * what comes back; all between is done here, by the functions of the other folders on the state that this class holds.
 */
export abstract class ChannelBase<Config extends ChannelConfig = ChannelConfig> {
  readonly proxy: string | undefined
  readonly identity: ChannelIdentity
  readonly memoryScope: MemoryScope
  readonly channelMemory: ChannelMemoryStore | undefined
  readonly memoryIntentClassifier: MemoryIntentClassifier | undefined
  readonly loopController: ChannelLoopController | undefined
  readonly groupHistory: GroupHistoryStore
  readonly groupGate: GroupGate
  readonly dmGate: DmGate
  readonly gate: SenderGate
  readonly router: SessionRouter
  readonly registerBridgeEvents: boolean
  readonly commands = new Map<string, CommandHandler>()
  /** In groups that the bot reads whole, a command may still have to name it. */
  readonly commandsNeedMention: boolean = false
  /** Whether `sendMessage` never fails. The agent would wait for ever for the answer to a request that nobody got. */
  readonly hidesFailures: boolean = false

  /** The running turn of each session. */
  readonly activePrompts = new Map<string, PromptState>()
  /** When each session's last answer went out. */
  readonly answeredAt = new Map<string, number>()
  /** Messages that wait for a session's running turn to end. */
  readonly collectBuffers = new Map<string, CollectBufferEntry[]>()
  /** The end of each session's queue. */
  readonly sessionQueues = new Map<string, Promise<void>>()
  readonly sessionGenerations = new Map<string, number>()
  /** Sessions that were told what they must know. */
  readonly instructedSessions = new Set<string>()
  readonly arrivals = new ArrivalOrder()
  readonly unanswered: UnansweredMessages
  /** Messages that were let in and not yet taken. */
  readonly preflightedEnvelopes = new WeakSet<ChannelEnvelope>()
  /** Those among them that were made of several. */
  readonly coalescedEnvelopes = new WeakSet<ChannelEnvelope>()
  readonly pendingPermissions = new PendingPermissions()
  /** Until when somebody may confirm that the memory of a chat be cleared. */
  readonly pendingClears = new Map<string, number>()
  private readonly channelLoopToolHandler: ChannelLoopToolHandler

  constructor(
    readonly name: string,
    readonly config: Config,
    public bridge: ChannelBridge,
    options: ChannelOptions = {},
  ) {
    this.proxy = options.proxy
    this.identity = resolveIdentity(name, config)
    this.memoryScope = resolveMemoryScope(name, config)
    this.channelMemory = options.channelMemory
    this.memoryIntentClassifier = options.memoryIntentClassifier
    this.loopController = options.loopController
    this.groupHistory = new GroupHistoryStore(
      options.groupHistoryPath ?? getChannelFile(name, '-group-history.jsonl'),
    )
    this.unanswered = new UnansweredMessages(getChannelFile(name, '-unanswered.json'))
    const { senderPolicy, allowedUsers, cwd, sessionScope } = config
    this.groupGate = new GroupGate(config.groupPolicy, config.groups)
    this.dmGate = new DmGate(config.dmPolicy)
    const pairing = senderPolicy === 'pairing' ? new PairingStore(name) : undefined
    this.gate = new SenderGate(senderPolicy, allowedUsers, pairing)
    this.router = options.router ?? new SessionRouter(bridge, cwd, sessionScope)
    registerSharedCommands(this)
    this.channelLoopToolHandler = createLoopToolHandler(this)
    this.registerBridgeEvents = options.registerBridgeEvents ?? !options.router
    this.joinBridge()
  }

  /** Completes once the platform is connected. */
  abstract connect(): Promise<void>

  /** The channel may be connected again afterwards. */
  abstract disconnect(): void | Promise<void>

  /** Every reply that is no answer of the agent's. */
  abstract sendMessage(chatId: string, text: string): Promise<void>

  /** Answers what somebody wrote: on a platform with topics, in theirs. */
  async reply({ chatId }: ChatPlace, text: string): Promise<void> {
    await this.sendMessage(chatId, text)
  }

  /** How people write a command that is meant for this bot, where its name can stand in it. */
  addressCommand(command: string): string {
    return command
  }

  /** A finished piece of an answer. */
  async sendResponseMessage(chatId: string, text: string, _sessionId: string): Promise<void> {
    await this.sendMessage(chatId, text)
  }

  /** The whole answer, unless it went out in pieces. */
  async onResponseComplete(chatId: string, text: string, sessionId: string): Promise<void> {
    const question = this.activePrompts.get(sessionId)?.envelope
    await this.sendResponseMessage(chatId, nameQuestion(this, question, text), sessionId)
  }

  onResponseChunk(_chatId: string, _chunk: string, _sessionId: string): void {}

  /** What was said so far was an intermediate remark; the answer begins anew. */
  onResponseBoundary(_chatId: string, _sessionId: string): void {}

  onToolCall(_chatId: string, _event: ToolCallEvent): void {}

  onTaskLifecycle(_event: TaskLifecycleEvent): void | Promise<void> {}

  onPromptStart(_chatId: string, _sessionId: string, _messageId?: string): void | Promise<void> {}

  onPromptEnd(_chatId: string, _sessionId: string, _messageId?: string): void | Promise<void> {}

  /** The message waits for the running turn to end, and becomes part of the next. */
  onPromptBuffered(_chatId: string, _sessionId: string, _messageId?: string): void {}

  onPromptBufferDrained(_chatId: string, _sessionId: string, _messageIds: string[]): void {}

  onPromptBufferDropped(_chatId: string, _sessionId: string, _messageIds: string[]): void {}

  /** A platform's class forgets what it keeps for the session, then calls this. */
  onSessionDied(sessionId: string): void {
    this.pendingPermissions.removeSession(sessionId)
    // Whatever engine opens it again must be told anew.
    this.instructedSessions.delete(sessionId)
    this.answeredAt.delete(sessionId)
  }

  /** Somebody must be let in first. There is no code when too many wait already. */
  async onPairingRequired(chatId: string, code: string | null): Promise<void> {
    const text = code
      ? [
          `Your pairing code is: ${code}`,
          '',
          'Ask the bot operator to approve you with:',
          `  npm run orvan channel pairing approve ${this.name} ${code}`,
        ].join('\n')
      : 'Too many pending pairing requests. Please try again later.'
    await this.sendMessage(chatId, text)
  }

  /** For a message that came to nothing because something failed: whoever wrote it must not wait. Never fails. */
  apologize(place: ChatPlace): void {
    this.reply(place, 'Sorry, something went wrong processing your message.').catch(() => {})
  }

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

  /** For another engine, after the old one has ended. Running turns end with that. */
  setBridge(bridge: ChannelBridge): void {
    this.detachBridgeEvents()
    this.pendingPermissions.clear()
    this.router.setBridge(bridge)
    this.bridge = bridge
    this.joinBridge()
  }

  registerCommand(name: string, handler: CommandHandler): void {
    this.commands.set(name, handler)
  }

  registerCancelCommand(name = 'cancel'): void {
    this.registerCommand(name, async (envelope) => {
      await this.reply(envelope, await cancelRunningTurn(this, envelope))
      return true
    })
  }

  /** Takes a message in. Completes when it has been refused, put aside or answered; fails when its turn failed. */
  async handleInbound(envelope: ChannelEnvelope): Promise<void> {
    if (await this.preflightInbound(envelope)) await this.processInbound(envelope)
  }

  /** Whether the message may come in. Costly work on it, such as downloads, is done after this. */
  preflightInbound(envelope: ChannelEnvelope): boolean | Promise<boolean> {
    return preflightInbound(this, envelope)
  }

  /** What follows on `preflightInbound`, once for each message that it let in. */
  processInbound(envelope: ChannelEnvelope): Promise<void> {
    return processInbound(this, envelope)
  }

  markPreflighted(envelope: ChannelEnvelope): void {
    this.preflightedEnvelopes.add(envelope)
  }

  /** True when the session's running turn ends without its answer being sent. */
  requestActivePromptCancellation(sessionId: string, reason?: CancelReason): Promise<boolean> {
    return requestActivePromptCancellation(this, sessionId, reason)
  }

  dispatchToolCall(event: ToolCallEvent): void {
    dispatchToolCall(this, event)
  }

  dispatchPermissionRequest(event: PermissionRequestEvent): Promise<void> {
    return dispatchPermissionRequest(this, event)
  }

  /** A question that nobody waits for any more would make the next one's answer ambiguous. */
  readonly onPermissionResolved = ({ requestId }: { requestId: string }): void =>
    this.pendingPermissions.remove(requestId)

  /** For a scheduled prompt that is due. Gives the answer that the chat got. */
  runLoopPrompt(loop: ChannelLoop, options?: LoopRunOptions): Promise<string> {
    return runLoopPrompt(this, loop, options)
  }

  /** For an event from outside. Gives the answer that the chat got. */
  runWebhookTask(task: WebhookTask, options?: { timeoutMs?: number }): Promise<string> {
    return runWebhookTask(this, task, options)
  }

  /** The agent's slash commands, as far as they are known by now. */
  getDadudCommandsForSession(sessionId: string): AvailableCommand[] {
    return this.bridge.getAvailableCommands?.(sessionId) ?? this.bridge.availableCommands
  }

  /** Platforms call it with each raw event; it writes only when the environment asks for that. */
  logDebugPayload(platform: string, payload: unknown): void {
    writeDebugPayload(platform, this.name, payload)
  }

  private joinBridge() {
    if (this.loopController) this.bridge.registerChannelLoopToolHandler?.(this.channelLoopToolHandler)
    if (!this.registerBridgeEvents) return
    this.bridge.on('toolCall', this.onBridgeToolCall)
    this.bridge.on('permissionRequest', this.onPermissionRequest)
    this.bridge.on('permissionResolved', this.onPermissionResolved)
    this.bridge.on('sessionDied', this.onBridgeSessionDied)
  }

  private detachBridgeEvents() {
    this.bridge.off('toolCall', this.onBridgeToolCall)
    this.bridge.off('permissionRequest', this.onPermissionRequest)
    this.bridge.off('permissionResolved', this.onPermissionResolved)
    this.bridge.off('sessionDied', this.onBridgeSessionDied)
  }

  private readonly onBridgeToolCall = (event: ToolCallEvent) => this.dispatchToolCall(event)

  private readonly onPermissionRequest = (event: PermissionRequestEvent) => {
    this.dispatchPermissionRequest(event).catch((error: unknown) =>
      logChannel(this, `a permission request could not be sent: ${errorLine(error)}`),
    )
  }

  private readonly onBridgeSessionDied = ({ sessionId }: { sessionId: string }) => {
    this.router.handleSessionDied(sessionId)
    this.onSessionDied(sessionId)
  }
}
