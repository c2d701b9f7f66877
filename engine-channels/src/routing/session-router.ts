import { errorText } from '@lumet/core/error-text'
import { rmSync } from 'node:fs'
import type { ChannelBridge, SessionOptions } from '../bridge/channel-bridge'
import type { SessionScope } from '../channel-config'
import type { SessionTarget } from '../envelope'
import { sanitizeLogText } from '../text/sanitize-text'
import { invalidateOperation, type SessionRouteOperation } from './route-operation'
import { RouteTable, type RouteEntry } from './route-table'
import { readRoutesFile, writeRoutesFile, type SavedRoutes } from './routes-file'

const CREATION_ATTEMPTS = 2
const SURVIVED_FAILED_WAITS = 3

/** Without a chat, all chats of the sender are meant. */
type ChatOrSender = Omit<SessionTarget, 'chatId'> & { chatId?: string }

interface RouteRequest {
  key: string
  target: SessionTarget
  cwd: string
}

/**
 * Says which session a chat talks to, and opens it when needed. Opening takes time, in which more messages may come,
 * the chat be cleared, or the session die: whoever asked gets a session that lives and that the chat still leads to,
 * or an error.
 */
export class SessionRouter {
  private readonly routes = new RouteTable()
  private readonly creatingSessions = new Map<string, SessionRouteOperation>()
  private readonly routeTokens = new Map<string, object>()
  /** One set for each opening under way, of sessions that died before their ids were known. */
  private readonly sessionLoadWindows = new Set<Set<string>>()
  private readonly liveSessionIds = new Set<string>()
  private readonly channelScopes = new Map<string, SessionScope>()
  private readonly channelApprovalModes = new Map<string, string>()
  private lifecycleGeneration = 0

  constructor(
    private bridge: ChannelBridge,
    private readonly defaultCwd: string,
    private readonly defaultScope: SessionScope = 'user',
    private readonly persistPath?: string,
  ) {}

  /** Another engine has none of the sessions open: each chat's is loaded when the chat speaks again. */
  setBridge(bridge: ChannelBridge): void {
    this.bridge = bridge
    this.liveSessionIds.clear()
  }

  setChannelScope(channelName: string, scope: SessionScope): void {
    this.channelScopes.set(channelName, scope)
  }

  setChannelApprovalMode(channelName: string, approvalMode: string | undefined): void {
    if (approvalMode) this.channelApprovalModes.set(channelName, approvalMode)
    else this.channelApprovalModes.delete(channelName)
  }

  private routingKey({ channelName, senderId, chatId, threadId }: SessionTarget): string {
    const scope = this.scopeOf(channelName)
    if (scope === 'single') return `${channelName}:__single__`
    if (scope !== 'thread') return `${channelName}:${senderId}:${chatId}`
    // Some platforms number the threads of each chat from one.
    return threadId ? `${channelName}:${chatId}:${threadId}` : `${channelName}:${chatId}`
  }

  /** The session of the chat, live. `routingThreadId` stands for the thread in the choice of the session only. */
  async resolve(chat: SessionTarget, cwd?: string, routingThreadId?: string): Promise<string> {
    const { channelName, senderId, chatId, threadId, isGroup } = chat
    const key = this.routingKey(routingThreadId ? { ...chat, threadId: routingThreadId } : chat)
    const target: SessionTarget = {
      channelName,
      senderId,
      chatId,
      ...(threadId !== undefined && { threadId }),
      ...(isGroup !== undefined && { isGroup }),
    }
    return this.resolveRequest({ key, target, cwd: cwd || this.defaultCwd })
  }

