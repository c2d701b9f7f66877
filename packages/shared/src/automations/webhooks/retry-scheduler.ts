import { createLogger } from '@lumet/core/scoped-logger'
import { isContentHeldBack } from '../../config/workspaces/brought-content'
import type { WebhookResult } from '../../protocol/contracts/automations'
import { loadAutomations } from '../automations-file'
import type { AutomationMatcher } from '../automations-schema'
import { createWebhookHistoryEntry } from '../history/history-entry'
import { appendAutomationHistoryEntry } from '../history/history-store'
import {
  addToRetryQueue,
  readRetryQueue,
  replaceInRetryQueue,
  type NewRetryQueueEntry,
  type RetryQueueEntry,
} from './retry-queue'
import { executeWebhookRequest } from './webhook-request'
import { isTransientFailure } from './webhook-retry'

const log = createLogger('retry-scheduler')

const MINUTE_MS = 60_000
/** Before each attempt from the queue, counted from the one before. */
const DEFERRED_DELAYS_MS = [5 * MINUTE_MS, 30 * MINUTE_MS, 60 * MINUTE_MS]
const FIRST_PASS_DELAY_MS = 5000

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

/** Entries that are being sent. */
const underWay = new Set<string>()
/** What came of attempts that the queue doesn't know of yet, by entry: on a full disk, none may be made again. */
const outcomes = new Map<string, RetryQueueEntry | undefined>()

/** Sends what stands in the queue. `send` gives the entry to keep, if it failed and may be tried again. */
async function sendQueued(
  workspaceRoot: string,
  id: string,
  send: () => Promise<RetryQueueEntry | undefined>,
): Promise<void> {
  if (!outcomes.has(id)) {
    underWay.add(id)
    outcomes.set(id, await send().finally(() => underWay.delete(id)))
  }
  replaceInRetryQueue(workspaceRoot, id, outcomes.get(id))
  outcomes.delete(id)
}

/** Sends a new webhook from the queue, where the next process finds it if this one is killed before the answer. */
export async function sendFirst(
  workspaceRoot: string,
  call: Omit<NewRetryQueueEntry, 'nextRetryAt'>,
  send: () => Promise<WebhookResult>,
): Promise<WebhookResult> {
  const getRetryTime = (): number => Date.now() + DEFERRED_DELAYS_MS[0]!
  let entry: RetryQueueEntry
  try {
    entry = addToRetryQueue(workspaceRoot, { ...call, nextRetryAt: getRetryTime() })
  } catch (error) {
    log.error('[RetryScheduler] A webhook is sent without a place in the queue:', error)
    return send()
  }
  let result: WebhookResult | undefined
  const sendIt = async (): Promise<RetryQueueEntry | undefined> => {
    result = await send()
    if (!isTransientFailure(result)) return undefined
    return { ...entry, nextRetryAt: getRetryTime(), lastError: result.error }
  }
  await sendQueued(workspaceRoot, entry.id, sendIt).catch((error: unknown) =>
    log.error('[RetryScheduler] The queue could not be brought up to date:', error),
  )
  return result!
}

export async function sendDueWebhooks(workspaceRoot: string): Promise<void> {
  if (isContentHeldBack(workspaceRoot)) return
  const now = Date.now()
  for (const { id, nextRetryAt } of readRetryQueue(workspaceRoot)) {
    if (nextRetryAt > now || underWay.has(id)) continue
    // It may have been dealt with while the ones before it were sent.
    const entry = readRetryQueue(workspaceRoot).find((one) => one.id === id)
    if (entry) await sendQueued(workspaceRoot, id, () => retry(workspaceRoot, entry))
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
  if (result.success || result.isUnanswered || delay === undefined) {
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
