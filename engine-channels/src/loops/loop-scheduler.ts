import { errorText } from '@lumet/core/error-text'
import { cutText } from '@lumet/core/cut-text'
import type { SessionTarget } from '../envelope'
import { errorLine } from '../text/channel-log'
import { ChannelLoopSkippedError } from '../turns/skipped-error'
import type { ChannelLoop } from './channel-loop'
import { lastFireTime } from './cron-times'
import type { ChannelLoopStore, LoopPatch } from './loop-store'
import type { LoopRunOptions } from './run-loop-prompt'

const MAX_CONCURRENT_LOOP_FIRES = 5
const MAX_CONSECUTIVE_FAILURES = 5
const PREVIEW_LENGTH = 500
const ERROR_LENGTH = 1000

export interface LoopSchedulerOptions {
  store: ChannelLoopStore
  /** The running channels by their names. */
  channels: ReadonlyMap<
    string,
    {
      runLoopPrompt(loop: ChannelLoop, options: LoopRunOptions): Promise<string>
      pushProactive(target: SessionTarget, text: string): Promise<void>
    }
  >
  nextFireTime: (expression: string, after: Date) => Date | undefined
  now?: () => Date
  intervalMs?: number
  loopTimeoutMs?: number
}

/** When the loop was last busy, or made: it is not due for what it missed before. */
export function anchorOf({ lastFiredAt, lastFinishedAt, createdAt }: ChannelLoop): Date {
  const times = [lastFiredAt, lastFinishedAt].filter((time) => time !== undefined).sort()
  return new Date(times.at(-1) ?? createdAt)
}

/** Has each loop run when it is due, and writes down what came of it. */
export class ChannelLoopScheduler {
  private readonly now: () => Date
  private readonly intervalMs: number
  private readonly loopTimeoutMs: number
  private timer: NodeJS.Timeout | undefined
  private runningTick: Promise<void> | undefined
  /** A token for each run, so that one that ends late removes no other's mark. */
  private readonly inFlightJobs = new Map<string, object>()
  /** Grows with every stop: what began before has no say any more. */
  private generation = 0

  constructor(private readonly options: LoopSchedulerOptions) {
    this.now = options.now ?? (() => new Date())
    this.intervalMs = options.intervalMs ?? 60_000
    this.loopTimeoutMs = options.loopTimeoutMs ?? 300_000
  }

  start(): void {
    if (this.timer) return
    const { generation } = this
    this.clearStaleRuns()
      .then(() => (this.timer && generation === this.generation ? this.tick() : undefined))
      .catch((error: unknown) => log(`initial tick failed: ${errorText(error)}`))
    this.timer = setInterval(() => {
      this.tick().catch((error: unknown) => log(`interval tick failed: ${errorText(error)}`))
    }, this.intervalMs)
    this.timer.unref()
  }

  /** A run that has not delivered its answer yet is skipped. */
  stop(): void {
    clearInterval(this.timer)
    this.timer = undefined
    this.runningTick = undefined
    this.generation++
    this.inFlightJobs.clear()
  }

  /** Starts what is due. Only one runs at a time. */
  tick(): Promise<void> {
    if (this.runningTick) return this.runningTick
    const tick = this.startDueLoops().finally(() => {
      if (this.runningTick === tick) this.runningTick = undefined
    })
    this.runningTick = tick
    return tick
  }

  /** What a killed process left half done counts for nothing: a single run is due again, and not in a year. */
  private async clearStaleRuns() {
    const loops = await this.options.store.list()
    const stale = loops.filter(({ runningSince }) => runningSince !== undefined)
    for (const { id, recurring } of stale)
      await this.options.store.update(id, {
        runningSince: undefined,
        ...(!recurring && { lastFiredAt: undefined }),
      })
    log(
      `started, tick interval ${this.intervalMs}ms, jobs ${loops.length}, enabled ${loops.filter(({ enabled }) => enabled).length}, cleared stale running ${stale.length}`,
    )
  }

  private async startDueLoops() {
    const { generation } = this
    const time = this.now()
    const loops = await this.options.store.list()
    if (generation !== this.generation) return
    const due = loops.filter(
      (loop) =>
        loop.enabled &&
        this.options.channels.has(loop.channelName) &&
        !this.inFlightJobs.has(loop.id) &&
        this.isDue(loop, time),
    )
    // Of what the machine has slept through, a list may be read out of the plan that was due before it.
    const timeOf = ({ cron }: ChannelLoop) => lastFireTime(cron, time)?.getTime() ?? 0
    due.sort((a, b) => timeOf(a) - timeOf(b))
    // The others stay due.
    const freeSlots = MAX_CONCURRENT_LOOP_FIRES - this.inFlightJobs.size
    for (const loop of due.slice(0, Math.max(0, freeSlots))) void this.fire(loop.id, time, generation)
  }

