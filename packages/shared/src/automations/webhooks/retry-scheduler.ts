import { createLogger } from '@lumet/core/scoped-logger'
import { isContentHeldBack } from '../../config/workspaces/brought-content'
import { loadAutomations } from '../automations-file'
import type { AutomationMatcher } from '../automations-schema'
import { createWebhookHistoryEntry } from '../history/history-entry'
import { appendAutomationHistoryEntry } from '../history/history-store'
import { readRetryQueue, replaceInRetryQueue, type RetryQueueEntry } from './retry-queue'
import { executeWebhookRequest } from './webhook-request'

const log = createLogger('retry-scheduler')

const MINUTE_MS = 60_000
/** Before each attempt from the queue, counted from the one before. */
const DEFERRED_DELAYS_MS = [5 * MINUTE_MS, 30 * MINUTE_MS, 60 * MINUTE_MS]
const FIRST_PASS_DELAY_MS = 5000

export function getFirstRetryTime(): number {
  return Date.now() + DEFERRED_DELAYS_MS[0]!
}

/** Sends what waits in a workspace's queue when it is due, also from before a restart. Gives back its undo. */
export function startRetryScheduler(workspaceRoot: string): () => void {
  let isRunning = false
  const pass = async (): Promise<void> => {
    if (isRunning) return
    isRunning = true
    await sendDueWebhooks(workspaceRoot).catch((error: unknown) =>
      log.error('[RetryScheduler] Tick error:', error),
    )
    isRunning = false
  }
  const first = setTimeout(() => void pass(), FIRST_PASS_DELAY_MS)
  const interval = setInterval(() => void pass(), MINUTE_MS)
  return () => {
    clearTimeout(first)
    clearInterval(interval)
  }
}

/** What came of attempts that the queue doesn't know of yet, by entry: on a full disk, none may be made again. */
const outcomes = new Map<string, RetryQueueEntry | undefined>()

export async function sendDueWebhooks(workspaceRoot: string): Promise<void> {
  if (isContentHeldBack(workspaceRoot)) return
  const now = Date.now()
  for (const entry of readRetryQueue(workspaceRoot)) {
    const { id } = entry
    if (entry.nextRetryAt > now) continue
    if (!outcomes.has(id)) outcomes.set(id, await retry(workspaceRoot, entry))
    // The queue is brought up to date after each one, so that a process that ends repeats at most one.
    replaceInRetryQueue(workspaceRoot, id, outcomes.get(id))
    outcomes.delete(id)
  }
}

/**
 * Whoever took out an automation, switched it off or gave it another address wants nothing more sent to the former one,
 * and least of all the keys of today. Of one that can't be read, nobody knows that.
 */
function isStillWanted(workspaceRoot: string, { matcherId, action }: RetryQueueEntry): boolean {
  const { config, errors } = loadAutomations(workspaceRoot)
  const hasAction = ({ id = 'unknown', enabled, actions }: AutomationMatcher) =>
    id === matcherId && enabled !== false && actions.some((one) => 'url' in one && one.url === action.url)
  return errors.length > 0 || Object.values(config.automations).flat().some(hasAction)
}

/** Gives the entry to keep, if it failed and may be tried again. */
async function retry(workspaceRoot: string, entry: RetryQueueEntry): Promise<RetryQueueEntry | undefined> {
  const { id, matcherId, action, eventVariables, expandedUrl } = entry
  if (!isStillWanted(workspaceRoot, entry)) {
    log.debug(`[RetryScheduler] ${id} is dropped: its automation no longer sends there`)
    return undefined
  }
  const attempts = entry.deferredAttempt + 1
  const variables = new Map(Object.entries(eventVariables))
  const result = await executeWebhookRequest({ ...action, captureResponse: false }, variables)
  const delay = DEFERRED_DELAYS_MS[attempts]
  if (result.success || delay === undefined) {
    const outcome = { ...result, url: expandedUrl, attempts }
    try {
      appendAutomationHistoryEntry(workspaceRoot, createWebhookHistoryEntry(matcherId, action, outcome))
    } catch (error) {
      log.error(`[RetryScheduler] The outcome of ${id} is missing in the history:`, error)
    }
    log.debug(`[RetryScheduler] ${id} ${result.success ? 'succeeded' : 'failed for good'}`, { attempts })
    return undefined
  }
  log.debug(`[RetryScheduler] ${id} failed — next retry in ${delay / MINUTE_MS}m`)
  return { ...entry, deferredAttempt: attempts, nextRetryAt: Date.now() + delay, lastError: result.error }
}
