import { failAfter } from '@lumet/core/time-limit'
import type { Shell } from '../shell/shell-types'
import { mainLog } from './logs/main-log'

/** A step that hangs must not keep the app from ending. */
const STEP_LIMIT_MS = 10_000

interface ExitStep {
  name: string
  run: () => unknown
}

/** Ends the app in order, however often and by whomever it is asked. */
export class AppExit {
  readonly #shell: Shell
  readonly #steps: ExitStep[] = []
  #ending: Promise<void> | undefined

  constructor(shell: Shell) {
    this.#shell = shell
  }

  /** Steps run one after another, in the order in which they were added. */
  addStep(name: string, run: () => unknown): void {
    this.#steps.push({ name, run })
  }

  quit = (): void => void this.#end(() => this.#shell.quit())

  relaunch = (): void => void this.#end(() => this.#shell.relaunch())

  #end(leave: () => void): Promise<void> {
    return (this.#ending ??= this.#runSteps().then(leave))
  }

  async #runSteps(): Promise<void> {
    for (const { name, run } of this.#steps) {
      try {
        const late = () => new Error(`It took longer than ${STEP_LIMIT_MS} ms`)
        await failAfter(Promise.resolve(run()), STEP_LIMIT_MS, late)
      } catch (error) {
        mainLog.error(`Failed to ${name}:`, error)
      }
    }
  }
}
