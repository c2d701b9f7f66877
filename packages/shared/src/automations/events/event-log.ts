import { createLogger } from '@lumet/core/scoped-logger'
import { randomUUID } from 'node:crypto'
import { appendFileSync, closeSync, existsSync, fstatSync, fsyncSync, openSync, readSync } from 'node:fs'
import { appendFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { AppEvent, AutomationEventPayload } from '../automation-events'
import { setFullLogAside } from '../../utils/full-log'
import { ifDriveCan } from '../../utils/json-files'
import { APPEND, openRegularFileSync } from '../../utils/regular-files'
import { parseRecord } from '../history/compact-history'
import { joinLines } from '../history/json-lines'

const log = createLogger('event-log-handler')

const EVENT_LOG_FILE = 'events.jsonl'
const FLUSH_DELAY_MS = 100
/** After the first and the second attempt to write. */
const RETRY_DELAYS_MS = [100, 200]

/** Told of lines that could not be written, and why. */
export type OnEventLost = (lines: string[], error: Error) => void

/** At a line a minute, more than four months; the full file before it is kept too. */
export const EVENT_LOG_MAX_BYTES = 50 * 1024 * 1024

/** Holds the events of more than a minute. */
const END_BYTES = 256 * 1024

/** When the workspace's schedules were last looked at, if that was not long ago. */
export function readLastTick(workspaceRoot: string): number | undefined {
  const path = join(workspaceRoot, EVENT_LOG_FILE)
  if (!existsSync(path)) return undefined
  try {
    const ticks = readEnd(path, END_BYTES)
      .split('\n')
      .map((line) => parseRecord(line))
      .filter((event) => event?.type === 'SchedulerTick')
    return Date.parse(String(ticks.at(-1)?.time)) || undefined
  } catch (error) {
    log.debug('[AutomationEventLogger] The last tick is unknown:', error)
    return undefined
  }
}

function readEnd(path: string, length: number): string {
  const file = openRegularFileSync(path)
  try {
    const end = Buffer.alloc(length)
    const read = readSync(file, end, 0, length, Math.max(0, fstatSync(file).size - length))
    return end.toString('utf8', 0, read)
  } finally {
    closeSync(file)
  }
}

/** Writes every event of a workspace down, for people and scripts; the app reads only when the last minute was. */
export class AutomationEventLogger {
  readonly #path: string
  #buffer: string[] = []
  #flushing: Promise<void> | undefined

  constructor(
    workspaceRoot: string,
    private readonly onEventLost?: OnEventLost,
  ) {
    this.#path = join(workspaceRoot, EVENT_LOG_FILE)
  }

  getLogPath(): string {
    return this.#path
  }

  log(type: AppEvent, payload: AutomationEventPayload): void {
    const { sessionId, workspaceId, timestamp } = payload
    const now = Date.now()
    const line = {
      id: randomUUID(),
      time: new Date(now).toISOString(),
      source: 'lumet-dadud/automations',
      type,
      sessionId,
      workspaceId,
      data: payload,
      results: [],
      durationMs: now - timestamp,
    }
    this.#buffer.push(JSON.stringify(line))
    this.#flushing ??= this.#flush().finally(() => (this.#flushing = undefined))
  }

  /** Lines that can't be written wait for the next event, unless somebody wants to have them. */
  async #flush(): Promise<void> {
    let lastError: Error | undefined
    for (const delay of [FLUSH_DELAY_MS, ...RETRY_DELAYS_MS]) {
      await wait(delay)
      const lines = this.#buffer
      if (lines.length === 0) return
      this.#buffer = []
      try {
        const text = joinLines(lines)
        this.#makeRoom(text)
        await appendFile(this.#path, text, { flag: APPEND })
        lastError = undefined
        if (this.#buffer.length === 0) return
      } catch (error) {
        this.#buffer.unshift(...lines)
        log.error('[AutomationEventLogger] Write failed:', error)
        lastError = error as Error
      }
    }
    if (lastError) this.onEventLost?.(this.#buffer.splice(0), lastError)
  }

  #makeRoom(text: string): void {
    try {
      setFullLogAside(this.#path, Buffer.byteLength(text), EVENT_LOG_MAX_BYTES)
    } catch (error) {
      // Somebody holds it, or the same keeps it from being written, which is then reported.
      log.debug('[AutomationEventLogger] The full log stays for now:', error)
    }
  }

  /** Writes what still waits, at once, since the process may be about to end. */
  writeNow(): void {
    if (this.#buffer.length === 0) return
    try {
      const file = openSync(this.#path, APPEND)
      try {
        appendFileSync(file, joinLines(this.#buffer))
        this.#buffer = []
        ifDriveCan(() => fsyncSync(file))
      } finally {
        closeSync(file)
      }
    } catch (error) {
      log.error('[AutomationEventLogger] Write failed:', error)
    }
  }
}
