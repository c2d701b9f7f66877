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

/** Tells what the agent does, from the events of all sessions together. */
export class PetActivity {
  readonly #onState: (state: PetState) => void
  #isWorking = false
  #isAwaiting = false
  #flash: keyof typeof FLASH_MS | undefined
  #silence: ReturnType<typeof setTimeout> | undefined
  #flashEnd: ReturnType<typeof setTimeout> | undefined

  constructor(onState: (state: PetState) => void) {
    this.#onState = onState
  }

  take({ type }: Pick<SessionEvent, 'type'>): void {
    if (type === 'permission_request') this.#isAwaiting = true
    else if (type === 'complete') this.#end('jumping')
    else if (type === 'error' || type === 'interrupted') this.#end('failed')
    else if (SIGNS_OF_WORK.has(type)) {
      this.#isAwaiting = false
      this.#isWorking = true
      clearTimeout(this.#silence)
      this.#silence = setTimeout(() => {
        this.#isWorking = false
        this.#tell()
      }, SILENCE_MS)
    } else return
    this.#tell()
  }

  stop(): void {
    clearTimeout(this.#silence)
    clearTimeout(this.#flashEnd)
  }

  #end(flash: keyof typeof FLASH_MS): void {
    this.stop()
    this.#isAwaiting = false
    this.#isWorking = false
    this.#flash = flash
    this.#flashEnd = setTimeout(() => {
      this.#flash = undefined
      this.#tell()
    }, FLASH_MS[flash])
  }

  #tell(): void {
    const lasting = this.#isAwaiting ? 'waiting' : this.#isWorking ? 'running' : 'idle'
    this.#onState(this.#flash ?? lasting)
  }
}
