/*
 * Types the calls that read and change a session's model and a workspace's settings. The push
 * about changed settings carries only the workspace id, so a listener that wants the new values
 * has to read them again. The generic `Key` of the update call ties the value's type to the
 * setting it is given for.
 */
import type { WorkspaceSettings } from '../app-requests'
import { call, localCall, push } from '../contract'

export const WORKSPACE_SETTINGS = {
  getSessionModel: call<(sessionId: string) => Promise<string | null>>('session:getModel'),
  setSessionModel:
    call<
      (sessionId: string, workspaceId: string, model: string | null, connection?: string) => Promise<void>
    >('session:setModel'),
  openFolderDialog: localCall<() => Promise<string | null>>('dialog:openFolder'),
  getWorkspaceSettings:
    call<(workspaceId: string) => Promise<WorkspaceSettings | null>>('workspaceSettings:get'),
  updateWorkspaceSetting:
    call<
      <Key extends keyof WorkspaceSettings>(
        workspaceId: string,
        key: Key,
        value: WorkspaceSettings[Key],
      ) => Promise<void>
    >('workspaceSettings:update'),
  onWorkspaceSettingsChanged: push<[workspaceId: string]>('workspaceSettings:changed'),
}
