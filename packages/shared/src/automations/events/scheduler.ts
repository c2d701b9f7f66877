import { createLogger } from '@lumet/core/scoped-logger'
import { Cron } from 'croner'

const log = createLogger('scheduler')

const DAY_NAMES = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat']

const MINUTE_MS = 60_000
/**
 * So many of the last minutes are made up for when the process was held up or away or the clock put forward, and are not
 * told again when it was put back.
 */
const MAX_GAP = 10

/** A minute's beginning. All but the timestamp is told as the machine's clock shows it. */
export interface SchedulerTickInfo {
  /** When the first of the minutes began that were left out before this one. */
  since?: number
  /** When the first of those before them began, which are not made up for. */
  missedSince?: number
  /** ISO date-time. */
  timestamp: string
  localTime: string
  hour: number
  minute: number
  /** 0 is Sunday. */
  dayOfWeek: number
  dayName: string
}

/** Calls back at the start of every minute of the machine's clock, and once for each. */
export class SchedulerService {
  #clock: Cron | undefined
  /** Counted from 1970. */
  #lastMinute: number | undefined

  constructor(
    /** Gives false for a minute that counts as left out. */
    private readonly onTick: (tick: SchedulerTickInfo) => unknown,
    /** When the one before it was last called. */
    lastTick?: number,
  ) {
    if (lastTick !== undefined) this.#lastMinute = Math.floor(lastTick / MINUTE_MS)
  }

  start(): void {
    // Each minute is waited for by the clock anew, so that lateness never adds up.
    this.#clock ??= new Cron('* * * * *', { mode: '5-part' }, () => void this.tick())
  }

  stop(): void {
    this.#clock?.stop()
    this.#clock = undefined
  }

  /** Never fails. */
  async tick(): Promise<void> {
    followTimeZone()
    const now = new Date()
    const minute = Math.floor(now.getTime() / MINUTE_MS)
    const last = this.#lastMinute ?? minute - 1
    const gap = minute - last
    if (gap <= 0 && gap > -MAX_GAP) return
    this.#lastMinute = minute
    const leftOut = {
      ...(gap > 1 && { since: (minute - Math.min(gap, MAX_GAP) + 1) * MINUTE_MS }),
      ...(gap > MAX_GAP && { missedSince: (minute - gap + 1) * MINUTE_MS }),
    }
    try {
      if ((await this.onTick({ ...describe(now), ...leftOut })) === false) this.#lastMinute = last
    } catch (error) {
      log.error('[SchedulerService] Tick failed:', error)
    }
  }
}

/** Node stays in the zone of its start, though a laptop travels. What looks like nothing makes it ask the machine again. */
function followTimeZone(): void {
  if (process.env.TZ === undefined) delete process.env.TZ
}

function describe(time: Date): SchedulerTickInfo {
  const [hour, minute, dayOfWeek] = [time.getHours(), time.getMinutes(), time.getDay()]
  const localTime = [hour, minute].map((part) => String(part).padStart(2, '0')).join(':')
  return {
    timestamp: time.toISOString(),
    localTime,
    hour,
    minute,
    dayOfWeek,
    dayName: DAY_NAMES[dayOfWeek]!,
  }
}
