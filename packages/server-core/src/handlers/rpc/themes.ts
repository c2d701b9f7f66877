/*
 * Reads and stores the colour theme of the app and of single workspaces, and passes on theme
 * changes between windows. Storing and telling are separate calls: a setter pushes nothing, and a
 * broadcast call saves nothing, so a window that changes a theme has to make both.
 */
import { getColorTheme, setColorTheme } from '@lumet/shared/config/app-settings'
import { loadAppTheme, loadPresetTheme, loadPresetThemes } from '@lumet/shared/config/appearance/theme-files'
import {
  getWorkspaceColorTheme,
  setWorkspaceColorTheme,
} from '@lumet/shared/config/workspaces/workspace-folder'
import { getWorkspaces } from '@lumet/shared/config/workspaces/workspace-registry'
import { THEMES } from '@lumet/shared/protocol/contracts/themes'
import type { RpcServer } from '@lumet/shared/protocol/rpc-contracts'
import { registerHandlers } from '../register-handlers'

/** The look of the app and of single workspaces. A window tells the others itself what it changed. */
export function registerThemesHandlers(server: RpcServer): void {
  // Gives undefined for an unknown workspace instead of throwing, so reading its theme yields null
  // and setting it does nothing.
  const findRoot = (workspaceId: string): string | undefined =>
    getWorkspaces().find(({ id }) => id === workspaceId)?.rootPath

  registerHandlers(server, THEMES, {
    getAppTheme: () => loadAppTheme(),
    loadPresetThemes: () => loadPresetThemes(),
    loadPresetTheme: (_ctx, themeId) => loadPresetTheme(themeId),
    getColorTheme: () => getColorTheme(),
    setColorTheme: (_ctx, themeId) => setColorTheme(themeId),
    broadcastThemePreferences: (_ctx, preferences) =>
      server.push(THEMES.onThemePreferencesChange, { to: 'all' }, preferences),

    getWorkspaceColorTheme: (_ctx, workspaceId) => {
      const rootPath = findRoot(workspaceId)
      // Turns both an unknown workspace and one without a theme into null.
      return (rootPath && getWorkspaceColorTheme(rootPath)) || null
    },
    setWorkspaceColorTheme: (_ctx, workspaceId, themeId) => {
      const rootPath = findRoot(workspaceId)
      // The client sends null for "no theme of its own", which the setter takes as undefined.
      if (rootPath) setWorkspaceColorTheme(rootPath, themeId ?? undefined)
    },
    getAllWorkspaceThemes: () =>
      Object.fromEntries(getWorkspaces().map(({ id, rootPath }) => [id, getWorkspaceColorTheme(rootPath)])),
    broadcastWorkspaceThemeChange: (_ctx, workspaceId, themeId) =>
      server.push(THEMES.onWorkspaceThemeChange, { to: 'all' }, { workspaceId, themeId }),
  })
}
