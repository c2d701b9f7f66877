import type { AbortReason, Agent } from '@lumet/shared/dadud/core/agent-types'
import type { AuthRequest } from '@lumet/shared/protocol/session-events'
import { generatePlanMessageId } from '@lumet/shared/sessions/message-ids'
import { readRegularFile } from '@lumet/shared/utils/regular-files'
import { releaseBrowserPanes } from '../browser/browser-control'
import { noteNews } from '../edits/read-state'
import { applyEvent, flushDelta } from '../event-push'
import type { ManagedSession } from '../managed-session'
import { monotonic } from '../message-clock'
import { buildAuthRequestMessage } from '../requests/auth-messages'
import { clearPendingPermissionRequests } from '../requests/permission-answers'
import type { SessionContext } from '../session-context'
import { persistNow } from '../session-persistence'
import { setProcessing } from './processing-state'

/** The turn ends here, and the user has the word. Messages that wait stay where they are. */
function handOver(context: SessionContext, managed: ManagedSession, agent: Agent, reason: AbortReason): void {
  if (!managed.isProcessing) return
  context.log.info(`Interrupting session ${managed.id}: ${reason}`)
  agent.interruptForHandoff(reason)
  flushDelta(context, managed)
  setProcessing(context, managed, false)
  clearPendingPermissionRequests(context, managed)
  void releaseBrowserPanes(context, managed.id)
  noteNews(context, managed)
  const { tokenUsage, hasUnread } = managed
  applyEvent(context, managed, { type: 'complete', tokenUsage, hasUnread })
}

/** The agent has a plan, which the user is to answer. */
export async function submitPlan(
  context: SessionContext,
  managed: ManagedSession,
  agent: Agent,
  path: string,
): Promise<void> {
  try {
    const content = (await readRegularFile(path)).toString()
    const details = { id: generatePlanMessageId(), timestamp: monotonic(), planPath: path }
    applyEvent(context, managed, { type: 'plan_submitted', message: { role: 'plan', content, ...details } })
  } catch (error) {
    return context.log.error('Failed to read plan file:', error)
  }
  managed.lastMessageRole = 'plan'
  handOver(context, managed, agent, 'plan_submitted')
  // The engine keeps neither plans nor requests to sign in: a kill would take them from under the user's eyes.
  void persistNow(context, managed)
}

/** The agent needs a source to which the user has to sign in first. */
export function requestAuth(
  context: SessionContext,
  managed: ManagedSession,
  agent: Agent,
  request: AuthRequest,
): void {
  const message = buildAuthRequestMessage(request, monotonic())
  handOver(context, managed, agent, 'auth_request')
  applyEvent(context, managed, { type: 'auth_request', message, request })
  void persistNow(context, managed)
}
