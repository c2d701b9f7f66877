import { getColorTheme, setColorTheme } from '@lumet/shared/config/app-settings'
import { loadAppTheme, loadPresetTheme, loadPresetThemes } from '@lumet/shared/config/appearance/theme-files'
import {
  getWorkspaceColorTheme,
  setWorkspaceColorTheme,
} from '@lumet/shared/config/workspaces/workspace-folder'
import { getWorkspaces } from '@lumet/shared/config/workspaces/workspace-registry'
import { RPC_CHANNELS } from '@lumet/shared/protocol/channel-names'
import type { RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import { registerHandlers } from '../register-handlers'

const { theme: CHANNELS } = RPC_CHANNELS

export const HANDLED_CHANNELS = [
  CHANNELS.GET_APP,
  CHANNELS.GET_PRESETS,
  CHANNELS.LOAD_PRESET,
  CHANNELS.GET_COLOR_THEME,
  CHANNELS.SET_COLOR_THEME,
  CHANNELS.BROADCAST_PREFERENCES,
  CHANNELS.GET_WORKSPACE_COLOR_THEME,
  CHANNELS.SET_WORKSPACE_COLOR_THEME,
  CHANNELS.GET_ALL_WORKSPACE_THEMES,
  CHANNELS.BROADCAST_WORKSPACE_THEME,
] as const

/** The look of the app and of single workspaces. A window tells the others itself what it changed. */
export function registerThemesHandlers(server: RpcServer): void {
  const findRoot = (workspaceId: string): string | undefined =>
    getWorkspaces().find(({ id }) => id === workspaceId)?.rootPath

  registerHandlers(server, HANDLED_CHANNELS, {
    [CHANNELS.GET_APP]: () => loadAppTheme(),
    [CHANNELS.GET_PRESETS]: () => loadPresetThemes(),
    [CHANNELS.LOAD_PRESET]: (_ctx, themeId: string) => loadPresetTheme(themeId),
    [CHANNELS.GET_COLOR_THEME]: () => getColorTheme(),
    [CHANNELS.SET_COLOR_THEME]: (_ctx, themeId: string) => setColorTheme(themeId),
    [CHANNELS.BROADCAST_PREFERENCES]: (_ctx, preferences: unknown) =>
      server.push(CHANNELS.PREFERENCES_CHANGED, { to: 'all' }, preferences),

    [CHANNELS.GET_WORKSPACE_COLOR_THEME]: (_ctx, workspaceId: string) => {
      const rootPath = findRoot(workspaceId)
      return (rootPath && getWorkspaceColorTheme(rootPath)) || null
    },
    [CHANNELS.SET_WORKSPACE_COLOR_THEME]: (_ctx, workspaceId: string, themeId: string | null) => {
      const rootPath = findRoot(workspaceId)
      if (rootPath) setWorkspaceColorTheme(rootPath, themeId ?? undefined)
    },
    [CHANNELS.GET_ALL_WORKSPACE_THEMES]: () =>
      Object.fromEntries(getWorkspaces().map(({ id, rootPath }) => [id, getWorkspaceColorTheme(rootPath)])),
    [CHANNELS.BROADCAST_WORKSPACE_THEME]: (_ctx, workspaceId: string, themeId: string | null) =>
      server.push(CHANNELS.WORKSPACE_THEME_CHANGED, { to: 'all' }, { workspaceId, themeId }),
  })
}