  private async resolveRequest(request: RouteRequest): Promise<string> {
    const { key, target } = request
    const { isGroup } = target
    for (let failedWaits = 0; ;) {
      const routed = this.routes.sessionOf(key)
      if (routed !== undefined && this.liveSessionIds.has(routed)) return this.handOut(routed, isGroup)

      const running = this.creatingSessions.get(key)
      if (!running) {
        const operation = this.startOperation(request, (own) =>
          routed === undefined ? this.createSession(request, own) : this.loadSession(request, routed, own),
        )
        try {
          const sessionId = await operation.promise
          this.requireCurrentResult(key, operation, sessionId)
          return this.handOut(sessionId, isGroup)
        } finally {
          this.endOperation(key, operation)
        }
      }

      let sessionId: string
      try {
        sessionId = await running.promise
      } catch (error) {
        if (running.invalidationError) throw running.invalidationError
        this.endOperation(key, running)
        if (++failedWaits > SURVIVED_FAILED_WAITS) throw error
        continue
      }
      this.requireCurrentResult(key, running, sessionId)
      return this.handOut(sessionId, isGroup)
    }
  }

  getSession(chat: SessionTarget): string | undefined {
    return this.routes.sessionOf(this.routingKey(chat))
  }

  getTarget(sessionId: string): SessionTarget | undefined {
    return this.routes.placeOf(sessionId)?.target
  }

  getAll(): RouteEntry[] {
    return this.routes.entries()
  }

  hasSession(chat: ChatOrSender): boolean {
    if (hasChat(chat)) return this.getSession(chat) !== undefined
    return this.keysOfSender(chat).some((key) => this.routes.sessionOf(key) !== undefined)
  }

  /** The chat begins anew. Gives the sessions that it had. */
  removeSession(chat: ChatOrSender): string[] {
    const keys = hasChat(chat) ? [this.routingKey(chat)] : this.keysOfSender(chat)
    const removed = keys.flatMap((key) => {
      this.invalidateKey(key)
      return this.dropRoute(key) ?? []
    })
    if (removed.length > 0) this.persist()
    return removed
  }

  /** None where all senders share one session. */
  private keysOfSender({ channelName, senderId }: ChatOrSender): string[] {
    if (this.scopeOf(channelName) === 'single') return []
    const opening = [...this.creatingSessions].map(([key, { target }]) => ({ key, target }))
    const own = [...this.routes.entries(), ...opening].filter(
      ({ target }) => target.channelName === channelName && target.senderId === senderId,
    )
    return [...new Set(own.map(({ key }) => key))]
  }

  removeSessionId(sessionId: string): void {
    const keys = this.routes.keysOf(sessionId)
    for (const key of keys) {
      this.invalidateKey(key)
      this.dropRoute(key)
    }
    if (keys.length > 0) this.persist()
    else this.reportDead(sessionId)
  }

  /** Its chat goes on with it, loaded anew, if that can be. */
  handleSessionDied(sessionId: string): void {
    this.liveSessionIds.delete(sessionId)
    this.reportDead(sessionId)
  }

  /** Takes the saved routes over; each chat's session is loaded when the chat speaks again. */
  restoreRoutes(): { restored: number; dropped: number } {
    const saved = readRoutesFile(this.persistPath)
    if (!saved) return { restored: 0, dropped: 0 }
    this.dispose()
    for (const [key, route] of saved.routes) this.routes.set(key, route)
    if (saved.droppedKeys.length > 0) this.persist()
    return { restored: saved.routes.length, dropped: saved.droppedKeys.length }
  }

  /** Takes the saved routes over and loads their sessions at once, one after another. */
  async restoreSessions(): Promise<{ restored: number; failed: number }> {
    this.restoreRoutes()
    const routes = this.getAll()
    let failed = 0
    for (const { key, sessionId, target } of routes) {
      const { cwd } = this.routes.placeOf(sessionId) ?? { cwd: this.defaultCwd }
      await this.resolveRequest({ key, target, cwd }).catch(() => failed++)
    }
    return { restored: routes.length - failed, failed }
  }

  /** One channel's routes, for a copy of its own. */
  exportRoutes(channelName: string): SavedRoutes {
    return Object.fromEntries(
      Object.entries(this.routes.toSaved()).filter(([, { target }]) => target.channelName === channelName),
    )
  }

  /** Takes routes of such a copy back for chats that have none by now. Gives how many. */
  adoptRoutes(routes: SavedRoutes): number {
    const missing = Object.entries(routes).filter(
      ([key]) => this.routes.sessionOf(key) === undefined && !this.creatingSessions.has(key),
    )
    for (const [key, route] of missing) this.routes.set(key, route)
    if (missing.length > 0) this.persist()
    return missing.length
  }

