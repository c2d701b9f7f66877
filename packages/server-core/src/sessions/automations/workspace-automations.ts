import { errorText } from '@lumet/core/error-text'
import { AutomationSystem } from '@lumet/shared/automations/automation-system'
import type { PendingPrompt } from '@lumet/shared/automations/events/pending-prompts'
import { createPromptHistoryEntry } from '@lumet/shared/automations/history/history-entry'
import {
  appendAutomationHistoryEntry,
  readAutomationHistory,
} from '@lumet/shared/automations/history/history-store'
import { lacksEnd, ORVAN_RESPONSE_INTERRUPTED_MESSAGE } from '@lumet/shared/sessions/interruption-note'
import { randomUUID } from 'node:crypto'
import { existsSync } from 'node:fs'
import { setTimeout as wait } from 'node:timers/promises'
import { getAutomationMetadata, type ManagedSession } from '../managed-session'
import type { SessionContext } from '../session-context'
import { findTurnError, type PromptOutcome } from './prompt-automations'
import { runInOrder } from './run-in-order'
import type { RunAtWork } from './runs-at-work'

const CUT_RUN_CHECK_MS = 1000
/** Runs that wait for an answer over a long weekend would fill the machine with agents. */
const MAX_RUNS_AT_WORK = 100

/** A machine that has just woken has no network yet, and a run that can't reach its model fails at once. */
const WAKING_MS = 20_000

/** Starts a workspace's automations, in the place of those that were started for its folder before. */
export function startAutomations(context: SessionContext, rootPath: string, workspaceId: string): void {
  const { automationSystems, sessions } = context
  void automationSystems.get(rootPath)?.dispose()
  const system = new AutomationSystem({
    workspaceRootPath: rootPath,
    workspaceId,
    enableScheduler: true,
    onPromptsReady(prompts) {
      runInOrder(prompts, (prompt, turn) => runPrompt(context, rootPath, workspaceId, prompt, turn))
    },
  })
  automationSystems.set(rootPath, system)
  // What chats have already is no news, such as those of a folder that was taken out of the list and added again.
  for (const managed of sessions.values()) {
    if (managed.workspace.rootPath === rootPath)
      system.setInitialSessionMetadata(managed.id, getAutomationMetadata(managed))
  }
}

/** Each run is written down when it ends, since others may go on for long. */
async function runPrompt(
  context: SessionContext,
  workspaceRoot: string,
  workspaceId: string,
  pending: PendingPrompt,
  turn: () => Promise<unknown>,
): Promise<void> {
  const { matcherId, automationName, prompt } = pending
  const causes = findCauses(context, workspaceRoot, pending)
  if (matcherId && causes.includes(matcherId)) {
    // It would go on for ever, and each run costs.
    context.log.warn(`Automation "${automationName}" was set off by its own work, and does not run again`)
    return
  }
  const run = matcherId ? { workspaceRoot, matcherId, prompt } : undefined
  if (run && countRunsAtWork(context, run) >= MAX_RUNS_AT_WORK) {
    const error = `Not started: ${MAX_RUNS_AT_WORK} earlier runs are still at work, or wait for an answer`
    context.log.error(`Automation "${automationName}" failed:`, error)
    return record(context, run, { error }, undefined)
  }
  // A server that is killed before the run has a session has begun it all the same, and the next one says so.
  let startedId: string = randomUUID()
  if (run) context.runsAtWork.add(startedId, run)
  if (pending.dueAt !== undefined) {
    await wait(WAKING_MS, undefined, { ref: false })
    await turn()
    if (context.isStopping) return
  }
  const automation = {
    ...pending,
    automationIds: matcherId ? [...causes, matcherId] : causes,
    onSession: (sessionId: string) => {
      if (run) context.runsAtWork.add(sessionId, run, startedId)
      startedId = sessionId
    },
  }
  let outcome: PromptOutcome
  try {
    const { ended } = await context.operations.executePromptAutomation(workspaceId, automation)
    outcome = await ended
  } catch (error) {
    outcome = { error: errorText(error) || 'Unknown error' }
  }
  if (outcome.error) context.log.error(`Automation "${automationName}" failed:`, outcome.error)
  // What the stop of the server cuts short is told by the next one, which knows whether it went on.
  if (run && !context.isStopping) record(context, run, outcome, startedId)
}

