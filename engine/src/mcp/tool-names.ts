import { makeSafeName } from '@lumet/shared/utils/safe-name'

/** The app's own server, with its own tools and those of all sources. */
export const APP_SERVER_NAME = 'lumet_sources'

/** Model endpoints take names of at most 64 letters, digits, underscores and hyphens. */
export function toModelName(trueName: string): string {
  return makeSafeName(trueName, { forbidden: /[^A-Za-z0-9_-]/g, joint: '_', maxLength: 64 })
}

/** As rules name the tool, and the app shows it. */
export function trueNameFor(serverName: string, toolName: string): string {
  // There, the source's name stands in the tool's name already.
  return serverName === APP_SERVER_NAME ? `mcp__${toolName}` : `mcp__${serverName}__${toolName}`
}
