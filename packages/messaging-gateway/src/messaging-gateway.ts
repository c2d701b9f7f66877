/*
 * Carries traffic between messaging chats and the sessions of one workspace, in both directions. A
 * chat's messages and button presses come in through its adapter and go to the commands, the
 * router or the plan buttons. Session events go out through the renderer to the chats bound to
 * that session, or are held while the platform is not connected. The binding store ties the two
 * directions together: lookups by chat or by session go through it, and a change in it prunes the
 * state kept for chats. Adapters may be registered before or after the start, but they receive
 * input only once the gateway has started.
 */
import { waitAtMost } from '@lumet/core/time-limit'
import type { MessagingPlatform } from '@lumet/shared/protocol/messaging-types'
import type { SessionEvent } from '@lumet/shared/protocol/session-events'
import { rm } from 'node:fs/promises'
import { BindingStore, type StoredBinding } from './bindings/binding-store'
import { Commands } from './commands/commands'
import { MOVES, type ButtonPress, type IncomingMessage, type MessagingAdapter } from './messaging-adapter'
import { createConsoleLogger, type MessagingLogger } from './messaging-logger'
import type { MessagingSessions } from './messaging-sessions'
import type { PairingConsumer } from './pairing/pairing-codes'
import { PlanButtons } from './plans/plan-buttons'
import { PlanTokens } from './plans/plan-tokens'
import { HeldEvents } from './rendering/held-events'
import { OpenBubbles } from './rendering/open-bubbles'
import { OpenQuestions } from './rendering/open-questions'
import { Renderer } from './rendering/renderer'
import { pointToApp } from './rendering/shown-files'
import { TurnQuestions } from './rendering/turn-questions'
import { sendKept, UnsentAnswers, type ForgetAnswer } from './rendering/unsent-answers'
import { Router } from './router'

/** A platform that can't be reached must not hold up the app's end. */
const GOODBYE_MS = 3000

/**
 * Sent after the message has been routed, while its session still has open requests.
 */
const WAITS_FOR_ANSWER =
  '⏸ The agent first needs an answer to its request above. It reads your message after that.'

/**
 * The stores for bindings, bubbles, unsent answers, open questions and plan buttons share
 * storageDir, while legacyStorageDir goes to the binding store alone. Without a logger, a console
 * logger is used.
 */
export interface MessagingGatewayOptions {
  sessions: MessagingSessions
  workspaceId: string
  logger?: MessagingLogger
  storageDir: string
  legacyStorageDir?: string
  onBindingChanged?: () => void
  pairingConsumer?: PairingConsumer
}

/** Joins the chats of one workspace to its sessions, whatever platforms they are on. */
export class MessagingGateway {
  readonly bindings: BindingStore
  readonly openBubbles: OpenBubbles
  private readonly unsentAnswers: UnsentAnswers
  private readonly sessions: MessagingSessions
  private readonly workspaceId: string
  private readonly log: MessagingLogger
  private readonly commands: Commands
  private readonly router: Router
  private readonly renderer: Renderer
  private readonly planButtons: PlanButtons
  /**
   * Holds at most one adapter per platform. An entry only means registered, so code that needs a
   * live line also asks isConnected().
   */
  private readonly adapters = new Map<MessagingPlatform, MessagingAdapter>()
  /** The ends of those that were unregistered: the next one's account may still be in use until then. */
  private readonly endings = new Map<MessagingPlatform, Promise<void>>()
  private readonly heldEvents: HeldEvents
  private readonly openQuestions: OpenQuestions
  private readonly turnQuestions = new TurnQuestions()
  /** By chat: a move under way. What is written behind it is meant for the new session. */
  private readonly moves = new Map<string, Promise<void>>()
  /**
   * Decides whether registerAdapter connects the handlers at once or leaves that to start().
   */
  private started = false

