import type { AcpMcpServer } from '@lumet/shared/dadud/core/agent-types'
import type { SessionContext } from '../session-context'
import { applyTavrelSessionContext } from './warehouse-context'

/** Reaches all live agents of a workspace at once; those to come get theirs when they are made. */
export function setWorkspaceExtraMcpServers(
  { sessions, log }: SessionContext,
  workspaceId: string,
  servers: AcpMcpServer[],
): void {
  for (const { id, workspace, dadud } of sessions.values()) {
    if (workspace.id !== workspaceId) continue
    try {
      dadud?.setExtraMcpServers?.(servers)
    } catch (error) {
      log.warn(`Failed to change the agent of session ${id}:`, error)
    }
  }
}

/** The text stands after what the agents are told of the warehouse, and in place of a workflow's own instructions. */
export function setWorkspaceExtraSystemPrompt(
  context: SessionContext,
  workspaceId: string,
  text: string,
): void {
  for (const managed of context.sessions.values()) {
    if (managed.workspace.id !== workspaceId || !managed.dadud) continue
    managed.extraSystemPrompt = text
    applyTavrelSessionContext(context, managed.id)
  }
}
