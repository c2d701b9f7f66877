/*
 * Brings the history that the engine keeps into a managed session. needsEngineHistory tells
 * whether a load is due, and loadEngineHistory makes one or two attempts through tryLoad, then
 * records the outcome on the session, where the next check finds it. tryLoad turns errors into an
 * outcome, so its caller needs no catch.
 */
import type { Agent } from '@lumet/shared/dadud/core/agent-types'
import {
  getActivityTime,
  isOrvanCanonicalManagedSession,
  markEngineHistoryCurrent,
  type ManagedSession,
} from '../managed-session'
import type { SessionContext } from '../session-context'
import { describeServerCalls } from '../turns/describe-calls'
import { getEngineFolder, getListingAgent, withExternalSessionDadud } from './engine-session-agents'
import { applyEngineHistory } from './history-merge'

export function needsEngineHistory(managed: ManagedSession): boolean {
  const { externalMessagesLoadedThroughAt: loadedThrough, isProcessing, isTurnStarting } = managed
  if (isOrvanCanonicalManagedSession(managed)) {
    // The running turn adds to the messages in memory.
    if (isProcessing && !isTurnStarting) return false
    // Due again after each newer activity: loaded through 100, a session active at 120 is loaded
    // once more, one active at 100 isn't.
    return loadedThrough === undefined || getActivityTime(managed) > loadedThrough
  }
  const hasNoMessages = managed.messages.length === 0
  // Other sessions are filled only while they are empty, and not again after an attempt that
  // counted.
  return Boolean(managed.sdkSessionId) && hasNoMessages && !managed.externalMessagesLoadAttempted
}

/**
 * A failure that took this long or longer isn't tried again, which would prolong the wait.
 */
const QUICK_FAILURE_MS = 5000

type Outcome = 'loaded' | 'empty' | 'unavailable' | 'failed'

/** Never fails: without the engine, what the session's file has is shown. */
export async function loadEngineHistory(context: SessionContext, managed: ManagedSession): Promise<Outcome> {
  const start = Date.now()
  let outcome = await tryLoad(context, managed)
  // An engine that died meanwhile has a successor. Without the history, new messages would overtake those that wait.
  if (outcome === 'failed' && Date.now() - start < QUICK_FAILURE_MS) outcome = await tryLoad(context, managed)
  // A failure counts as an attempt, but an engine that offers no history doesn't, so a later call
  // may ask again.
  managed.externalMessagesLoadAttempted = outcome !== 'unavailable'
  managed.isEngineHistoryMissing = outcome === 'failed'
  if (outcome === 'loaded' || outcome === 'empty') markEngineHistoryCurrent(managed)
  return outcome
}

async function tryLoad(context: SessionContext, managed: ManagedSession): Promise<Outcome> {
  const { id, sdkSessionId } = managed
  try {
    const place = { cwd: getEngineFolder(managed), workspacePath: managed.workspace.rootPath }
    // The method is optional: an agent without it gives undefined, which ends as 'unavailable',
    // just as a missing engine session id does.
    const load = (agent: Agent, engineSessionId: string) =>
      agent.loadSessionMessages?.(engineSessionId, place)
    const history = await withExternalSessionDadud(context, managed, load, getListingAgent)
    if (!history) {
      context.log.debug(`No engine offers the history of session ${id} (engine session ${sdkSessionId})`)
      return 'unavailable'
    }
    await describeServerCalls(managed, history.messages)
    applyEngineHistory(context, managed, history, 'provider-native message load')
    const count = history.messages.length
    context.log.info(`Loaded ${count} provider-native message(s) for session ${id}`)
    return count > 0 ? 'loaded' : 'empty'
  } catch (error) {
    context.log.warn(`Failed to load provider-native messages for session ${id}:`, error)
    return 'failed'
  }
}
