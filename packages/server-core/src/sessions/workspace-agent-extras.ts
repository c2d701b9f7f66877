import type { AcpMcpServer, Agent } from '@lumet/shared/dadud/core/agent-types'
import type { SessionContext } from './session-context'

// Changes that reach all live agents of a workspace at once; those to come get theirs when they are made.

export function setWorkspaceExtraMcpServers(
  context: SessionContext,
  workspaceId: string,
  servers: AcpMcpServer[],
): void {
  forEachAgent(context, workspaceId, (agent) => agent.setExtraMcpServers?.(servers))
}

export function setWorkspaceExtraSystemPrompt(
  context: SessionContext,
  workspaceId: string,
  text: string,
): void {
  forEachAgent(context, workspaceId, (agent) => agent.setExtraSystemPrompt?.(text))
}

function forEachAgent(
  { sessions, log }: SessionContext,
  workspaceId: string,
  change: (agent: Agent) => void,
): void {
  for (const { id, workspace, dadud } of sessions.values()) {
    if (workspace.id !== workspaceId || !dadud) continue
    try {
      change(dadud)
    } catch (error) {
      log.warn(`Failed to change the agent of session ${id}:`, error)
    }
  }
}
