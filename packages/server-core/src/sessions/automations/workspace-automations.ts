import { errorText } from '@lumet/core/error-text'
import { AutomationSystem } from '@lumet/shared/automations/automation-system'
import type { PendingPrompt } from '@lumet/shared/automations/events/pending-prompts'
import { createPromptHistoryEntry } from '@lumet/shared/automations/history/history-entry'
import { appendAutomationHistoryEntry } from '@lumet/shared/automations/history/history-store'
import type { SessionContext } from '../session-context'

/** Starts a workspace's automations, in the place of those that were started for its folder before. */
export function startAutomations(context: SessionContext, rootPath: string, workspaceId: string): void {
  const { automationSystems } = context
  void automationSystems.get(rootPath)?.dispose()
  const system = new AutomationSystem({
    workspaceRootPath: rootPath,
    workspaceId,
    enableScheduler: true,
    onPromptsReady(prompts) {
      for (const prompt of prompts) void runPrompt(context, rootPath, workspaceId, prompt)
    },
  })
  automationSystems.set(rootPath, system)
}

/** Each run is written down when it ends, since others may go on for long. */
async function runPrompt(
  context: SessionContext,
  rootPath: string,
  workspaceId: string,
  pending: PendingPrompt,
): Promise<void> {
  const { matcherId, automationName, prompt } = pending
  let outcome: { sessionId?: string; error?: string }
  try {
    const run = await context.operations.executePromptAutomation(workspaceId, pending)
    outcome = await run.ended
  } catch (error) {
    outcome = { error: errorText(error) || 'Unknown error' }
  }
  if (outcome.error) context.log.error(`Automation "${automationName}" failed:`, outcome.error)
  if (!matcherId) return
  appendAutomationHistoryEntry(rootPath, createPromptHistoryEntry(matcherId, { ...outcome, prompt }))
}
