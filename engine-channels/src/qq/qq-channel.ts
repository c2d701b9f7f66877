import { ChannelBase } from '../base/channel-base'
import type { ChannelOptions } from '../base/channel-options'
import { isTerminalTaskLifecycleType, type TaskLifecycleEvent } from '../base/task-lifecycle'
import { untilReached } from '../base/until-reached'
import type { ChannelBridge, ToolCallEvent } from '../bridge/channel-bridge'
import type { ChannelEnvelope } from '../envelope'
import { SessionRouter } from '../routing/session-router'
import { nameQuestion } from '../turns/name-question'
import { AccessToken } from './access-token'
import { AnswerStream } from './answer-stream'
import {
  getCredsFilePath,
  getQQFile,
  loadCredentials,
  saveCredentials,
  type QQCredentials,
} from './credentials'
import { deliver } from './delivery'
import { Gateway } from './gateway'
import { QQInbound } from './inbound'
import { defaultInstructions } from './instructions'
import { fetchAccessToken, fetchGatewayUrl } from './open-api'
import { checkGroupPolicy, completeConfig, MAX_BUFFER_LENGTH, type QQConfig } from './qq-config'
import { qrCodeLogin } from './qr-login'
import { RoutesBackup } from './routes-backup'
import { RoutingState } from './routing-state'
import { ScheduledTexts } from './scheduled-texts'

const C2C_MESSAGE = 1 << 12
const GROUP_AT_MESSAGE = 1 << 25
const GROUP_MESSAGE = 1 << 26

/** One QQ bot: direct chats, and groups in which it is mentioned or that it may read whole. */
export class QQChannel extends ChannelBase<QQConfig> {
  override readonly commandsNeedMention = true
  private isOpen = false
  private credentials: QQCredentials | undefined
  private readonly log = logFor(this.name)
  private readonly state = new RoutingState(getQQFile(this.name, '-state.json'), this.log)
  private readonly routesBackup = new RoutesBackup(
    this.name,
    getQQFile(this.name, '-sessions-backup.json'),
    this.log,
  )
  private readonly token: AccessToken
  private readonly gateway: Gateway
  private readonly inbound: QQInbound
  private readonly answers: AnswerStream
  private readonly scheduledTexts: ScheduledTexts

  constructor(name: string, given: QQConfig, bridge: ChannelBridge, options: ChannelOptions = {}) {
    const log = logFor(name)
    const config = completeConfig(given, log)
    super(name, config, bridge, {
      ...options,
      router: options.router ?? createRouter(name, config, bridge),
      registerBridgeEvents: options.registerBridgeEvents ?? !options.router,
    })
    if (config.sessionScope) this.router.setChannelScope(name, config.sessionScope)

    const send = (chatId: string, text: string, question?: ChannelEnvelope) =>
      this.sendMessage(chatId, nameQuestion(this, question, text))
    const flushLength = config.bufferFlushLength ?? MAX_BUFFER_LENGTH
    this.token = new AccessToken(
      async () => fetchAccessToken(config, await this.findCredentials()),
      log,
      () => this.gateway.restart(),
    )
    this.gateway = new Gateway({
      intents: C2C_MESSAGE | GROUP_AT_MESSAGE | (config.groupAllPolicy ? GROUP_MESSAGE : 0),
      maxReconnectAttempts: config.maxReconnectAttempts ?? 0,
      maxGwRetries: config.maxGwRetries ?? 5,
      fetchToken: () => this.token.fetch(),
      findGateway: async () => {
        const accessToken = this.token.value
        return { accessToken, url: await fetchGatewayUrl(config, accessToken) }
      },
      onReady: () => {
        const count = this.router.getAll().filter(({ target }) => target.channelName === name).length
        log(`Ready (${count} sessions)`)
        checkGroupPolicy(config, log)
      },
      onEvent: (type, data) => {
        this.logDebugPayload('QQ', { type, data })
        this.inbound.handle(type, data)
      },
      log,
    })
    this.answers = new AnswerStream({ send, flushLength, maxRetries: config.maxFlushRetries ?? 3, log })
    this.scheduledTexts = new ScheduledTexts({
      send,
      flushLength,
      findChat: (sessionId) => this.router.getTarget(sessionId)?.chatId,
      isReady: () => this.gateway.isReady,
      isAnswering: (sessionId) => this.activePrompts.has(sessionId) || this.answers.has(sessionId),
      log,
    })
    this.inbound = new QQInbound({
      channelName: name,
      config,
      state: this.state,
      deliver: (envelope) => this.handleInbound(envelope),
      apologize: (envelope) => this.apologize(envelope),
      dropGroup: (groupId) => this.dropGroup(groupId),
      log,
    })
    this.attachCronHandler()
  }