  /** Forgets everything; what is being opened reaches nobody. The file stays. */
  dispose(): void {
    this.lifecycleGeneration++
    for (const operation of this.creatingSessions.values()) invalidateOperation(operation)
    for (const state of [
      this.routes,
      this.creatingSessions,
      this.sessionLoadWindows,
      this.liveSessionIds,
      this.routeTokens,
    ])
      state.clear()
  }

  /** For a clean end: the next start knows no chat. */
  clearAll(): void {
    this.dispose()
    if (!this.persistPath) return
    try {
      rmSync(this.persistPath, { force: true })
    } catch {
      // Then the chats go on where they were.
    }
  }

  private scopeOf(channelName: string): SessionScope {
    return this.channelScopes.get(channelName) ?? this.defaultScope
  }

  private optionsFor(channelName: string): SessionOptions | undefined {
    const approvalMode = this.channelApprovalModes.get(channelName)
    return approvalMode ? { approvalMode } : undefined
  }

  /** Once a chat is known to be a group, it stays one. */
  private handOut(sessionId: string, isGroup: boolean | undefined): string {
    const target = this.getTarget(sessionId)
    if (isGroup && target && !target.isGroup) {
      target.isGroup = true
      this.persist()
    }
    return sessionId
  }

  private startOperation(
    { key, target }: RouteRequest,
    work: (operation: SessionRouteOperation) => Promise<string>,
  ): SessionRouteOperation {
    const routeToken = this.routeTokens.get(key) ?? {}
    this.routeTokens.set(key, routeToken)
    const operation: SessionRouteOperation = {
      target,
      lifecycleGeneration: this.lifecycleGeneration,
      routeToken,
      // Begins after the operation stands in the map.
      promise: Promise.resolve()
        .then(() => work(operation))
        .catch((error: unknown) => {
          this.isCurrent(operation)
          throw operation.invalidationError ?? error
        }),
    }
    this.creatingSessions.set(key, operation)
    return operation
  }

  private endOperation(key: string, operation: SessionRouteOperation) {
    if (this.creatingSessions.get(key) === operation) this.creatingSessions.delete(key)
    if (
      this.routeTokens.get(key) === operation.routeToken &&
      this.routes.sessionOf(key) === undefined &&
      !this.creatingSessions.has(key)
    )
      this.routeTokens.delete(key)
  }

  private isCurrent(operation: SessionRouteOperation): boolean {
    if (operation.lifecycleGeneration !== this.lifecycleGeneration) invalidateOperation(operation)
    return !operation.invalidationError
  }

  /** Throws, and lets the session go, when the operation was overtaken. */
  private requireCurrent(operation: SessionRouteOperation, sessionId: string) {
    if (this.isCurrent(operation)) return
    this.discard(sessionId, operation)
    throw operation.invalidationError!
  }

  private requireCurrentResult(key: string, operation: SessionRouteOperation, sessionId: string) {
    if (this.routeTokens.get(key) !== operation.routeToken || this.routes.sessionOf(key) !== sessionId)
      invalidateOperation(operation)
    this.requireCurrent(operation, sessionId)
  }

  private discard(sessionId: string, operation: SessionRouteOperation) {
    if (this.routes.keysOf(sessionId).length > 0) return
    void (async () => this.bridge.discardSession?.(sessionId, operation))().catch(() => {})
  }

  private invalidateKey(key: string) {
    this.routeTokens.delete(key)
    const operation = this.creatingSessions.get(key)
    if (operation) invalidateOperation(operation)
    this.creatingSessions.delete(key)
  }

  private openLoadWindow(): Set<string> {
    const deadIds = new Set<string>()
    this.sessionLoadWindows.add(deadIds)
    return deadIds
  }

  private reportDead(sessionId: string) {
    for (const deadIds of this.sessionLoadWindows) deadIds.add(sessionId)
  }

