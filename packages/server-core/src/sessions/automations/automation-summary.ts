/*
 * Sums up a workspace's automations from the system that is registered under its root path.
 */
import { getWorkspaceByNameOrId } from '@lumet/shared/config/workspaces/workspace-registry'
import type { SessionContext } from '../session-context'

/** How many matchers a workspace's automations have, and whether their scheduler runs. */
export function getWorkspaceAutomationSummary(
  { automationSystems }: SessionContext,
  workspaceNameOrId: string,
): { automationCount: number; schedulerRunning: boolean } {
  const workspace = getWorkspaceByNameOrId(workspaceNameOrId)
  const automations = workspace && automationSystems.get(workspace.rootPath)
  // An unknown workspace, or one without a system or config, counts as 0. Lists of two and one
  // matchers are flattened to 3.
  const matchers = Object.values(automations?.getConfig()?.automations ?? {}).flat()
  return {
    automationCount: matchers.length,
    schedulerRunning: automations ? !automations.isDisposed() : false,
  }
}
