import { isSessionConnectionUnavailable } from '@lumet/shared/config/connections/connection-choice'
import type { CreateSessionOptions } from '@lumet/shared/protocol/session-requests'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { atom } from 'jotai'
import { NEW_SESSION_DRAFT_ID, newSessionDraftAtom, workspaceSettingsAtom } from './page-cells'
import { llmConnectionsAtom, windowWorkspaceAtom } from './window-state'

/** What the sessions have in common in whose list the new one shall stand. */
export const draftPlaceAtom = atom<CreateSessionOptions>({})

/** What the new session will be made with. What is left out, the server takes from the workspace. */
export const draftOptionsAtom = atom((get): CreateSessionOptions => {
  const options = { ...get(draftPlaceAtom), ...get(newSessionDraftAtom).createOptions }
  if (!isSessionConnectionUnavailable(options.llmConnection, get(llmConnectionsAtom))) return options
  return { ...options, llmConnection: undefined, model: undefined }
})

/** The unsent chat as a session, with the workspace's defaults in it. */
export const draftSessionAtom = atom((get): Session => {
  const { message } = get(newSessionDraftAtom)
  const workspace = get(windowWorkspaceAtom)
  const settings = get(workspaceSettingsAtom)
  const options = get(draftOptionsAtom)
  const { workingDirectory: folder = settings?.workingDirectory } = options
  return {
    id: NEW_SESSION_DRAFT_ID,
    workspaceId: workspace?.id ?? '',
    workspaceName: workspace?.name ?? '',
    workspaceRootPath: workspace?.rootPath ?? '',
    messages: message ? [message] : [],
    messageCount: 0,
    isProcessing: message !== undefined,
    permissionMode: options.permissionMode,
    thinkingLevel: options.thinkingLevel ?? settings?.thinkingLevel,
    model: options.model,
    llmConnection: options.llmConnection,
    workingDirectory: folder === 'user_default' || folder === 'none' ? undefined : folder,
    enabledSourceSlugs: options.enabledSourceSlugs ?? settings?.enabledSourceSlugs,
    sessionStatus: options.sessionStatus ?? 'todo',
    labels: options.labels,
    dataSourceId: options.dataSourceId,
  }
})
