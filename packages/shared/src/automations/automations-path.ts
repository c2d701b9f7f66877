/*
 * Settles where a workspace's automations lie: directly in its root folder.
 */
import { join } from 'node:path'

export const AUTOMATIONS_CONFIG_FILE = 'automations.json'

export function resolveAutomationsConfigPath(workspaceRoot: string): string {
  return join(workspaceRoot, AUTOMATIONS_CONFIG_FILE)
}
