import { unregisterSessionScopedToolCallbacks } from '@lumet/session-tools-core/session-tool-callbacks'
import { isCompactCommand } from '@lumet/shared/dadud/compact-command'
import { buildInterruptionNote } from '@lumet/shared/sessions/interruption-note'
import { applyEvent } from './event-push'
import { monotonic } from './message-clock'
import type { SessionContext } from './session-context'
import { returnToPlanMode } from './turns/plan-approval'

/** No turn begins from here on. */
export function beginStop(context: SessionContext): void {
  context.isStopping = true
  for (const managed of context.sessions.values()) {
    // A turn that only starts may still be reading what a killed server left without an answer.
    if (!managed.isProcessing || managed.isTurnStarting) continue
    // Whoever ends the app in the middle of a turn doesn't want it to go on by itself. But a signal may have ended the
    // engine first, and so begun the turn of the next message: that one still waits.
    const { unheardMessageId } = managed
    context.unfinished.remove(context.unfinished.listSaid(managed).filter((id) => id !== unheardMessageId))
    const asked = managed.messages.findLast(({ role, isQueued }) => role === 'user' && !isQueued)
    // Of all other turns, the engine's history tells that they were cut off.
    if (!asked || asked.id === unheardMessageId || !isCompactCommand(asked.content)) continue
    applyEvent(context, managed, { type: 'interrupted', message: buildInterruptionNote(monotonic()) })
    if (managed.pendingPlanExecution?.awaitingCompaction) returnToPlanMode(context, managed)
    context.persist(managed)
  }
}

/** For the end of the process, which waits for it. The host has all sessions written before. */
export async function cleanup(context: SessionContext): Promise<void> {
  const { configWatchers, automationSystems, engineMirror, deltaFlushTimers, log } = context
  log.info('Cleaning up resources...')
  const attempt = (name: string, stop: () => unknown): void => {
    void (async () => stop())().catch((error: unknown) => log.warn(`Failed to dispose ${name}:`, error))
  }
  for (const [root, watcher] of configWatchers) attempt(`the watcher of ${root}`, () => watcher.stop())
  const automations = [...automationSystems.values()].map((system) => system.dispose())
  for (const timer of deltaFlushTimers.values()) clearTimeout(timer)
  for (const [key, agent] of engineMirror.agents) attempt(`engine agent ${key}`, () => agent.dispose())
  for (const id of context.sessions.keys()) unregisterSessionScopedToolCallbacks(id)
  const { pendingDeltas, pendingPermissions, adminApprovals } = context
  const emptied = [configWatchers, automationSystems, deltaFlushTimers, pendingDeltas, pendingPermissions]
  for (const map of [...emptied, adminApprovals, engineMirror.agents]) map.clear()
  await Promise.allSettled(automations)
  log.info('Cleanup complete')
}
