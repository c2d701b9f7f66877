/*
 * Tries out an automation's actions on demand and reports how each one went. Webhooks are sent and
 * awaited; prompts start a session through the session manager and are awaited until a deadline
 * that all actions of the test share. Each outcome is also noted in the workspace's history if the
 * request names an automation. A failed prompt becomes a result and doesn't stop the actions after
 * it.
 */
import { errorText } from '@lumet/core/error-text'
import type { PromptAction } from '@lumet/shared/automations/automations-schema'
import {
  createPromptHistoryEntry,
  createWebhookHistoryEntry,
} from '@lumet/shared/automations/history/history-entry'
import { appendAutomationHistoryEntry } from '@lumet/shared/automations/history/history-store'
import { parsePromptReferences } from '@lumet/shared/automations/matching/prompt-references'
import { isWebhook } from '@lumet/shared/automations/webhooks/webhook-handler'
import { executeWebhookRequest } from '@lumet/shared/automations/webhooks/webhook-request'
import { getWorkspaceOrThrow } from '@lumet/shared/config/workspaces/workspace-registry'
import type {
  ActionTestResult,
  AutomationHistoryEntry,
  AutomationTestRequest,
} from '@lumet/shared/protocol/contracts/automations'
import { setTimeout as wait } from 'node:timers/promises'
import type { PromptOutcome } from '../../sessions/automations/prompt-automations'
import type { SessionOperations } from '../../sessions/session-operations'

/** A caller gives up on a call some time later; sessions that are still at work then count as started. */
const LONGEST_TEST_MS = 2 * 60_000

/** Runs an automation's actions as they were sent, one after another, whatever it waits for. */
export async function testAutomation(
  sessions: SessionOperations,
  request: AutomationTestRequest,
): Promise<{ actions: ActionTestResult[] }> {
  const { workspaceId, automationId } = request
  const { rootPath } = getWorkspaceOrThrow(workspaceId)
  // One deadline for the whole test, not one per action: if the first prompt takes 90 seconds, the
  // second is waited for at most 30. Webhooks aren't cut short by it.
  const deadline = Date.now() + LONGEST_TEST_MS
  const note = (createEntry: (id: string) => AutomationHistoryEntry): void => {
    // An automation without an id has no history to add to.
    if (automationId) appendAutomationHistoryEntry(rootPath, createEntry(automationId))
  }
  const actions: ActionTestResult[] = []
  for (const action of request.actions) {
    const start = Date.now()
    if (isWebhook(action)) {
      const result = await executeWebhookRequest(action)
      note((id) => createWebhookHistoryEntry(id, action, result))
      actions.push({ ...result, duration: Date.now() - start })
      continue
    }
    // Runs when the session ends, which may be long after the test has answered; the history then
    // still gets the real outcome.
    const onEnded = (outcome: PromptOutcome): void =>
      note((id) => createPromptHistoryEntry(id, { ...outcome, prompt: action.prompt }))
    const { sessionId = '', error, isAtWork } = await testPrompt(sessions, request, action, deadline, onEnded)
    const duration = Date.now() - start
    actions.push(
      error
        ? { type: 'prompt', success: false, stderr: error, duration }
        : { type: 'prompt', success: true, sessionId, duration, ...(isAtWork && { isAtWork }) },
    )
  }
  return { actions }
}

async function testPrompt(
  sessions: SessionOperations,
  { workspaceId, automationId, automationName, permissionMode, labels, timezone }: AutomationTestRequest,
  { prompt, llmConnection, model }: PromptAction,
  deadline: number,
  onEnded: (outcome: PromptOutcome) => void,
): Promise<PromptOutcome & { isAtWork?: boolean }> {
  try {
    const mentions = parsePromptReferences(prompt)
    const options = { automationName, permissionMode, labels, timezone, llmConnection, model }
    // As after an event, what the chat changes must not set its own automation off.
    const automationIds = automationId ? [automationId] : undefined
    const automation = { prompt, mentions, automationIds, ...options }
    const run = await sessions.executePromptAutomation(workspaceId, automation)
    const { sessionId } = run
    // The note hangs on the run itself and not on the race below, so it is made even if the
    // deadline wins.
    const ended = run.ended.then((outcome) => {
      onEnded(outcome)
      return outcome
    })
    const givenUp = new AbortController()
    const atWork = { sessionId, isAtWork: true }
    // With the deadline already past, the wait is 0 ms: the session is started all the same and is
    // reported as at work almost at once.
    const tooLong = wait(Math.max(0, deadline - Date.now()), atWork, { signal: givenUp.signal })
    // Aborting clears the timer once the race is decided. The aborted wait rejects, which the
    // inner catch absorbs. The await keeps a failing run inside this try.
    return await Promise.race([ended, tooLong.catch(() => atWork)]).finally(() => givenUp.abort())
  } catch (error) {
    // Covers a session that couldn't start as well as a run that fails; both are noted and
    // returned as an outcome with an error text.
    const outcome = { error: errorText(error) || 'Unknown error' }
    onEnded(outcome)
    return outcome
  }
}
