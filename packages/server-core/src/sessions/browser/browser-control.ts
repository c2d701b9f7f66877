import type { ToolDisplayMeta } from '@lumet/shared/sessions/message-types'
import type { ManagedSession } from '../managed-session'
import type { SessionContext } from '../session-context'
import type { AgentEvent } from '../turns/translate-agent-events'

/** They look after the window, or only ask; the agent does nothing in the page. */
const COMMANDS_WITHOUT_OVERLAY = ['--help', '-h', 'help', 'open', 'release', 'close', 'hide']

export function isBrowserTool(toolName: string): boolean {
  return /(^|__)browser_tool$/i.test(toolName.trim())
}

function getBrowserToolCommandVerb(input: Record<string, unknown> | undefined): string {
  const command = typeof input?.command === 'string' ? input.command : ''
  return command.trim().split(/\s+/)[0]!.toLowerCase()
}

export function shouldActivateBrowserOverlay(toolName: string, input?: Record<string, unknown>): boolean {
  const verb = getBrowserToolCommandVerb(input)
  return isBrowserTool(toolName) && verb !== '' && !COMMANDS_WITHOUT_OVERLAY.includes(verb)
}

/** Shows in the session's browser that the agent is at work there. */
export function showBrowserControl(
  { browserPanes }: Pick<SessionContext, 'browserPanes'>,
  managed: ManagedSession,
  { toolName, input, displayName, intent }: AgentEvent<'tool_start'>,
  displayMeta?: ToolDisplayMeta,
): void {
  if (!browserPanes || !shouldActivateBrowserOverlay(toolName, input)) return
  browserPanes.getOrCreateForSession(managed.id)
  const name = displayMeta?.displayName ?? displayName ?? toolName
  browserPanes.setDadudControl(managed.id, { displayName: name, intent })
}

/** The user takes over: the session's browsers stay open and are nobody's. */
export async function releaseBrowserPanes(
  { browserPanes }: Pick<SessionContext, 'browserPanes'>,
  sessionId: string,
): Promise<void> {
  await browserPanes?.clearVisualsForSession(sessionId)
  browserPanes?.unbindAllForSession(sessionId)
}
