/*
 * Writes the places of the app's tools, scripts and guides into process.env, from which child
 * processes inherit them. It has to run before those are started, since a running process does not
 * see later changes. For uv, the user's choice comes first, then the bundled program, then
 * whatever PATH offers.
 */
import { existsSync } from 'node:fs'
import { delimiter, join, resolve } from 'node:path'
import type { Shell } from '../shell/shell-types'
import { isDebugMode } from './logs/debug-mode'
import { mainLog } from './logs/main-log'

/** Tells every process that is started from here on where the parts of the app lie. */
export function publishEnvironment(
  {
    isPackaged,
    appPath,
    resourcesPath,
    version,
  }: Pick<Shell, 'isPackaged' | 'appPath' | 'version'> & Partial<Pick<Shell, 'resourcesPath'>>,
  resourceBase: string,
): void {
  const exe = (name: string) => (process.platform === 'win32' ? `${name}.exe` : name)
  const tools = join(resourceBase, 'resources', 'bin')
  const platformTools = join(tools, `${process.platform}-${process.arch}`)
  const uv = join(platformTools, exe('uv'))
  const bun = join(resourceBase, 'vendor', 'bun', exe('bun'))
  const hasUv = existsSync(uv)
  const { LUMET_UV: named = '' } = process.env
  // Only a value with a slash or backslash is taken for a path and checked on disk; a bare name
  // such as 'my-uv' is left for PATH to resolve.
  const isPath = /[/\\]/.test(named)
  // Scripts run in other folders.
  const namedUv = isPath ? resolve(named) : named
  // A path that is gone comes from an older version of the app, which started this one.
  const ownUv = !isPath || existsSync(namedUv) ? namedUv : ''
  const commandsGuide = join(resourceBase, 'resources', 'docs', 'lumet-cli.md')
  // The app's tools come first in PATH and so win over installed ones of the same name. Entries
  // that are spread in under a condition leave an inherited value as it is when the condition
  // fails.
  Object.assign(process.env, {
    LUMET_IS_PACKAGED: String(isPackaged),
    LUMET_RESOURCES_BASE: resourceBase,
    LUMET_APP_ROOT: appPath,
    ...(resourcesPath && { LUMET_RESOURCES_PATH: resourcesPath }),
    LUMET_UV: ownUv || (hasUv ? uv : 'uv'),
    ...(existsSync(bun) && { LUMET_BUN: bun }),
    LUMET_SCRIPTS: join(resourceBase, 'resources', 'scripts'),
    LUMET_TAVREL_MCP_DIR: join(resourceBase, 'resources', 'tavrel-mcp-server'),
    LUMET_COMMANDS_ENTRY: join(appPath, 'packages', 'lumet-agents-commands', 'src', 'main'),
    LUMET_CLI_ENTRY: join(appPath, 'packages', 'lumet-cli', 'src', 'cli'),
    LUMET_COMMANDS_DOC_PATH: commandsGuide,
    LUMET_CLI_DOC_PATH: commandsGuide,
    LUMET_DADUD_VERSION: version,
    PATH: [tools, platformTools, process.env.PATH].filter(Boolean).join(delimiter),
    ...(isDebugMode && { LUMET_DEBUG: '1' }),
  })
  if (!hasUv && !ownUv) {
    mainLog.warn('Bundled uv binary missing, CLI document tools may fail unless uv is available on PATH.', {
      expectedUvPath: uv,
      usingLumetUv: 'uv',
    })
  }
}
