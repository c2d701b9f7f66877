/*
 * Types what a client can ask of the server as a whole: its workspaces, status, health, active
 * sessions and home folder. Storage problems reach a window in two ways, so it needs both the
 * request for those already waiting and the push for later ones. The status push is empty and only
 * tells a listener to ask for the report again.
 */
import type { HealthCheck, ServerReport, WorkspaceInfo } from '../app-requests'
import { call, push } from '../contract'
import type { ActiveSessionInfo } from '../session-requests'
import type { StorageProblem } from '../../utils/storage-problems'

/**
 * Method and channel names differ in places: `getServerReport` uses `server:getStatus`, and
 * `getServerHomeDir` uses `server:homeDir`. The shutdown notice gives its grace period in
 * milliseconds, so 5000 means five seconds.
 */
export const SERVER_INFO = {
  getServerWorkspaces: call<() => Promise<WorkspaceInfo[]>>('server:getWorkspaces'),
  createServerWorkspace: call<(name: string) => Promise<WorkspaceInfo>>('server:createWorkspace'),
  getServerReport: call<() => Promise<ServerReport>>('server:getStatus'),
  getServerHealth: call<() => Promise<HealthCheck>>('server:getHealth'),
  getActiveSessions: call<() => Promise<ActiveSessionInfo[]>>('server:getActiveSessions'),
  onServerShuttingDown:
    push<[notice: { reason: string; graceMs: number; timestamp: number }]>('server:shuttingDown'),
  onServerStatusChanged: push<[]>('server:statusChanged'),
  /** Those that no window has heard of yet; later ones are pushed. */
  takeStorageProblems: call<() => Promise<StorageProblem[]>>('server:takeStorageProblems'),
  onStorageProblem: push<[problem: StorageProblem]>('server:storageProblem'),
  getServerHomeDir: call<() => Promise<string>>('server:homeDir'),
}
