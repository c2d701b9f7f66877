import { isRecord } from '@lumet/core/is-record'
import { atomicWriteFileSync, readJsonFileSync } from '@lumet/shared/utils/json-files'
import { existsSync, mkdirSync } from 'node:fs'
import { join } from 'node:path'
import type { Bounds } from '../../shell/shell-types'
import { mainLog } from '../logs/main-log'
import { getUserDataDir } from '@lumet/shared/config/user-folder'

export interface SavedWindow {
  type: 'main'
  /** Empty for a window in which no workspace was chosen yet. */
  workspaceId: string
  bounds: Bounds
  focused?: true
  url?: string
}

export interface WindowState {
  windows: SavedWindow[]
  lastFocusedWorkspaceId?: string
}

const getPath = () => join(getUserDataDir(), 'window-state.json')

export function saveWindowState(state: WindowState): void {
  try {
    mkdirSync(getUserDataDir(), { recursive: true })
    atomicWriteFileSync(getPath(), JSON.stringify(state, null, 2))
    mainLog.info('[WindowState] Saved window state:', state.windows.length, 'windows')
  } catch (error) {
    mainLog.error('[WindowState] Failed to save window state:', error)
  }
}

/** Null when there is none that can be used. */
export function loadWindowState(): WindowState | null {
  try {
    if (!existsSync(getPath())) return null
    const state = readJsonFileSync(getPath())
    if (isRecord(state) && Array.isArray(state.windows)) {
      mainLog.info('[WindowState] Loaded window state:', state.windows.length, 'windows')
      return state as unknown as WindowState
    }
    mainLog.warn('[WindowState] Invalid window state file, ignoring')
  } catch (error) {
    mainLog.error('[WindowState] Failed to load window state:', error)
  }
  return null
}

/** The workspace to start with: the one that had the focus, else the first of an open window, that still exists. */
export function chooseStartWorkspace<Entry extends { id: string }>(
  state: WindowState | null,
  workspaces: Entry[],
): Entry | undefined {
  const wanted = [
    state?.lastFocusedWorkspaceId,
    ...(state?.windows ?? []).map((window) => (isRecord(window) ? window.workspaceId : undefined)),
  ]
  const known = wanted.map((id) => workspaces.find((workspace) => workspace.id === id)).find(Boolean)
  return known ?? workspaces[0]
}
