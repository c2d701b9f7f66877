import type { PermissionRequest } from '@lumet/shared/dadud/permission-request'
import type { ToolDisplayMeta } from '@lumet/shared/sessions/message-types'
import { SESSION_TOOL_PREFIX } from '@lumet/shared/dadud/session-tools'
import { followLinks } from '@lumet/shared/utils/path-containment'
import { expandPath } from '@lumet/shared/utils/paths'
import { parseCommands } from '@lumet/session-tools-core/browser/parse-command'
import type { ManagedSession } from '../managed-session'
import type { SessionContext } from '../session-context'
import type { AgentEvent } from '../turns/translate-agent-events'
import { findOwnWindow } from './browser-window-target'
import { findSeenId } from './seen-pages'

/** They look after the window, or only ask; the agent does nothing in the page. */
const COMMANDS_WITHOUT_OVERLAY = [
  '--help',
  '-h',
  'help',
  'open',
  'windows',
  'focus',
  'release',
  'close',
  'hide',
]

export function isBrowserTool(toolName: string): boolean {
  return /(^|__)browser_tool$/i.test(toolName.trim())
}

/** A text may hold several commands; a list is one, in parts. */
function getBrowserToolCommandVerbs(input: Record<string, unknown> | undefined): string[] {
  const { command } = input ?? {}
  const texts = Array.isArray(command)
    ? [String(command[0])]
    : typeof command === 'string'
      ? command.split(/[;\n]/)
      : []
  return texts.map((text) => text.trim().split(/\s+/)[0]!.toLowerCase()).filter(Boolean)
}

export function shouldActivateBrowserOverlay(toolName: string, input?: Record<string, unknown>): boolean {
  const verbs = getBrowserToolCommandVerbs(input)
  return isBrowserTool(toolName) && verbs.some((verb) => !COMMANDS_WITHOUT_OVERLAY.includes(verb))
}

/** Shows in the session's browser that the agent is at work there. The call may still be refused, so it opens none. */
export function showBrowserControl(
  { browserPanes }: Pick<SessionContext, 'browserPanes'>,
  managed: ManagedSession,
  { toolName, input, displayName, intent }: AgentEvent<'tool_start'>,
  displayMeta?: ToolDisplayMeta,
): void {
  if (!browserPanes || !shouldActivateBrowserOverlay(toolName, input)) return
  const name = displayMeta?.displayName ?? displayName ?? toolName
  // An agent that gives no reason repeats the tool's name.
  browserPanes.setDadudControl(managed.id, { displayName: name, ...(intent !== toolName && { intent }) })
}

/** The files that an upload names by a link, which a folder from elsewhere may bring along. */
function describeLinks(command: unknown): string {
  // Nobody has checked yet what the model gave.
  const files = parseCommands(Array.isArray(command) ? command.map(String) : String(command))
    .filter(({ verb }) => verb === 'upload')
    .flatMap(({ args: [, ...paths] }) => paths.map((path) => expandPath(path)))
  const links = files.filter((path) => followLinks(path) !== path)
  return links.map((path) => `${path} → ${followLinks(path)}`).join('\n')
}

/** Who is asked whether a site may have a file wants to know which of both. A reference such as "@e5" says nothing of it. */
export function nameUploadSite(
  { browserPanes }: Pick<SessionContext, 'browserPanes'>,
  managed: ManagedSession,
  { toolName, toolInput }: PermissionRequest,
): Partial<PermissionRequest> {
  // A server's tool may have the same name, and is given more.
  const isOwnTool = toolName === `${SESSION_TOOL_PREFIX}browser_tool`
  const verbs = isOwnTool ? getBrowserToolCommandVerbs(toolInput) : []
  const last = verbs.lastIndexOf('upload')
  if (last < 0) return {}
  // Whatever runs before it may lead to another page.
  const isOfThisPage = verbs.slice(0, last).every((verb) => verb === 'upload')
  const page = browserPanes && findOwnWindow(browserPanes.listInstances(), managed.id, findSeenId(managed))
  const refs = JSON.stringify(toolInput?.command).match(/@?\be\d+\b/g) ?? []
  const isInPage = isOfThisPage && page && !refs.some((ref) => browserPanes.isOfOtherSite(page.id, ref))
  const { protocol, host } = (isInPage && URL.parse(page.url)) || {}
  const links = describeLinks(toolInput?.command)
  // Without what else the agent gave, such as a site of its own choice.
  return {
    toolInput: {
      ...(host && { site: `${protocol}//${host}` }),
      command: toolInput?.command,
      ...(links && { links }),
    },
  }
}

/** The user takes over: the session's browsers stay open and are nobody's. */
export async function releaseBrowserPanes(
  { browserPanes }: Pick<SessionContext, 'browserPanes'>,
  sessionId: string,
): Promise<void> {
  await browserPanes?.clearVisualsForSession(sessionId)
  browserPanes?.unbindAllForSession(sessionId)
}
