/*
 * Builds the starting values of what one server's sessions share. They are made anew at each call,
 * so two contexts have no collection in common. The manager spreads the result into its context
 * and adds the four parts that the return type leaves out.
 */
import type { Logger } from '@lumet/core/scoped-logger'
import { PrivilegedExecutionBroker } from '../services/privileged-execution-broker'
import { RunsAtWork } from './automations/runs-at-work'
import { PendingDeletions } from './engine-sessions/pending-deletions'
import { InitGate } from './init-gate'
import type { SessionContext } from './session-context'
import { SessionMap } from './session-map'
import { DeletedShares } from './sharing/deleted-shares'
import { ApprovedPlans } from './turns/approved-plans'
import { KeptInstructions } from './agents/kept-instructions'
import { UnfinishedMessages } from './turns/unfinished-messages'

/** What the rooms of the session manager share, as a server starts with it. */
export function createSessionState(
  log: Logger,
): Omit<SessionContext, 'hooks' | 'sendEvent' | 'persist' | 'operations'> {
  // `sessions` is a `SessionMap`, so that a lookup by a former id still works.
  // `approvalModeWrites` starts as a resolved promise, so waiting for it before there was any
  // write ends at once.
  return {
    sessions: new SessionMap(),
    initGate: new InitGate(),
    isStopping: false,
    knownWorkspaces: new Map(),
    missedSessions: new Set(),
    missedWorkspaces: new Set(),
    configWatchers: new Map(),
    automationSystems: new Map(),
    labelsOfUser: new Set(),
    browserPanes: null,
    sourceRuntime: null,
    connectionModels: null,
    messaging: null,
    globalPermissionMode: 'ask',
    modeChoices: 0,
    approvalModeWrites: Promise.resolve(),
    isModeStored: true,
    eventSink: null,
    // Can be called from the start, unlike the null fields above, and then answers that there is
    // no client.
    pickClient: () => undefined,
    getWriter: () => undefined,
    originClients: new Map(),
    unfinished: new UnfinishedMessages(),
    runsAtWork: new RunsAtWork(),
    deletedShares: new DeletedShares(log),
    approvedPlans: new ApprovedPlans(),
    instructions: new KeptInstructions(),
    viewedSessions: new Map(),
    pendingDeltas: new Map(),
    deltaFlushTimers: new Map(),
    pendingPermissions: new Map(),
    privilegedBroker: new PrivilegedExecutionBroker(log),
    adminApprovals: new Map(),
    taskSessions: new Map(),
    engineMirror: {
      agents: new Map(),
      syncedAt: new Map(),
      running: new Map(),
      unreachable: new Set(),
      pendingDeletions: new PendingDeletions(),
    },
    log,
  }
}