/** The automations that may have set this one off. */
function findCauses(
  { sessions, labelsOfUser }: SessionContext,
  workspaceRoot: string,
  { event, changedSessionId = '' }: PendingPrompt,
): string[] {
  // Unless the user has edited the list of labels, any agent that is at work may have.
  const isCause = ({ isProcessing, workspace }: ManagedSession): boolean =>
    isProcessing && workspace.rootPath === workspaceRoot && !labelsOfUser.has(workspaceRoot)
  const changed = sessions.get(changedSessionId)
  const causing =
    event === 'LabelConfigChange' ? [...sessions.values()].filter(isCause) : changed ? [changed] : []
  const ids = causing.flatMap(({ triggeredBy, changedByAutomations = [] }) => [
    ...(triggeredBy?.automationIds ?? []),
    ...changedByAutomations,
  ])
  return [...new Set(ids)]
}

function countRunsAtWork({ runsAtWork }: SessionContext, { workspaceRoot, matcherId }: RunAtWork): number {
  const isSame = ([, run]: [string, RunAtWork]): boolean =>
    run.workspaceRoot === workspaceRoot && run.matcherId === matcherId
  return runsAtWork.list().filter(isSame).length
}

function record(
  { runsAtWork }: SessionContext,
  { workspaceRoot, matcherId, prompt }: RunAtWork,
  outcome: PromptOutcome,
  startedId: string | undefined,
): void {
  appendAutomationHistoryEntry(workspaceRoot, createPromptHistoryEntry(matcherId, { ...outcome, prompt }))
  // While the workspace's drive is away, only the memory has it.
  if (startedId && existsSync(workspaceRoot)) runsAtWork.remove(startedId)
}

/** Called at the start: writes down the runs whose end the last server did not see, once those that go on have ended. */
export function recordCutRuns(context: SessionContext): void {
  for (const [startedId, run] of context.runsAtWork.list()) {
    // Its drive may be back at a later start.
    if (!existsSync(run.workspaceRoot)) continue
    if (isWrittenDown(context, run, startedId)) {
      context.runsAtWork.remove(startedId)
      continue
    }
    void findCutRunOutcome(context, startedId)
      .then(async (outcome) => {
        record(context, run, outcome, startedId)
        const { sessionId, error } = outcome
        // Nobody saw it stop.
        if (error && sessionId) await context.operations.markSessionUnread(sessionId)
      })
      .catch((error: unknown) =>
        context.log.warn(`The run of ${startedId} could not be written down:`, error),
      )
  }
}

/** The last server may have been killed just behind that. */
function isWrittenDown(
  { sessions }: SessionContext,
  { workspaceRoot, matcherId }: RunAtWork,
  startedId: string,
): boolean {
  const ids = [startedId, sessions.get(startedId)?.id]
  return readAutomationHistory(workspaceRoot, matcherId).some(
    ({ sessionId }) => sessionId !== undefined && ids.includes(sessionId),
  )
}

async function findCutRunOutcome(
  { sessions, operations }: SessionContext,
  startedId: string,
): Promise<PromptOutcome> {
  const managed = sessions.get(startedId)
  if (!managed) return { error: ORVAN_RESPONSE_INTERRUPTED_MESSAGE }
  await operations.ensureMessagesLoaded(managed)
  while (managed.isProcessing || managed.messageQueue.length > 0) {
    await wait(CUT_RUN_CHECK_MS, undefined, { ref: false })
  }
  if (managed.messages.length === 0 && !managed.sdkSessionId) {
    // The server was killed before it had said the prompt.
    await operations.deleteSession(managed.id)
    return { error: ORVAN_RESPONSE_INTERRUPTED_MESSAGE }
  }
  const isAnswered = managed.messages.some(({ role }) => role === 'assistant') && !lacksEnd(managed.messages)
  const error = isAnswered ? findTurnError(managed) : ORVAN_RESPONSE_INTERRUPTED_MESSAGE
  return { sessionId: managed.id, error }
}
