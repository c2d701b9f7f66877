import { ensureDefaultConversationWorkspace } from '@lumet/shared/config/workspaces/default-workspace'
import { getWorkspaces } from '@lumet/shared/config/workspaces/workspace-registry'
import { mainLog } from '../logs/main-log'
import type { WindowManager } from './window-manager'
import { chooseStartWorkspace, loadWindowState } from './window-state'

/** One window, however many were open before. Without a workspace its page lets the user choose one. */
export async function createInitialWindows(
  windows: WindowManager,
  isThinClient: boolean,
  startEngine?: (workspaceId: string) => void,
): Promise<void> {
  if (isThinClient) {
    // The workspaces that this machine knows are not those of the server; it remembers which was chosen there.
    const { lastFocusedWorkspaceId = '' } = loadWindowState() ?? {}
    await windows.createWindow({ workspaceId: process.env.LUMET_WORKSPACE_ID || lastFocusedWorkspaceId })
    return
  }
  if (getWorkspaces().length === 0) {
    ensureDefaultConversationWorkspace()
    mainLog.info('Created default conversation workspace on first run')
  }
  const workspace = chooseStartWorkspace(loadWindowState(), getWorkspaces())
  if (workspace && !workspace.remoteServer) startEngine?.(workspace.id)
  await windows.createWindow({ workspaceId: workspace?.id ?? '' })
}
