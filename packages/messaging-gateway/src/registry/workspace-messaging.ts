/*
 * Brings the platform connections of one workspace up and down, tracks their status and retries
 * them after failures. Each connect, takedown and stop raises a counter per platform; slow steps
 * and timers compare it with the number they noted and give up when it has moved on. Status
 * changes go through setRuntime, which merges the patch, has the gateway hold or release events,
 * and reports the result. A Telegram connect knows its outcome when it ends, whereas WhatsApp only
 * starts a worker there and learns the rest from adapter events, which also trigger the restart
 * after a crash.
 */
import { errorText } from '@lumet/core/error-text'
import type { CredentialManager } from '@lumet/shared/credentials/credential-manager'
import type { CredentialId } from '@lumet/shared/credentials/credential-types'
import type { MessagingConfig } from '@lumet/shared/protocol/contracts/messaging'
import type {
  MessagingPlatform,
  MessagingPlatformRuntimeInfo,
  WhatsAppUiEvent,
} from '@lumet/shared/protocol/messaging-types'
import { readdirSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { MessagingGateway } from '../messaging-gateway'
import type { MessagingLogger } from '../messaging-logger'
import type { MessagingSessions } from '../messaging-sessions'
import type { PairingConsumer } from '../pairing/pairing-codes'
import { WhatsAppAdapter } from '../whatsapp/whatsapp-adapter'
import type { PairingMode } from '../whatsapp/worker-protocol'
import { ConfigStore, isPlatformConfigured } from './config-store'

/**
 * Also the test for platform names that callers pass in, and the list that updateConfig and stop
 * go through.
 */
export const PLATFORMS: readonly MessagingPlatform[] = ['telegram', 'whatsapp']

/**
 * Waits double from 2 s to 4, 8, 16 and so on up to 256 s; the next would be 512 s and is cut to
 * 300 s, where it stays.
 */
const FIRST_PAUSE_MS = 2000
const LONGEST_PAUSE_MS = 5 * 60_000
/** Trying such a token again leads nowhere. */
const REFUSED_TOKEN = /\b40[14]: /

type Runtime = MessagingPlatformRuntimeInfo
/**
 * The two omitted fields are filled in by setRuntime itself.
 */
type RuntimePatch = Partial<Omit<Runtime, 'platform' | 'updatedAt'>>

/**
 * The undefined values count: spread over the old status they clear identity and lastError, while
 * a missing key would keep the old value.
 */
const OFF: RuntimePatch = {
  configured: false,
  connected: false,
  state: 'disconnected',
  identity: undefined,
  lastError: undefined,
}
/**
 * Has no identity key, so an account already known stays in the status during a reconnect.
 */
const CONNECTING: RuntimePatch = {
  configured: true,
  connected: false,
  state: 'connecting',
  lastError: undefined,
}

export interface WhatsAppWorkerOptions {
  workerEntry: string
  nodeBin?: string
  pairingMode?: PairingMode
}

export interface WorkspaceMessagingOptions {
  workspaceId: string
  sessions: MessagingSessions
  credentials: Pick<CredentialManager, 'get' | 'set' | 'delete' | 'isReadable'>
  /**
   * Shared by the settings, the gateway's storage, the WhatsApp login and the adapters' files of
   * open messages.
   */
  folder: string
  legacyFolder?: string
  log: MessagingLogger
  /** Without it, WhatsApp can't be used. */
  whatsapp?: WhatsAppWorkerOptions
  telegramApiRoot?: string
  pairingConsumer: PairingConsumer
  onBindingChanged: () => void
  onStatus: (platform: MessagingPlatform, status: Runtime) => void
  onWhatsAppEvent: (event: WhatsAppUiEvent) => void
}

/** The messaging of one workspace: its settings, its gateway, and the connection to each platform. */
export class WorkspaceMessaging {
  readonly gateway: MessagingGateway
  readonly config: ConfigStore
  botUsername: string | undefined
  private readonly runtime: Record<MessagingPlatform, Runtime>
  /**
   * Kept as a pair, because an adapter must be silenced before it is replaced, or its late events
   * would overwrite the status of the next one.
   */
  private whatsapp: { adapter: WhatsAppAdapter; stopListening: () => void } | undefined
  /**
   * Lives on the object, since each restart makes a new adapter and the pause has to outlast it.
   */
  private pauseAfterCrash = FIRST_PAUSE_MS
  /** Counts what the user wanted of each platform, so that a slow connect can't undo a later disconnect. */
  private readonly wishes: Record<MessagingPlatform, number> = { telegram: 0, whatsapp: 0 }

  constructor(private readonly options: WorkspaceMessagingOptions) {
    const { workspaceId, sessions, folder, legacyFolder, log, pairingConsumer, onBindingChanged } = options
    this.config = new ConfigStore(folder, legacyFolder, log.child({ component: 'config-store' }))
    this.gateway = new MessagingGateway({
      sessions,
      workspaceId,
      logger: log,
      storageDir: folder,
      legacyStorageDir: legacyFolder,
      onBindingChanged,
      pairingConsumer,
    })
    // Takes configured from the saved settings, so that getConfig is right about it even before
    // resume() has run.
    const create = (platform: MessagingPlatform): Runtime => ({
      platform,
      configured: isPlatformConfigured(this.config.get(), platform),
      connected: false,
      state: 'disconnected',
      updatedAt: Date.now(),
    })
    this.runtime = { telegram: create('telegram'), whatsapp: create('whatsapp') }
  }

  getConfig(): MessagingConfig & { runtime: Record<MessagingPlatform, Runtime> } {
    const { telegram, whatsapp } = this.runtime
    // Copies, so that a caller can't change the live status through the result.
    return { ...this.config.get(), runtime: { telegram: { ...telegram }, whatsapp: { ...whatsapp } } }
  }

  /** Connects in the background what was connected when the app ended. */
  resume(pause = FIRST_PAUSE_MS): void {
    const { workspaceId, log } = this.options
    // Settings that can't be read don't count as switched off; the whole resume is tried again.
    // The wait goes by Telegram's counter, so a Telegram connect or a stop() in the meantime
    // cancels it.
    if (!this.config.isReadable()) {
      this.tryLater((longer) => this.resume(longer), pause)
      return
    }
    const config = this.config.get()
    if (!config.enabled) return
    this.gateway.start()
    log.info('gateway started for workspace', { event: 'gateway_started', workspaceId })
    if (isPlatformConfigured(config, 'telegram')) {
      // Set before the connect gets going, so that the gateway holds events from now on.
      this.setRuntime('telegram', CONNECTING)
      void this.resumeTelegram()
    }
    if (!isPlatformConfigured(config, 'whatsapp')) return
    // Without login files a restore could only end in a request to link. The state replaces the
    // one in CONNECTING, and setRuntime holds no events for it.
    if (!this.hasWhatsAppLogin()) {
      const lastError = 'WhatsApp needs to be linked again.'
      this.setRuntime('whatsapp', { ...CONNECTING, state: 'reconnect_required', lastError })
      return
    }
    this.resumeWhatsApp()
  }

  private resumeWhatsApp(): void {
    const { workspaceId, log } = this.options
    // Not awaited, so the error must be caught here. Nothing is retried at this point; a restart
    // comes from takeWhatsAppEvent when the worker has crashed.
    this.connectWhatsApp('restore').catch((error: unknown) => {
      const meta = { event: 'whatsapp_restore_failed', workspaceId, error }
      log.error('background WhatsApp restore failed', meta)
    })
  }

  /** Ends what the new settings no longer want; connecting is up to the user. */
  async updateConfig(changes: Partial<MessagingConfig>): Promise<void> {
    const config = this.config.update(changes)
    for (const platform of PLATFORMS) {
      // Runs for a platform that was already off too, and then reports it as off once more.
      if (!isPlatformConfigured(config, platform)) await this.takeDown(platform)
    }
  }

  async connectTelegramWith(token: string): Promise<void> {
    // Stored first, because connectTelegram reads the token back from the credentials. If the
    // connect then fails, token and settings stay, and the caller gets the error.
    await this.options.credentials.set(this.tokenId, { value: token })
    this.config.update({ enabled: true, platforms: { telegram: { enabled: true } } })
    this.setRuntime('telegram', CONNECTING)
    await this.connectTelegram()
  }

  async usesTelegramToken(token: string): Promise<boolean> {
    // A token left over from a platform that is switched off doesn't count as in use.
    if (!isPlatformConfigured(this.config.get(), 'telegram')) return false
    const stored = await this.options.credentials.get(this.tokenId).catch(() => null)
    return stored?.value === token
  }

  /** A computer that has just woken up often has no network yet. */
  private async resumeTelegram(pause = FIRST_PAUSE_MS): Promise<void> {
    try {
      await this.connectTelegram()
    } catch (error) {
      // The connect has logged and shown why it failed.
      if (REFUSED_TOKEN.test(errorText(error))) return
      // Reached for errors whose text has no "401: " or "404: ", such as credentials out of reach.
      this.tryLater((longer) => void this.resumeTelegram(longer), pause)
    }
  }

  /** Unless the user wants something else by then, or the app ends. */
  private tryLater(
    work: (longerPause: number) => void,
    pause: number,
    platform: MessagingPlatform = 'telegram',
  ): void {
    // Noted now and compared when the timer fires. If a connect failed as number 3 and the user
    // then disconnects, the counter stands at 4 and the timer does nothing.
    const wish = this.wishes[platform]
    const again = () => {
      if (wish === this.wishes[platform]) work(Math.min(pause * 2, LONGEST_PAUSE_MS))
    }
    // The timer alone doesn't keep the process alive.
    setTimeout(again, pause).unref()
  }

  private async connectTelegram(): Promise<void> {
    const { workspaceId, credentials, folder, log, telegramApiRoot: apiRoot } = this.options
    // Raised before the first await, so that an older attempt finds itself overtaken at its next
    // check.
    const wish = ++this.wishes.telegram
    const fail = (lastError: string) =>
      this.setRuntime('telegram', { configured: true, connected: false, state: 'error', lastError })
    // A failed read looks like an absent token here; isReadable() below tells them apart.
    const stored = await credentials.get(this.tokenId).catch(() => null)
    if (wish !== this.wishes.telegram) return
    if (!stored?.value) {
      const isMissing = await credentials.isReadable()
      if (wish !== this.wishes.telegram) return
      fail(isMissing ? 'Telegram token is missing.' : "The stored token can't be read now.")
      // A retry would find the token just as missing, so this ends without a throw. The throw
      // below is what makes resumeTelegram try again.
      if (isMissing) return
      throw new Error('The credentials are out of reach')
    }
    // First, since two polls for one bot end each other.
    await this.gateway.unregisterAdapter('telegram')
    // Its library is large, and few have a bot.
    const { TelegramAdapter } = await import('../telegram/telegram-adapter')
    // Nothing is awaited between this check and registerAdapter, so an overtaken attempt can't put
    // its adapter in place of a newer one.
    if (wish !== this.wishes.telegram) return
    const adapter = new TelegramAdapter()
    try {
      // Needed on each connect, as resume() leaves the gateway unstarted while messaging is
      // switched off.
      this.gateway.start()
      this.gateway.registerAdapter(adapter)
      const logger = log.child({ component: 'telegram-adapter', workspaceId, platform: 'telegram' })
      const identity = await adapter.initialize({
        token: stored.value,
        apiRoot,
        logger,
        openUpdatesPath: join(folder, 'open-updates.json'),
        onStopped: (reason) => {
          // A replaced adapter that stops late must not mark the new connection as failed.
          if (wish === this.wishes.telegram) fail(reason)
        },
      })
      if (wish !== this.wishes.telegram) return
      this.botUsername = identity
      const connected = {
        configured: true,
        connected: true,
        state: 'connected',
        lastError: undefined,
      } as const
      this.setRuntime('telegram', { ...connected, identity })
      void this.gateway.openBubbles.endOld(adapter)
    } catch (error) {
      log.error('failed to connect Telegram', { event: 'telegram_connect_failed', workspaceId, error })
      // The gateway unregisters by platform, so an overtaken attempt that cleaned up here would
      // remove the newer adapter.
      if (wish === this.wishes.telegram) {
        await this.gateway.unregisterAdapter('telegram')
        fail(errorText(error))
      }
      throw error
    }
  }

  /**
   * Returning means that the worker has started, not that the account is linked: that comes later
   * as a 'connected' event.
   */
  async connectWhatsApp(reason: 'restore' | 'user_connect'): Promise<void> {
    const { workspaceId, whatsapp: worker, folder, log } = this.options
    // Thrown before counter and status change, so a server without a worker keeps its status.
    if (!worker) throw new Error('WhatsApp support is not configured on this server')
    const wish = ++this.wishes.whatsapp
    this.setRuntime('whatsapp', CONNECTING)
    // Silenced before it is unregistered, so that its shutdown can't alter the status or pass for
    // a crash.
    this.whatsapp?.stopListening()
    this.whatsapp = undefined
    // First, since two programs with one login end each other.
    await this.gateway.unregisterAdapter('whatsapp')
    if (wish !== this.wishes.whatsapp) return
    const adapter = new WhatsAppAdapter()
    // Subscribed before initialize(), so that events sent during the start aren't missed.
    const stopListening = adapter.onEvent((event) => this.takeWhatsAppEvent(event, adapter))
    this.whatsapp = { adapter, stopListening }
    // Only an explicit false turns it off; a missing setting gives true, and a user's connect
    // saves that value below.
    const selfChatMode = this.config.get().platforms.whatsapp?.selfChatMode !== false
    try {
      this.gateway.start()
      this.gateway.registerAdapter(adapter)
      await adapter.initialize({
        ...worker,
        pairingMode: worker.pairingMode ?? 'code',
        authStateDir: this.whatsAppLoginFolder,
        openMessagesPath: join(folder, 'open-whatsapp-messages.json'),
        selfChatMode,
        logger: log,
      })
    } catch (error) {
      const lastError = errorText(error)
      if (wish === this.wishes.whatsapp) {
        this.setRuntime('whatsapp', { configured: true, connected: false, state: 'error', lastError })
      }
      throw error
    }
    if (wish !== this.wishes.whatsapp) return
    // Saved only after a successful start, so a failed first attempt leaves the settings alone. A
    // restore already comes from saved settings.
    if (reason === 'user_connect') {
      this.config.update({ enabled: true, platforms: { whatsapp: { enabled: true, selfChatMode } } })
    }
    log.info('WhatsApp adapter started', { event: 'whatsapp_adapter_started', workspaceId, reason })
  }

  /** The code comes as an event. */
  requestWhatsAppCode(phoneNumber: string): void {
    if (!this.whatsapp) throw new Error('WhatsApp not started — call startWhatsAppConnect first')
    const digits = phoneNumber.replace(/\D/g, '')
    // Counts digits only: "+12 34-567" becomes "1234567", which has 7 and is refused.
    if (digits.length < 8) throw new Error('Phone number looks too short')
    this.whatsapp.adapter.requestPairingCode(digits)
  }

  /** Keeps the WhatsApp login, so that the next connect links without a scan. */
  async disconnect(platform: MessagingPlatform): Promise<void> {
    const { platforms } = this.config.get()
    // Messaging as a whole stays enabled while another platform is on. With both on, ending
    // Telegram keeps it enabled; ending WhatsApp afterwards switches it off.
    const isOtherOn = PLATFORMS.some((other) => other !== platform && platforms[other]?.enabled === true)
    // Saved before the connection ends, so that a failing takedown doesn't bring the platform back
    // at the next resume.
    this.config.update({ enabled: isOtherOn, platforms: { [platform]: { enabled: false } } })
    await this.takeDown(platform)
    if (platform === 'telegram') await this.options.credentials.delete(this.tokenId).catch(() => {})
  }

  async stop(): Promise<void> {
    // Cancels waiting retries and makes running connects give up. The settings stay untouched, so
    // resume() can connect again at the next start.
    for (const platform of PLATFORMS) this.wishes[platform]++
    this.whatsapp?.stopListening()
    this.whatsapp = undefined
    await this.gateway.stop()
  }

  private async takeDown(platform: MessagingPlatform): Promise<void> {
    // Must precede the await, or a connect under way could register its adapter again after the
    // takedown.
    this.wishes[platform]++
    if (platform === 'whatsapp') {
      this.whatsapp?.stopListening()
      this.whatsapp = undefined
    } else {
      this.botUsername = undefined
    }
    await this.gateway.unregisterAdapter(platform)
    // OFF makes setRuntime neither hold nor release, so events held while connecting have to be
    // let go here.
    this.gateway.releaseEvents(platform)
    this.setRuntime(platform, OFF)
  }

  private takeWhatsAppEvent(event: WhatsAppUiEvent, adapter: WhatsAppAdapter): void {
    this.options.onWhatsAppEvent(event)
    const patch = toRuntimePatch(event, adapter.isConnected())
    // The defaults come first, so only a patch that says connected: true shows the line as up.
    if (patch) this.setRuntime('whatsapp', { configured: true, connected: false, ...patch })
    // A restart makes sense only with a login; without one the user has to link again.
    if (!adapter.hasCrashed() || !this.hasWhatsAppLogin()) return
    // The worker has crashed, and who writes from a phone can't connect again.
    const resume = (longerPause: number) => {
      this.pauseAfterCrash = longerPause
      this.resumeWhatsApp()
    }
    // If one crash brings several events, each sets a timer, but the first to fire raises the
    // counter in connectWhatsApp and so cancels the others.
    this.tryLater(resume, this.pauseAfterCrash, 'whatsapp')
  }

  private setRuntime(platform: MessagingPlatform, patch: RuntimePatch): void {
    this.runtime[platform] = { ...this.runtime[platform], ...patch, platform, updatedAt: Date.now() }
    // Goes by the patch, not the merged status: a patch for a lost line must say configured: true,
    // or nothing is held.
    if (patch.connected) this.gateway.releaseEvents(platform)
    // Whoever asked waits for the answer until the line is back. Another account may be linked anew.
    else if (patch.configured && patch.state !== 'reconnect_required') this.gateway.holdEvents(platform)
    this.options.onStatus(platform, { ...this.runtime[platform] })
  }

  private get tokenId(): CredentialId {
    return { type: 'messaging_bearer', workspaceId: this.options.workspaceId, name: 'telegram' }
  }

  private get whatsAppLoginFolder(): string {
    return getWhatsAppLoginFolder(this.options.folder)
  }

  private hasWhatsAppLogin(): boolean {
    try {
      // A folder that is empty or has only dot files counts as no login, and so does a missing
      // one, since readdirSync throws.
      return readdirSync(this.whatsAppLoginFolder).some((name) => !name.startsWith('.'))
    } catch {
      return false
    }
  }
}

/**
 * Undefined leaves the status as it is. The caller adds configured and connected, so only the
 * 'connected' case sets the latter.
 */
function toRuntimePatch(event: WhatsAppUiEvent, isConnected: boolean): RuntimePatch | undefined {
  switch (event.type) {
    case 'qr':
      return { state: 'reconnect_required', lastError: 'QR scan required' }
    case 'connected':
      return {
        connected: true,
        state: 'connected',
        identity: event.name ?? event.jid,
        lastError: undefined,
      }
    case 'disconnected': {
      // After a logout the account must be linked anew and no events are held; after a mere drop
      // they wait for the line.
      const state = event.loggedOut ? 'reconnect_required' : 'disconnected'
      return { state, identity: undefined, lastError: event.reason }
    }
    case 'unavailable':
      return { state: 'error', identity: undefined, lastError: event.message }
    case 'error':
      // An error on a line that is still up isn't shown as an outage.
      return isConnected ? undefined : { state: 'error', lastError: event.message }
    case 'pairing_code':
      return undefined
  }
}

function getWhatsAppLoginFolder(messagingFolder: string): string {
  return join(messagingFolder, 'whatsapp-auth')
}

/**
 * Needs no open workspace, only the folder. The connection must have ended before.
 */
export async function forgetWhatsAppLogin(
  messagingFolder: string,
  workspaceId: string,
  log: MessagingLogger,
): Promise<void> {
  const authDir = getWhatsAppLoginFolder(messagingFolder)
  try {
    // With force a missing folder is no error. Other failures are logged and rethrown, so that the
    // caller doesn't take the login for forgotten.
    await rm(authDir, { recursive: true, force: true })
    log.info('forgot WhatsApp auth state', { event: 'whatsapp_auth_forgotten', workspaceId, authDir })
  } catch (error) {
    const meta = { event: 'whatsapp_auth_forget_failed', workspaceId, authDir, error }
    log.error('failed to forget WhatsApp auth state', meta)
    throw error
  }
}