  constructor(options: MessagingGatewayOptions) {
    const { sessions, workspaceId, storageDir, legacyStorageDir, onBindingChanged, pairingConsumer } = options
    const logger = options.logger ?? createConsoleLogger('MessagingGateway')
    this.sessions = sessions
    this.workspaceId = workspaceId
    this.log = logger.child({ component: 'gateway', workspaceId })
    const logOf = (component: string) => this.log.child({ component })
    this.bindings = new BindingStore(storageDir, legacyStorageDir, logOf('binding-store'))
    // The callback uses fields that are assigned further down, so no binding may change before the
    // constructor has finished. onBindingChanged comes last and therefore runs after the gateway's
    // own state has been brought in line.
    this.bindings.onChange(() => {
      this.renderer.keepOnly(this.bindings.getAll())
      this.unsentAnswers.keepOnly(this.bindings.getAll())
      this.openQuestions.keepOnly(this.bindings.getAll())
      for (const adapter of this.adapters.values())
        if (adapter.isConnected()) void this.openBubbles.removeLost(adapter, this.bindings.getAll())
      for (const binding of this.bindings.getAll()) this.goOnWithAnswer(binding)
      onBindingChanged?.()
    })
    this.commands = new Commands(sessions, this.bindings, workspaceId, pairingConsumer, logOf('commands'))
    this.router = new Router(sessions, this.commands, workspaceId, logOf('router'))
    this.openBubbles = new OpenBubbles(storageDir)
    this.unsentAnswers = new UnsentAnswers(storageDir)
    this.heldEvents = new HeldEvents(this.unsentAnswers)
    this.openQuestions = new OpenQuestions(storageDir)
    const planTokens = new PlanTokens()
    // Looks the adapter up at each call, so the plan buttons get the present one even after a
    // replacement.
    const findAdapter = (platform: MessagingPlatform) => this.adapters.get(platform)
    this.planButtons = new PlanButtons(sessions, this.bindings, planTokens, findAdapter, storageDir, this.log)
    this.renderer = new Renderer(planTokens, this.openBubbles, this.unsentAnswers, sessions)
  }

  /** Takes the place of the platform's present adapter, which is destroyed. */
  registerAdapter(adapter: MessagingAdapter): void {
    const { platform } = adapter
    const replaced = this.adapters.get(platform)
    // Registering the same adapter again must not destroy it. A replaced one is destroyed in the
    // background: the new adapter takes its place without waiting, and a failure is only logged.
    if (replaced && replaced !== adapter) {
      replaced.destroy().catch((error: unknown) => {
        const meta = { event: 'adapter_replace_destroy_failed', platform, error }
        this.log.warn('failed to destroy existing adapter during replacement', meta)
      })
    }
    this.adapters.set(platform, adapter)
    if (this.started) this.wire(adapter)
  }

  /** Completes when the platform's adapter has ended, whoever asked for that. */
  async unregisterAdapter(platform: MessagingPlatform): Promise<void> {
    // The entry goes before the adapter ends, so new events no longer find it. A second call
    // during the ending finds no adapter but still waits, because the promise stays in endings. A
    // platform that never had an adapter returns at once.
    const adapter = this.adapters.get(platform)
    this.adapters.delete(platform)
    if (adapter) this.endings.set(platform, this.end(adapter))
    await this.endings.get(platform)
  }

  /**
   * Logs a failure instead of passing it on, so those who wait on the stored promise never see a
   * rejection.
   */
  private async end(adapter: MessagingAdapter): Promise<void> {
    const { platform } = adapter
    try {
      await adapter.destroy()
      this.log.info('adapter unregistered', { event: 'adapter_unregistered', platform })
    } catch (error) {
      this.log.error('failed to destroy adapter', { event: 'adapter_destroy_failed', platform, error })
    }
  }

  hasConnectedAdapter(platform: MessagingPlatform): boolean {
    return this.adapters.get(platform)?.isConnected() ?? false
  }

  start(): void {
    // A second call would otherwise attach the handlers to each adapter again.
    if (this.started) return
    this.started = true
    for (const adapter of this.adapters.values()) this.wire(adapter)
    this.log.info('gateway started', { event: 'gateway_started' })
  }

  async stop(): Promise<void> {
    if (!this.started) return
    this.started = false
    // Has to come before the map is cleared: answerFromFormer sends through sendLate, which looks
    // the adapter up there.
    for (const { binding, text } of this.openQuestions.interrupt()) this.answerFromFormer(binding, text)
    const adapters = [...this.adapters.values()]
    // From here on, session events find no adapter, while the goodbye works from the copied list.
    // A later start() has only those adapters that are registered anew.
    this.adapters.clear()
    // The adapters are destroyed only after this, as the goodbye still needs their connections.
    // After 3000 ms the stop goes on even if a platform has not replied.
    await waitAtMost(this.sayGoodbye(adapters), GOODBYE_MS)
    this.unsentAnswers.end()
    for (const adapter of adapters) {
      const { platform } = adapter
      // Caught for each adapter, so that one failure does not keep the next from being destroyed.
      try {
        await adapter.destroy()
        this.log.info('adapter stopped', { event: 'adapter_stopped', platform })
      } catch (error) {
        this.log.error('failed to stop adapter', { event: 'adapter_stop_failed', platform, error })
      }
    }
  }

