/*
 * Plays the engine for a channel under test. Calls from the channel are noted in public lists, and
 * `answer` decides what a prompt returns, so a test can steer a turn and afterwards see what was
 * asked, cancelled or opened.
 */
import { EventEmitter } from 'node:events'
import type {
  AvailableCommand,
  BridgeEvents,
  ChannelBridge,
  PermissionResponse,
  PromptOptions,
  SessionOptions,
} from '../bridge/channel-bridge'

export interface AskedPrompt extends PromptOptions {
  sessionId: string
  text: string
}

/** An engine whose answers a test gives. `emit` reports what an engine would while it works. */
export class ScriptedBridge extends EventEmitter<BridgeEvents> implements ChannelBridge {
  isConnected = true
  availableCommands: AvailableCommand[] = []
  /** All that was asked, oldest first. */
  readonly prompts: AskedPrompt[] = []
  readonly cancelled: string[] = []
  readonly permissionAnswers: { requestId: string; response: PermissionResponse }[] = []
  readonly openedSessions: { sessionId: string; cwd: string; options?: SessionOptions }[] = []

  /** `answer` may take its time, report pieces with `emit` and throw. */
  constructor(
    public answer: (asked: AskedPrompt) => string | Promise<string> = ({ text }) => `Answer to ${text}`,
  ) {
    super()
  }

  async start(): Promise<void> {}

  stop(): void {
    this.isConnected = false
  }

  async newSession(cwd: string, options?: SessionOptions): Promise<string> {
    // Loaded sessions count too: after one `loadSession`, the first new session is "session-2".
    const sessionId = `session-${this.openedSessions.length + 1}`
    this.openedSessions.push({ sessionId, cwd, options })
    return sessionId
  }

  async loadSession(sessionId: string, cwd: string, options?: SessionOptions): Promise<string> {
    this.openedSessions.push({ sessionId, cwd, options })
    return sessionId
  }

  async prompt(sessionId: string, text: string, options: PromptOptions = {}): Promise<string> {
    const asked = { sessionId, text, ...options }
    // Noted before the answer is sought, so a test can wait for a prompt that is still unanswered.
    this.prompts.push(asked)
    return this.answer(asked)
  }

  async cancelSession(sessionId: string): Promise<void> {
    // Only noted: a pending `answer` goes on. A test that wants it to end must replace this
    // method.
    this.cancelled.push(sessionId)
  }

  respondToPermission(requestId: string, response: PermissionResponse): boolean {
    this.permissionAnswers.push({ requestId, response })
    return true
  }
}