  async connect(): Promise<void> {
    this.config.instructions ||= defaultInstructions(this.config.allowMention !== false)
    this.isOpen = true
    this.state.open()
    this.routesBackup.restore(this.router)
    await this.gateway.connect()
  }

  disconnect(): void {
    this.isOpen = false
    this.gateway.disconnect()
    this.token.stop()
    this.inbound.clear()
    this.scheduledTexts.clear()
    this.answers.dropAll()
    this.state.close()
    this.routesBackup.save(this.router)
  }

  override setBridge(bridge: ChannelBridge): void {
    this.detachCronHandler()
    super.setBridge(bridge)
    this.attachCronHandler()
  }

  async sendMessage(chatId: string, text: string): Promise<void> {
    const { config, state, token, log } = this
    const options = {
      config,
      state,
      token,
      isDisposed: () => !this.isOpen,
      isInFlow: () => this.scheduledTexts.isInFlow,
      log,
    }
    await untilReached(() => deliver(options, chatId, text))
  }

  /** Of what was not meant for the bot, nobody waits for an answer. */
  override apologize(envelope: ChannelEnvelope): void {
    if (envelope.isMentioned) super.apologize(envelope)
  }

  override onResponseChunk(chatId: string, chunk: string, sessionId: string): void {
    if (this.config.blockStreaming === 'on') return
    this.answers.push(chatId, sessionId, chunk, this.activePrompts.get(sessionId)?.envelope)
  }

  override onToolCall(_chatId: string, { sessionId }: ToolCallEvent): void {
    this.answers.flushBeforeTool(sessionId)
  }

  override onResponseBoundary(_chatId: string, sessionId: string): void {
    this.answers.drop(sessionId)
  }

  override async onResponseComplete(chatId: string, text: string, sessionId: string): Promise<void> {
    const rest = this.answers.finish(sessionId, text)
    if (rest !== '') await super.onResponseComplete(chatId, rest, sessionId)
  }

  override onTaskLifecycle({ type, sessionId }: TaskLifecycleEvent): void {
    // Nobody wants the rest of an answer that was stopped.
    if (type === 'cancelled') this.answers.drop(sessionId)
    else if (isTerminalTaskLifecycleType(type)) this.answers.end(sessionId)
  }

  override onSessionDied(sessionId: string): void {
    this.answers.drop(sessionId)
    super.onSessionDied(sessionId)
  }

  /** For a host that runs scheduled flows: what their sessions say meanwhile is sent to their chats. */
  runCronFlow<T>(flow: () => Promise<T>): Promise<T> {
    return this.scheduledTexts.run(flow)
  }

  private attachCronHandler() {
    if (this.config['cron-msg-experimental'])
      this.bridge.on('textChunk', this.scheduledTexts.handleCronTextChunk)
  }

  private detachCronHandler() {
    this.bridge.off('textChunk', this.scheduledTexts.handleCronTextChunk)
  }

  private dropGroup(groupId: string): string {
    const sessionIds = this.answers.dropChat(groupId)
    const flows = this.scheduledTexts.dropSessions(sessionIds)
    if (this.config.sessionScope !== 'single') for (const id of sessionIds) this.onSessionDied(id)
    return `${sessionIds.length} stream(s) and ${flows} cron buffer(s)`
  }

  /** Those of the settings, or of the file, or of a bot that the user binds now. */
  private async findCredentials(): Promise<QQCredentials> {
    const { appID: appId, appSecret, bindingRoot } = this.config
    if (appId && appSecret) return { appId, appSecret }
    const file = getCredsFilePath(this.name)
    this.credentials ??= loadCredentials(file)
    if (!this.credentials) {
      this.log('No credentials, scan QR code with QQ...')
      this.credentials = await qrCodeLogin(bindingRoot)
      saveCredentials(file, this.credentials)
    }
    return this.credentials
  }
}

function logFor(name: string) {
  return (text: string) => console.error(`[QQ:${name}] ${text}`)
}

function createRouter(name: string, { cwd, sessionScope }: QQConfig, bridge: ChannelBridge): SessionRouter {
  const path = getQQFile(name, '-sessions.json')
  const router = new SessionRouter(bridge, cwd, sessionScope, path)
  router.restoreRoutes()
  return router
}
