import { createLogger } from '@lumet/core/scoped-logger'
import { Cron } from 'croner'

const log = createLogger('scheduler')

const DAY_NAMES = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat']

/** A minute's beginning. All but the timestamp is told as the machine's clock shows it. */
export interface SchedulerTickInfo {
  /** ISO date-time. */
  timestamp: string
  localTime: string
  hour: number
  minute: number
  /** 0 is Sunday. */
  dayOfWeek: number
  dayName: string
}

/** Calls back at the start of every minute of the machine's clock. */
export class SchedulerService {
  #clock: Cron | undefined

  constructor(private readonly onTick: (tick: SchedulerTickInfo) => unknown) {}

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
    try {
      await this.onTick(describe(new Date()))
    } catch (error) {
      log.error('[SchedulerService] Tick failed:', error)
    }
  }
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