  private async createSession(request: RouteRequest, operation: SessionRouteOperation): Promise<string> {
    const deadIds = this.openLoadWindow()
    try {
      const sessionId = await this.createLiveSession(request, operation, deadIds)
      this.route(request, sessionId)
      return sessionId
    } finally {
      this.sessionLoadWindows.delete(deadIds)
    }
  }

  private async createLiveSession(
    { key, target, cwd }: RouteRequest,
    operation: SessionRouteOperation,
    deadIds: Set<string>,
  ): Promise<string> {
    let sessionId = 'unknown'
    for (let attempt = 1; attempt <= CREATION_ATTEMPTS; attempt++) {
      sessionId = await this.bridge.newSession(cwd, this.optionsFor(target.channelName), operation)
      this.requireCurrent(operation, sessionId)
      if (!isSessionId(sessionId)) throw new Error('Invalid session ID from bridge')
      if (!deadIds.delete(sessionId)) return sessionId
    }
    throw new Error(
      `Session ${sessionId} died before routing completed (${CREATION_ATTEMPTS}/${CREATION_ATTEMPTS} attempts, key ${key})`,
    )
  }

  /** Goes on with a saved session, or with a new one when that is gone. */
  private async loadSession(
    request: RouteRequest,
    savedId: string,
    operation: SessionRouteOperation,
  ): Promise<string> {
    const { key, target } = request
    const { cwd, target: savedTarget } = this.routes.placeOf(savedId) ?? request
    const deadIds = this.openLoadWindow()
    try {
      let loadedId: string
      try {
        loadedId = await this.bridge.loadSession(savedId, cwd, this.optionsFor(target.channelName), operation)
        if (this.routes.sessionOf(key) !== savedId) invalidateOperation(operation)
        this.requireCurrent(operation, loadedId)
        if (!isSessionId(loadedId) || deadIds.delete(loadedId))
          throw new Error('Invalid or dead restored session ID')
      } catch (error) {
        if (operation.invalidationError) throw operation.invalidationError
        return await this.replaceSession(request, savedId, operation, deadIds, error)
      }
      if (loadedId !== savedId) {
        this.dropRoute(key)
        this.routes.set(key, { sessionId: loadedId, target: savedTarget, cwd })
        this.persist()
      }
      this.liveSessionIds.add(loadedId)
      return loadedId
    } finally {
      this.sessionLoadWindows.delete(deadIds)
    }
  }

  private async replaceSession(
    request: RouteRequest,
    savedId: string,
    operation: SessionRouteOperation,
    deadIds: Set<string>,
    loadError: unknown,
  ): Promise<string> {
    const { key } = request
    try {
      const sessionId = await this.createLiveSession(request, operation, deadIds)
      this.dropRoute(key)
      this.route(request, sessionId)
      log(
        `Replaced unavailable session ${logId(savedId)} for key ${logKey(key)} after load failed: ${logReason(loadError)}`,
      )
      return sessionId
    } catch (error) {
      if (!operation.invalidationError)
        log(
          `Failed to load session ${logId(savedId)} for key ${logKey(key)} (${logReason(loadError)}) and failed to create a replacement (${logReason(error)})`,
        )
      throw error
    }
  }

  private route({ key, target, cwd }: RouteRequest, sessionId: string) {
    this.routes.set(key, { sessionId, target, cwd })
    this.liveSessionIds.add(sessionId)
    this.persist()
  }

  /** Gives the session that the chat had. */
  private dropRoute(key: string): string | undefined {
    const sessionId = this.routes.remove(key)
    if (sessionId !== undefined) this.liveSessionIds.delete(sessionId)
    return sessionId
  }

  private persist() {
    if (this.persistPath) writeRoutesFile(this.persistPath, this.routes.toSaved())
  }
}

function hasChat(chat: ChatOrSender): chat is SessionTarget {
  return chat.chatId !== undefined
}

function isSessionId(value: unknown): value is string {
  return typeof value === 'string' && value !== ''
}

const logId = (sessionId: string) => sanitizeLogText(sessionId, 128)
const logKey = (key: string) => sanitizeLogText(key, 256)
const logReason = (error: unknown) => sanitizeLogText(errorText(error), 512)

function log(text: string) {
  console.error(`[SessionRouter] ${text}`)
}
