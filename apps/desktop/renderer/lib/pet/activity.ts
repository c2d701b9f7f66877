/*
 * Boils session events down to one pet state and hands it to a callback. `take` files each session
 * as waiting or working, or ends it with a short flash, and `#tell` derives the state from that.
 * Timers call `#tell` as well, so the state can fall back without an event, and `stop` has to
 * clear them when the owner is done.
 */
import type { SessionEvent } from '@lumet/shared/protocol/session-events'
import type { PetState } from './animation'

const FLASH_MS = { jumping: 1300, failed: 2600 }
/** For a turn that ends without a word. */
const SILENCE_MS = 10_000

const SIGNS_OF_WORK = new Set<string>([
  'text_delta',
  'text_complete',
  'tool_result',
  'status',
  'task_progress',
])

/** Tells what the agent does, over all sessions: one that waits for the user counts more than one that works. */
export class PetActivity {
  readonly #onState: (state: PetState) => void
  readonly #waiting = new Set<string>()
  /** By session, the timer that ends its work when nothing more comes. */
  readonly #working = new Map<string, ReturnType<typeof setTimeout>>()
  #flash: keyof typeof FLASH_MS | undefined
  #flashEnd: ReturnType<typeof setTimeout> | undefined

  constructor(onState: (state: PetState) => void) {
    this.#onState = onState
  }

  take({ type, sessionId }: Pick<SessionEvent, 'type' | 'sessionId'>): void {
    if (type === 'permission_request') this.#waiting.add(sessionId)
    else if (type === 'complete') this.#end(sessionId, 'jumping')
    else if (type === 'error' || type === 'interrupted') this.#end(sessionId, 'failed')
    else if (type === 'session_deleted') this.#forget(sessionId)
    else if (SIGNS_OF_WORK.has(type)) {
      // Clears the former timer, so that silence counts from the latest sign, and ends the
      // waiting, because the session has gone on.
      this.#forget(sessionId)
      const silence = setTimeout(() => {
        this.#working.delete(sessionId)
        this.#tell()
      }, SILENCE_MS)
      this.#working.set(sessionId, silence)
    } else return
    this.#tell()
  }

  stop(): void {
    for (const silence of this.#working.values()) clearTimeout(silence)
    clearTimeout(this.#flashEnd)
  }

  #forget(sessionId: string): void {
    this.#waiting.delete(sessionId)
    clearTimeout(this.#working.get(sessionId))
    this.#working.delete(sessionId)
  }

  #end(sessionId: string, flash: keyof typeof FLASH_MS): void {
    this.#forget(sessionId)
    // All sessions share one flash. Without this, the timer of an earlier flash would cut the new
    // one short.
    clearTimeout(this.#flashEnd)
    this.#flash = flash
    this.#flashEnd = setTimeout(() => {
      this.#flash = undefined
      this.#tell()
    }, FLASH_MS[flash])
  }

  #tell(): void {
    const lasting = this.#waiting.size > 0 ? 'waiting' : this.#working.size > 0 ? 'running' : 'idle'
    // A flash covers even a waiting session: one that completes while another waits shows
    // `jumping` for 1300 ms, then `waiting`.
    this.#onState(this.#flash ?? lasting)
  }
}