  private async sayGoodbye(adapters: MessagingAdapter[]): Promise<void> {
    for (const adapter of adapters.filter((each) => each.isConnected())) {
      const bindings = this.bindings.getAll().filter(({ platform }) => platform === adapter.platform)
      // Platforms take their turn one by one, the chats of one platform go together. allSettled
      // keeps a chat that fails from cutting off the others.
      await Promise.allSettled(bindings.map((binding) => this.renderer.interrupt(binding, adapter)))
    }
    await this.renderer.settled()
  }

  /** Writes the event into every chat that is bound to its session. */
  onSessionEvent(pushed: SessionEvent): void {
    // Changes a copy, so the event that the caller passed in keeps its text.
    const event = pushed.type === 'text_complete' ? { ...pushed, text: pointToApp(pushed.text) } : pushed
    const { sessionId } = event
    // Must precede the lookup by session below, which already uses the new id.
    if (event.type === 'session_id_changed') {
      this.bindings.renameSession(event.previousId, sessionId)
      this.planButtons.renameSession(event.previousId, sessionId)
    }
    if (event.type === 'info' && event.statusType === 'compaction_complete') {
      this.planButtons.finishCompactAccept(sessionId).catch((error: unknown) => {
        this.log.warn('failed to answer in the chat', { event: 'reply_failed', sessionId, error })
      })
    }
    for (const binding of this.bindings.findBySession(sessionId)) {
      const named = this.turnQuestions.name(event, binding)
      if (this.hasConnectedAdapter(binding.platform)) this.render(named, binding)
      else this.heldEvents.add(named, binding)
    }
    // Comes after the loop, so the names given there rest on the events before this one.
    this.turnQuestions.follow(event)
    for (const { binding, text } of this.openQuestions.follow(event)) this.answerFromFormer(binding, text)
    // Stays last, since the loop above must still find the chats under the old id. For a session
    // "s1" the bindings then carry "s1 (deleted)".
    if (event.type === 'session_deleted') {
      // No session ever has such an id. A new one may take the old id, and these chats have no part in it.
      this.bindings.renameSession(sessionId, `${sessionId} (deleted)`)
    }
  }

  private render(event: SessionEvent, binding: StoredBinding): void {
    const { id: bindingId, platform, channelId } = binding
    const adapter = this.adapters.get(platform)
    // Without a registered adapter the event is dropped here. Callers that want it kept must hold
    // it beforehand, as onSessionEvent does.
    if (!adapter) return
    // Not awaited, so a slow chat does not hold up the others. This catch is the only place where
    // a failure surfaces.
    this.renderer.handle(event, binding, adapter).catch((error: unknown) => {
      const meta = {
        event: 'renderer_failed',
        sessionId: event.sessionId,
        bindingId,
        platform,
        channelId,
        error,
      }
      this.log.error('renderer failed to emit event to chat', meta)
    })
  }

  /** A chat that has come back before its session is done would miss what was answered until then. */
  private goOnWithAnswer(binding: StoredBinding): void {
    const { sessionId, platform } = binding
    // Runs for all bindings at each change, so a chat that the renderer already follows must be
    // left out or it would get the text twice.
    if (!this.hasConnectedAdapter(platform) || this.renderer.isFollowing(binding)) return
    const text = this.openQuestions.getAnswer(binding)
    const ids = { messageId: binding.id, timestamp: Date.now() }
    if (text) this.render({ type: 'text_complete', sessionId, text, ...ids }, binding)
  }

  /** For a chat that has moved on since it asked. */
  private answerFromFormer({ sessionId, platform, channelId }: StoredBinding, text: string): void {
    const binding = this.bindings.findByChannel(platform, channelId)
    // A chat that is back on the session that was asked gets its answer through the ordinary
    // events.
    if (!binding || binding.sessionId === sessionId) return
    const name = this.sessions.findSession(this.workspaceId, sessionId)?.name
    // A session named Docs gives 'From "Docs":', a blank line and the text. One without a name, or
    // no longer found, gives "From the former session:".
    const marked = `From ${name ? `"${name}"` : 'the former session'}:\n\n${text}`
    // Recorded as unsent before the sending starts, and the returned function goes along to settle
    // that record.
    this.sendLate(marked, binding, this.unsentAnswers.add(binding, marked))
  }

