import type { LlmConnectionWithStatus } from '@lumet/shared/config/config-types'
import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import type { PermissionMode } from '@lumet/shared/dadud/permission-mode'
import type { PermissionRequest } from '@lumet/shared/dadud/permission-request'
import type { CredentialRequest } from '@lumet/shared/protocol/session-events'
import { atom } from 'jotai'
import { workspaceSettingsAtom } from './page-cells'
import type { SessionOptions } from './session-options'

export type AppState = 'loading' | 'onboarding' | 'reauth' | 'workspace-picker' | 'ready'

export const appStateAtom = atom<AppState>('loading')

export const workspacesAtom = atom<Workspace[]>([])
export const windowWorkspaceIdAtom = atom<string | null>(null)

export const windowWorkspaceAtom = atom((get) => {
  const id = get(windowWorkspaceIdAtom)
  return get(workspacesAtom).find((workspace) => workspace.id === id) ?? null
})

/** Where the workspace lies on its server, which alone knows that when it is another machine. */
export const workspaceFolderAtom = atom((get) => {
  const workspace = get(windowWorkspaceAtom)
  return workspace?.remoteServer ? get(workspaceSettingsAtom)?.rootPath : workspace?.rootPath
})

/** Raised when the window comes to another server. There, the same id is another thing. */
export const serverVisitAtom = atom(0)

/** The page still shows what is on the server that it leaves, while its calls and events are the next one's. */
export const isBetweenServersAtom = atom(false)

/** Empty for this machine's own. What is half filled in for one server belongs to no other. */
export const windowServerUrlAtom = atom((get) => get(windowWorkspaceAtom)?.remoteServer?.url ?? '')

/** By which stored texts know their server, also after its address has changed. Empty for this machine's own. */
export const getServerKey = (workspace: Workspace | null | undefined): string =>
  workspace?.remoteServer ? workspace.id : ''

export const hasRemoteWorkspacesAtom = atom((get) => get(workspacesAtom).some((each) => each.remoteServer))

/** What the page asks of a server goes to that of the window's workspace. Whether this workspace lives there too. */
export function isOnWindowServer(windowWorkspace: Workspace | null, workspace: Workspace): boolean {
  return workspace.id === windowWorkspace?.id || (!windowWorkspace?.remoteServer && !workspace.remoteServer)
}

/** True from the first list on, also when that failed: the window's route is restored then. */
export const sessionsLoadedAtom = atom(false)
export const sessionListLoadingAtom = atom(false)
export const sessionLoadErrorAtom = atom<string | null>(null)

/** Workspaces whose sessions the server reads for the first time since the page was opened. */
export const refreshingWorkspacesAtom = atom<ReadonlySet<string>>(new Set<string>())

/** While sessions of the window's workspace may be on their way, an empty list doesn't say that there are none. */
export const ownListAwaitedAtom = atom(
  (get) =>
    get(sessionListLoadingAtom) ||
    !get(sessionsLoadedAtom) ||
    get(refreshingWorkspacesAtom).has(get(windowWorkspaceIdAtom) ?? ''),
)

/** Other workspaces whose sessions are still on their way. */
export const workspaceSessionSnapshotLoadingIdsAtom = atom<ReadonlySet<string>>(new Set<string>())

/** The sessions that shall go to another server: while there are some, the window asks to which. */
export const sendToWorkspaceAtom = atom<string[]>([])

export type ResourceKind = 'source' | 'skill' | 'automation'

export interface ResourcesToSend {
  kind: ResourceKind
  /** Slugs; ids of automations. */
  ids: string[]
  /** What messages call them: the name of one, or how many there are. */
  label: string
}

/** What shall be copied to another workspace, likewise. */
export const resourcesToSendAtom = atom<ResourcesToSend | null>(null)

export const llmConnectionsAtom = atom<LlmConnectionWithStatus[]>([])
export const workspaceDefaultLlmConnectionAtom = atom(
  (get) => get(workspaceSettingsAtom)?.defaultLlmConnection,
)

/** The head of a session's queue is on show. A session that waits for nothing has no entry. */
export const pendingPermissionsAtom = atom<ReadonlyMap<string, PermissionRequest[]>>(new Map())
export const pendingCredentialsAtom = atom<ReadonlyMap<string, CredentialRequest[]>>(new Map())

export const sessionOptionsAtom = atom<ReadonlyMap<string, SessionOptions>>(new Map())

/** Read from the server before anything shows it. */
export const globalPermissionModeAtom = atom<PermissionMode>('ask')
/** Chosen by the user, while the server is silent: nobody knows whether it holds. */
export const unansweredModeAtom = atom<PermissionMode | undefined>(undefined)

export const notificationsEnabledAtom = atom(false)

/** Steps of the agent are told in words, not by their commands. */
export const richToolDescriptionsAtom = atom(true)
