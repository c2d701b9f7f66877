/*
 * Keeps one messaging object per workspace in a map and passes calls on to it. Calls that need
 * settings or a connection go through open(), which creates the entry when absent; those about
 * bindings, disconnecting and session events look in the map and leave an unknown workspace alone.
 * Session events flow in to the gateways, while binding changes, platform status and WhatsApp
 * events flow out through push to the workspace concerned. One pairing code manager serves all
 * workspaces, so each call to it carries the workspace id.
 */
import { getWorkspaceByNameOrId } from '@lumet/shared/config/workspaces/workspace-registry'
import type { CredentialManager } from '@lumet/shared/credentials/credential-manager'
import { MESSAGING, type MessagingConfig } from '@lumet/shared/protocol/contracts/messaging'
import type { MessagingBinding, MessagingPlatform } from '@lumet/shared/protocol/messaging-types'
import type { EventSink, PushTarget } from '@lumet/shared/protocol/rpc-contracts'
import type { SessionEvent } from '@lumet/shared/protocol/session-events'
import type { StoredBinding } from '../bindings/binding-store'
import { createConsoleLogger, type MessagingLogger } from '../messaging-logger'
import type { MessagingSessions } from '../messaging-sessions'
import { PairingCodeManager } from '../pairing/pairing-codes'
import { testTelegramToken, type TokenTestResult } from '../telegram/bot-token'
import {
  forgetWhatsAppLogin,
  PLATFORMS,
  WorkspaceMessaging,
  type WhatsAppWorkerOptions,
} from './workspace-messaging'

export interface MessagingRegistryOptions {
  sessions: MessagingSessions
  credentials: Pick<CredentialManager, 'get' | 'set' | 'delete' | 'isReadable'>
  /**
   * Must give the same folder each time for a workspace: forgetPlatform asks for it again to find
   * the login that the connection kept there.
   */
  getMessagingDir: (workspaceId: string) => string
  /** Where the files once stood. */
  getLegacyMessagingDir?: (workspaceId: string) => string | undefined
  logger?: MessagingLogger
  whatsapp?: WhatsAppWorkerOptions
  /** Where the Telegram Bot API is served; the public one when absent. */
  telegramApiRoot?: string
  /** To the windows. */
  push: EventSink
}

/** The one way into messaging for the rest of the server: knows the messaging of each workspace. */
export class MessagingRegistry {
  /**
   * An entry means only that open() has built the object, not that anything is connected.
   */
  private readonly workspaces = new Map<string, WorkspaceMessaging>()
  private readonly pairing = new PairingCodeManager()
  private readonly log: MessagingLogger

  constructor(private readonly options: MessagingRegistryOptions) {
    this.log = (options.logger ?? createConsoleLogger('MessagingRegistry')).child({ component: 'registry' })
  }

  /**
   * Ids already in the map are skipped, so a duplicate id or a second call doesn't resume twice. A
   * workspace that getConfig, say, has opened before is skipped as well, so this belongs ahead of
   * the other calls.
   */
  initializeWorkspaces(workspaceIds: string[]): void {
    for (const workspaceId of workspaceIds) {
      if (this.workspaces.has(workspaceId)) continue
      // One try per workspace, so that a failure doesn't keep the rest from starting. Connects
      // that fail later, in the background, don't arrive here.
      try {
        this.open(workspaceId).resume()
      } catch (error) {
        const meta = { event: 'workspace_init_failed', workspaceId, error }
        this.log.error('failed to initialize workspace', meta)
      }
    }
  }

  async removeWorkspace(workspaceId: string): Promise<void> {
    const workspace = this.workspaces.get(workspaceId)
    // Leaves the map before the wait for stop(), so that session events no longer reach a
    // workspace that is shutting down.
    this.workspaces.delete(workspaceId)
    this.pairing.clearWorkspace(workspaceId)
    await workspace?.stop()
  }

  async stopAll(): Promise<void> {
    // Copied first, as clear() would leave nothing to stop. allSettled then waits for each
    // workspace, even when one of them fails to stop.
    const workspaces = [...this.workspaces.values()]
    this.workspaces.clear()
    await Promise.allSettled(workspaces.map((workspace) => workspace.stop()))
  }

  getConfig(workspaceId: string) {
    return this.open(workspaceId).getConfig()
  }

  updateConfig(workspaceId: string, config: Partial<MessagingConfig>): Promise<void> {
    return this.open(workspaceId).updateConfig(config)
  }

  testTelegramToken(token: string): Promise<TokenTestResult> {
    return testTelegramToken(token, this.options.telegramApiRoot)
  }

  /**
   * Tests the token, then looks for it in the other open workspaces, and only then stores it and
   * connects: a throw at either check leaves settings and credentials as they were.
   */
  async saveTelegramToken(workspaceId: string, token: string): Promise<void> {
    const result = await this.testTelegramToken(token)
    if (!result.success) throw new Error(result.error)
    for (const [id, other] of this.workspaces) {
      // The workspace itself is passed over, so saving its own token again just reconnects it.
      if (id === workspaceId || !(await other.usesTelegramToken(token.trim()))) continue
      // Each would take the other's messages, until one of them hears nothing any more.
      const name = getWorkspaceByNameOrId(id)?.name ?? id
      throw new Error(
        `The workspace "${name}" uses this bot already. Disconnect it there first, or create another bot.`,
      )
    }
    await this.open(workspaceId).connectTelegramWith(token.trim())
  }

