/*
 * Runs a voice server beside the app and gives its pages the address. A random token, made once
 * per object, and the origin of the app's pages limit who may use it. The address exists only
 * after start has succeeded, and the setting is asked again at each request for it.
 */
import type { VoiceServer } from '@lumet/server-core/voice/voice-server'
import { getVoiceEnabled } from '@lumet/shared/config/app-settings'
import { randomBytes } from 'node:crypto'
import type { Shell } from '../shell/shell-types'
import { mainLog } from './logs/main-log'

/** Turns what the app's windows record into text. Without it the app works as before. */
export class Dictation {
  readonly #shell: Shell
  readonly #token = randomBytes(32).toString('hex')
  #server: VoiceServer | undefined

  constructor(shell: Shell) {
    this.#shell = shell
  }

  async start(): Promise<void> {
    try {
      // The imports stand inside the try as well, so a module that fails to load is logged like a
      // server that fails to start, and start does not reject.
      const [{ startVoiceServer }, { resolveDesktopVoiceConfig }] = await Promise.all([
        import('@lumet/server-core/voice/voice-server'),
        import('@lumet/server-core/voice/voice-config'),
      ])
      this.#server = await startVoiceServer({
        token: this.#token,
        resolveConfig: () => resolveDesktopVoiceConfig(),
        allowedOrigins: [this.#shell.pageOrigin()],
        isEnabled: getVoiceEnabled,
        logger: mainLog,
      })
      this.#shell.allowMicrophone(getVoiceEnabled())
    } catch (error) {
      mainLog.error('Failed to start voice stream server:', error)
    }
  }

  /** With its token; null while there is no dictation. */
  getStreamUrl(): string | null {
    return this.#server && getVoiceEnabled() ? `${this.#server.url}?token=${this.#token}` : null
  }

  /**
   * Gives undefined when no server was started, which a caller can await just the same.
   */
  stop(): Promise<void> | undefined {
    return this.#server?.close()
  }
}
