import { isSessionConnectionUnavailable } from '@lumet/shared/config/connections/connection-choice'
import type { CreateSessionOptions } from '@lumet/shared/protocol/session-requests'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { atom } from 'jotai'
import { atomFamily } from 'jotai-family'
import { dataSourceSelectionAtom } from './data-sources'
import { DBA_DRAFT_ID, sourcesAtom, unsentChatAtomFamily, workspaceSettingsAtom } from './page-cells'
import {
  llmConnectionsAtom,
  windowWorkspaceAtom,
  windowWorkspaceIdAtom,
  workspaceFolderAtom,
} from './window-state'

/** What the sessions have in common in whose list the new one shall stand. */
export const draftPlaceAtom = atom<CreateSessionOptions>({})

/** The one that is chosen over the diagnosis. */
export const diagnosisDatabaseAtom = atom<string>()

/** A diagnosis is about the selected data source, and may use all that the workspace knows. */
const diagnosisPlaceAtom = atom((get): CreateSessionOptions => {
  const selection = get(dataSourceSelectionAtom)
  const enabled = get(sourcesAtom).filter(({ config }) => config.enabled)
  return {
    dataSourceId: 'id' in selection ? selection.id : undefined,
    database: get(diagnosisDatabaseAtom),
    ...(enabled.length > 0 && { enabledSourceSlugs: enabled.map(({ config }) => config.slug) }),
  }
})

/** What the new session will be made with. What is left out, the server takes from the workspace. */
export const draftOptionsAtomFamily = atomFamily((draftId: string) =>
  atom((get): CreateSessionOptions => {
    const place = get(draftId === DBA_DRAFT_ID ? diagnosisPlaceAtom : draftPlaceAtom)
    const options = { ...place, ...get(unsentChatAtomFamily(draftId)).createOptions }
    if (!isSessionConnectionUnavailable(options.llmConnection, get(llmConnectionsAtom))) return options
    return { ...options, llmConnection: undefined, model: undefined }
  }),
)

/** An unsent chat as a session, with the workspace's defaults in it. */
export const createDraftSessionAtom = (draftId: string) =>
  atom((get): Session => {
    const { message } = get(unsentChatAtomFamily(draftId))
    const workspace = get(windowWorkspaceAtom)
    const settings = get(workspaceSettingsAtom)
    const options = get(draftOptionsAtomFamily(draftId))
    const { workingDirectory: folder = settings?.workingDirectory } = options
    return {
      id: draftId,
      // Known before the list that tells the rest.
      workspaceId: get(windowWorkspaceIdAtom) ?? '',
      workspaceName: workspace?.name ?? '',
      workspaceRootPath: get(workspaceFolderAtom) ?? '',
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