  async disconnectPlatform(workspaceId: string, platform: MessagingPlatform): Promise<void> {
    if (!PLATFORMS.includes(platform)) return
    this.pairing.clearWorkspace(workspaceId)
    await this.workspaces.get(workspaceId)?.disconnect(platform)
  }

  /** Also forgets the login, so that the account must be linked anew. */
  async forgetPlatform(workspaceId: string, platform: MessagingPlatform): Promise<void> {
    // Comes first, so that the login folder isn't removed under an adapter still using it.
    // Telegram needs nothing more, since its disconnect deletes the stored token.
    await this.disconnectPlatform(workspaceId, platform)
    if (platform !== 'whatsapp') return
    await forgetWhatsAppLogin(this.options.getMessagingDir(workspaceId), workspaceId, this.log)
  }

  getBindings(workspaceId: string): MessagingBinding[] {
    return this.workspaces.get(workspaceId)?.gateway.bindings.getAll().map(toBindingInfo) ?? []
  }

  generatePairingCode(
    workspaceId: string,
    sessionId: string,
    platform: MessagingPlatform,
  ): { code: string; expiresAt: number; botUsername?: string } {
    if (!PLATFORMS.includes(platform)) throw new Error(`Unknown messaging platform: ${platform}`)
    // Opening connects nothing, so a workspace first seen here fails the next check and no code is
    // issued.
    const { gateway, botUsername } = this.open(workspaceId)
    if (!gateway.hasConnectedAdapter(platform)) {
      throw new Error(`${platform.charAt(0).toUpperCase()}${platform.slice(1)} is not connected`)
    }
    const issued = this.pairing.generate(workspaceId, sessionId, platform)
    const { expiresAt } = issued
    // Leaves out the code itself, which therefore stays out of the log.
    const ids = { workspaceId, sessionId, platform, expiresAt }
    this.log.info('pairing code generated', { event: 'pairing_generated', ...ids })
    // The bot's name is known only after a Telegram connect; without it the spread adds no key at
    // all.
    return { ...issued, ...(platform === 'telegram' && botUsername && { botUsername }) }
  }

  /** Gives the number removed. */
  unbindSession(workspaceId: string, sessionId: string, platform?: MessagingPlatform): number {
    return this.workspaces.get(workspaceId)?.gateway.bindings.unbindSession(sessionId, platform) ?? 0
  }

  unbindBinding(workspaceId: string, bindingId: string): boolean {
    return this.workspaces.get(workspaceId)?.gateway.bindings.unbindById(bindingId) ?? false
  }

  startWhatsAppConnect(workspaceId: string): Promise<void> {
    return this.open(workspaceId).connectWhatsApp('user_connect')
  }

  submitWhatsAppPhone(workspaceId: string, phoneNumber: string): void {
    // Looked up rather than opened, since a new workspace would have no adapter to ask for a code.
    const workspace = this.workspaces.get(workspaceId)
    if (!workspace) throw new Error('WhatsApp not started — call startWhatsAppConnect first')
    workspace.requestWhatsAppCode(phoneNumber)
  }

  /** Events also go to single clients, as copies, or again for a page that was reloaded: chats need none of these. */
  onSessionEvent(target: PushTarget, event: SessionEvent): void {
    if (target.to === 'workspace') this.workspaces.get(target.workspaceId)?.gateway.onSessionEvent(event)
    if (target.to !== 'all') return
    for (const { gateway } of this.workspaces.values()) gateway.onSessionEvent(event)
  }

  /** Starts nothing. */
  private open(workspaceId: string): WorkspaceMessaging {
    const known = this.workspaces.get(workspaceId)
    if (known) return known
    const { options, pairing } = this
    const { sessions, credentials, whatsapp, telegramApiRoot, push } = options
    const target: PushTarget = { to: 'workspace', workspaceId }
    const workspace = new WorkspaceMessaging({
      workspaceId,
      sessions,
      credentials,
      folder: options.getMessagingDir(workspaceId),
      legacyFolder: options.getLegacyMessagingDir?.(workspaceId),
      log: this.log.child({ workspaceId }),
      whatsapp,
      telegramApiRoot,
      pairingConsumer: {
        // The workspace id is fixed here, so a gateway can only redeem codes under its own
        // workspace.
        canConsume: (platform, senderId) => pairing.canConsume(workspaceId, platform, senderId),
        consume: (platform, code) => pairing.consume(workspaceId, platform, code),
      },
      onBindingChanged: () => push(MESSAGING.onMessagingBindingChanged, target, workspaceId),
      onStatus: (platform, status) =>
        push(MESSAGING.onMessagingPlatformStatus, target, workspaceId, platform, status),
      onWhatsAppEvent: (event) => push(MESSAGING.onWhatsAppEvent, target, { workspaceId, event }),
    })
    // Stored only once the constructor has succeeded: after a throw the next call starts afresh
    // instead of finding a half-built entry.
    this.workspaces.set(workspaceId, workspace)
    return workspace
  }
}

/**
 * Drops config by naming it. A field added to StoredBinding goes out to callers unless it is taken
 * out here too.
 */
function toBindingInfo({ config: _config, ...binding }: StoredBinding): MessagingBinding {
  return binding
}
