import { SESSION_TOOL_PREFIX } from './session-tools'

/** From the time when each command of the browser was a tool. */
const LEGACY_BROWSER_TOOL_ALIASES = new Set(
  `open navigate snapshot click click_at fill select screenshot screenshot_region console window_resize network wait key
  downloads scroll back forward evaluate`
    .split(/\s+/)
    .map((command) => `browser_${command}`),
)

function stripSessionPrefix(toolName: string): string {
  const prefix = [SESSION_TOOL_PREFIX, 'session__'].find((candidate) => toolName.startsWith(candidate)) ?? ''
  return toolName.slice(prefix.length)
}

/** Under any server's name, and under its older names. */
export function isBrowserToolNameOrAlias(toolName: string): boolean {
  const name = toolName.trim()
  if (/(^|__)browser_tool$/i.test(name)) return true
  return LEGACY_BROWSER_TOOL_ALIASES.has(stripSessionPrefix(name))
}