  /** After a start and while a line is cut, sessions may be done before the platform can be reached. */
  holdEvents(platform: MessagingPlatform): void {
    this.heldEvents.start(platform)
  }

  /** Once the platform is connected, or nobody waits for it any more. */
  releaseEvents(platform: MessagingPlatform): void {
    // Old answers go out first, then the held events in the order they are handed over, and last
    // the requests that are still open.
    this.sendOldAnswers(platform)
    for (const { event, binding, forget } of this.heldEvents.take(platform)) {
      // The chat may have been unbound while its events were held, so it is looked up again. The
      // event is still rendered with the binding it was held for.
      if (this.bindings.findByChannel(platform, binding.channelId)) this.render(event, binding)
      // From here on the renderer knows whether it has arrived.
      forget?.()
    }
    if (!this.hasConnectedAdapter(platform)) return
    // An earlier connection may have ended before it could ask.
    for (const binding of this.bindings.getAll()) {
      if (binding.enabled && binding.platform === platform) this.showOpenRequests(binding)
    }
  }

  private sendOldAnswers(platform: MessagingPlatform): void {
    if (!this.hasConnectedAdapter(platform)) return
    for (const { channelId, text, forget } of this.unsentAnswers.takeOld(platform)) {
      // Kept answers are stored by chat, so they go to whatever binding the chat has now. An
      // unbound chat's answer is given up.
      const binding = this.bindings.findByChannel(platform, channelId)
      if (binding) this.sendLate(text, binding, forget)
      else forget()
    }
  }

  private sendLate(text: string, binding: StoredBinding, forget: ForgetAnswer): void {
    const { platform, channelId } = binding
    const adapter = this.adapters.get(platform)
    // Passes true because no attempt was made, unlike the plain forget() for a chat that is no
    // longer bound.
    if (!adapter?.isConnected()) return forget(true)
    sendKept(adapter, [forget], () => this.renderer.sendLate(text, binding, adapter)).catch(
      (error: unknown) => {
        const meta = { event: 'old_answer_failed', platform, channelId, error }
        this.log.error('an old answer was refused', meta)
      },
    )
  }

  private wire(adapter: MessagingAdapter): void {
    const { platform, capabilities } = adapter
    // The second callback lets the adapter ask whether a chat is bound. It reads the store at each
    // call, so the reply follows later changes.
    adapter.onMessage(
      (message) => this.receive(adapter, message),
      (channelId) => this.bindings.findByChannel(platform, channelId) !== undefined,
    )
    adapter.onButtonPress((press) => this.press(adapter, press))
    this.log.info('adapter registered', { event: 'adapter_registered', platform, capabilities })
  }

  private receive(adapter: MessagingAdapter, message: IncomingMessage): Promise<void> {
    const chat = `${adapter.platform}:${message.channelId}`
    // Reads the move under way before this message's own is stored, otherwise a move would wait
    // for itself. Messages that are no moves leave no entry and hold nothing up.
    const handled = this.handle(adapter, message, this.moves.get(chat))
    if (!MOVES.test(message.text)) return handled
    // Swallows the error only for the messages waiting behind the move. The caller still gets it
    // through handled.
    const move = handled
      .catch(() => {})
      .finally(() => {
        // A second move replaces the entry of the first. When the first ends, it sees a different
        // promise and leaves the entry alone.
        if (this.moves.get(chat) === move) this.moves.delete(chat)
      })
    this.moves.set(chat, move)
    return handled
  }

  private async handle(
    adapter: MessagingAdapter,
    message: IncomingMessage,
    move: Promise<void> | undefined,
  ): Promise<void> {
    // Awaits only if there is a move. Even awaiting undefined would put off the lookup below and
    // let other code run in between.
    if (move) await move
    const { platform, channelId } = message
    // At once: a command that came in one piece with the message may already move the chat.
    const before = this.bindings.findByChannel(platform, channelId)
    try {
      if (await this.commands.handleCommand(adapter, message)) {
        const binding = this.bindings.findByChannel(platform, channelId)
        // A command that leaves the chat on the same binding shows no requests again.
        if (binding && binding.id !== before?.id) this.showOpenRequests(binding)
        return
      }
      // Noted before routing, so that an answer arriving while route() still runs already finds
      // its question.
      if (before) this.openQuestions.add(before)
      // Gets the binding from the time of arrival, so the message reaches that session even if the
      // chat has moved in the meantime.
      await this.router.route(adapter, message, before)
      // A "yes" in words answers no request, and who wrote it would wait for the agent as the agent does for them.
      if (before && this.sessions.listOpenRequests(before.sessionId).length > 0)
        await adapter.sendText(channelId, WAITS_FOR_ANSWER)
    } finally {
      // By now the session has copies of its own.
      for (const { localPath } of message.attachments ?? [])
        if (localPath) await rm(localPath, { force: true })
    }
  }