  private isDue(loop: ChannelLoop, time: Date): boolean {
    try {
      const anchor = anchorOf(loop)
      // One that is still to come is from before the clock was put back.
      const last = anchor > time ? new Date(time.getTime() - 2 * this.intervalMs) : anchor
      const next = this.options.nextFireTime(loop.cron, last)
      return next !== undefined && next <= time
    } catch (error) {
      log(`invalid cron for loop ${loop.id}: ${errorText(error)}`)
      return false
    }
  }

  private async fire(id: string, time: Date, generation: number) {
    const token = {}
    this.inFlightJobs.set(id, token)
    try {
      await this.run(id, time.toISOString(), generation)
    } catch (error) {
      log(`unhandled error for loop ${id}: ${errorText(error)}`)
    } finally {
      if (this.inFlightJobs.get(id) === token) this.inFlightJobs.delete(id)
    }
  }

  private async find(id: string): Promise<ChannelLoop | undefined> {
    return (await this.options.store.list()).find((loop) => loop.id === id)
  }

  private async run(id: string, startedAt: string, generation: number) {
    const { store, channels } = this.options
    const loop = await this.find(id)
    const channel = loop && channels.get(loop.channelName)
    if (!channel || !loop.enabled || generation !== this.generation) return
    const isWanted = async () => generation === this.generation && (await this.find(id))?.enabled === true
    const ended = () => ({ lastFinishedAt: this.now().toISOString() })

    let outcome: LoopPatch = {}
    try {
      await store.update(id, { runningSince: startedAt, lastFiredAt: startedAt })
      const answer = await channel.runLoopPrompt(loop, {
        timeoutMs: this.loopTimeoutMs,
        shouldContinue: isWanted,
      })
      outcome = {
        ...ended(),
        lastResultPreview: answer ? cutText(answer, PREVIEW_LENGTH) : undefined,
        lastStatus: 'ok',
        lastError: undefined,
        consecutiveFailures: 0,
        runCount: loop.runCount + 1,
        ...(!loop.recurring && { enabled: false }),
      }
    } catch (error) {
      const wasSkipped = error instanceof ChannelLoopSkippedError
      const wasDropped = generation !== this.generation || (wasSkipped && error.reason === 'dropped')
      // A single run that nobody cancelled is still to come.
      if (wasDropped && !loop.recurring) outcome = { lastFiredAt: loop.lastFiredAt }
      else if (wasSkipped) outcome = ended()
      // Whoever disabled the loop needs no record of what that broke.
      else if (await isWanted()) outcome = { ...ended(), ...this.describeFailure(loop, errorText(error)) }
    }
    await this.finish(id, startedAt, outcome)
    const isOver = outcome.enabled === false
    // Whoever counts on it would never hear of it, or only days later; but not each time.
    if (outcome.lastStatus !== 'error' || !(isOver || outcome.consecutiveFailures === 1)) return
    const text = `Loop ${id} failed${isOver ? ', and does not run again' : ''}: ${outcome.lastError}\n\n${loop.prompt}`
    await channel
      .pushProactive(loop.target, text)
      .catch((error: unknown) => log(`the failure of loop ${id} could not be told: ${errorLine(error)}`))
  }

  private describeFailure(loop: ChannelLoop, message: string): LoopPatch {
    const consecutiveFailures = loop.consecutiveFailures + 1
    const isGivenUp = consecutiveFailures >= MAX_CONSECUTIVE_FAILURES
    if (isGivenUp) log(`loop ${loop.id} auto-disabled after ${consecutiveFailures} consecutive failures`)
    return {
      lastStatus: 'error',
      lastError: cutText(message, ERROR_LENGTH),
      lastResultPreview: undefined,
      consecutiveFailures,
      runCount: loop.runCount + 1,
      ...((isGivenUp || !loop.recurring) && { enabled: false }),
    }
  }

  /** Writes only while the file still carries this run's mark: another may have begun since. */
  private async finish(id: string, startedAt: string, patch: LoopPatch) {
    try {
      if ((await this.find(id))?.runningSince !== startedAt) return
      await this.options.store.update(id, { ...patch, runningSince: undefined })
    } catch (error) {
      log(`loop ${id} status persist failed: ${errorText(error)}`)
    }
  }
}

function log(text: string) {
  console.error(`[scheduler] ${text}`)
}