  private async press(adapter: MessagingAdapter, press: ButtonPress): Promise<void> {
    // "perm:allow:r1" gives the kind "perm", the action "allow" and the request "r1". A session id
    // is cut off after the prefix instead, so "bind:a:b" keeps "a:b" whole. Other kinds do
    // nothing.
    const [kind, first = '', second = ''] = press.buttonId.split(':')
    if (kind === 'bind') await this.pressBind(adapter, press, press.buttonId.slice('bind:'.length))
    if (kind === 'perm') await this.pressPermission(adapter, press, first, second)
    if (kind === 'plan') await this.planButtons.press(adapter, press, first, second)
  }

  private async pressBind(adapter: MessagingAdapter, press: ButtonPress, sessionId: string): Promise<void> {
    const { platform, channelId, senderId, messageId } = press
    const { workspaceId } = this
    const bound = this.bindings.findByChannel(platform, channelId)
    // A press binds only a chat that is bound already. From any other chat it is passed to the
    // commands as a message with empty text.
    if (!bound) {
      const message = { platform, channelId, messageId, senderId, text: '', timestamp: Date.now() }
      return this.commands.handle(adapter, message)
    }
    const session = this.sessions.findSession(workspaceId, sessionId)
    if (!session) return void (await adapter.sendText(channelId, 'Session not found.'))
    const { channelName } = bound
    // Takes the channel name over from the former binding, since a button press carries none.
    const binding = this.bindings.bind({
      workspaceId,
      sessionId: session.id,
      platform,
      channelId,
      channelName,
    })
    await adapter.sendText(channelId, `Bound to "${session.name || session.id}"`)
    this.showOpenRequests(binding)
  }

  /** A chat that comes to a session whose agent waits for an answer would write into a silence. */
  private showOpenRequests(binding: StoredBinding): void {
    const { sessionId } = binding
    // Replays the open requests as if they had just been raised, through the same path as live
    // events, but to this chat alone.
    for (const request of this.sessions.listOpenRequests(sessionId)) {
      this.render({ type: 'permission_request', sessionId, request }, binding)
    }
  }

  private async pressPermission(
    adapter: MessagingAdapter,
    { platform, channelId, messageId, buttonId }: ButtonPress,
    action: string,
    requestId: string,
  ): Promise<void> {
    // Goes by the capability: where an adapter has no inline buttons, a press decides nothing and
    // the chat is pointed to the desktop app.
    if (!adapter.capabilities.inlineButtons) {
      const meta = { event: 'whatsapp_permission_button_ignored', channelId, buttonId }
      this.log.warn('ignored chat-side permission interaction for WhatsApp', meta)
      const text = '⏸ Permission required. Approve it in the desktop app to continue.'
      return void (await adapter.sendText(channelId, text))
    }
    const binding = this.bindings.findByChannel(platform, channelId)
    // Ends without a reply if the request id is empty, the chat is unbound or its approvals are
    // not set to the chat.
    if (!requestId || binding?.config.approvalChannel !== 'chat') return
    // Only the exact word "allow" permits; any other action counts as a denial.
    const isAllowed = action === 'allow'
    // The chat may have moved on since it was asked.
    const isTaken = [binding.sessionId, ...this.openQuestions.findSessions(platform, channelId)].some(
      (sessionId) => this.sessions.answerPermission(sessionId, requestId, isAllowed),
    )
    // The chat's present session was asked first, and the search ended at the first session that
    // took the answer. The buttons go in either case, so a request that is over can't be pressed
    // again.
    await adapter.clearButtons?.(channelId, messageId)
    const given = isAllowed ? '✅ Allowed' : '❌ Denied'
    await adapter.sendText(channelId, isTaken ? given : '⚠️ This request no longer waits for an answer.')
  }
}
