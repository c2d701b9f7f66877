/*
 * Makes the functions through which an agent's tools see and change sessions. They close over the
 * context, the calling session and its agent, and look up session state when they are called, not
 * when they are made. Names from the agent are turned into the ids of statuses and labels before
 * sessions are compared with them. Changes to labels and statuses carry along the automations that
 * caused the caller's work, and an activated source may leave a restart of the turn with the
 * agent.
 */
import { asSearched } from '@lumet/core/plain-signs'
import type { Agent } from '@lumet/shared/dadud/core/agent-types'
import { listLabels } from '@lumet/shared/labels/label-file'
import { extractLabelId } from '@lumet/shared/labels/label-entry'
import { resolveSessionLabels } from '@lumet/shared/labels/label-resolution'
import type { MessagingPlatform } from '@lumet/shared/protocol/messaging-types'
import { FALLBACK_STATUS_ID } from '@lumet/shared/statuses/default-statuses'
import { listStatuses } from '@lumet/shared/statuses/status-file'
import type {
  SessionInfo,
  SessionListOptions,
  SessionPage,
  SessionScopedToolCallbacks,
  SourceActivation,
} from '@lumet/session-tools-core/session-tool-callbacks'
import { isDeepStrictEqual } from 'node:util'
import { getCausingAutomations, type ManagedSession } from '../managed-session'
import type { SessionContext } from '../session-context'
import { sendDadudMessage } from './session-spawning'

const DEFAULT_PAGE_SIZE = 20
const MAX_PAGE_SIZE = 100

/** By which an agent works with its own session and the others; without an id, its own is meant. */
export function createSessionToolFunctions(context: SessionContext, managed: ManagedSession, agent: Agent) {
  const { operations, sessions, messaging } = context
  // An id that the map doesn't hold falls back to the caller's workspace, so names can still be
  // resolved there.
  const workspaceOf = (sessionId: string) => (sessions.get(sessionId) ?? managed).workspace
  const rootOf = (sessionId = managed.id) => workspaceOf(sessionId).rootPath
  return {
    // The default is evaluated at each call and so follows a changed id. The automations are those
    // of the caller, even when another session is changed.
    setSessionLabelsFn: (sessionId = managed.id, labels) =>
      operations.setSessionLabels(sessionId, labels, getCausingAutomations(managed)),
    setSessionStatusFn: (sessionId = managed.id, status) =>
      operations.setSessionStatus(sessionId, status, getCausingAutomations(managed)),
    getSessionInfoFn: (sessionId = managed.id) => {
      const session = sessions.get(sessionId)
      return session && describeSession(session)
    },
    listSessionsFn: (options) => listSessions(context, managed, options),
    resolveLabelsFn: (sessionId, labels) => resolveSessionLabels(labels, listLabels(rootOf(sessionId))),
    resolveStatusFn: (sessionId, status) => resolveStatus(rootOf(sessionId), status),
    sendDadudMessageFn: (sessionId, message, attachments) =>
      sendDadudMessage(context, managed, sessionId, message, attachments),
    activateSourceInSessionFn: (slug) => activateSource(managed, agent, slug),
    ...(messaging && {
      // Without messaging, the spread adds nothing and both functions are absent. Bindings are
      // compared with the id that the found session carries itself; an unknown id is compared as
      // given.
      getMessagingBindingsFn: (sessionId: string) =>
        messaging
          .getBindings(workspaceOf(sessionId).id)
          .filter((binding) => binding.sessionId === (sessions.get(sessionId)?.id ?? sessionId)),
      unbindMessagingChannelFn: (sessionId: string, platform?: MessagingPlatform) =>
        messaging.unbindSession(workspaceOf(sessionId).id, sessionId, platform),
    }),
  } satisfies Partial<SessionScopedToolCallbacks>
}

function describeSession(managed: ManagedSession): SessionInfo {
  const { id, name, labels = [], sessionStatus: status = 'todo', permissionMode = 'ask' } = managed
  const { createdAt = 0, workingDirectory, llmConnection, model, dadud } = managed
  const settings = { workingDirectory, llmConnection, model, isActive: dadud !== null }
  // An empty name gives way to the id too, which ?? would not do.
  return { id, name: name || id, labels, status, permissionMode, createdAt, ...settings }
}

async function listSessions(
  { operations }: SessionContext,
  { workspace }: ManagedSession,
  { status, label, search, sortBy = 'recent', limit = DEFAULT_PAGE_SIZE, offset = 0 }: SessionListOptions,
): Promise<SessionPage> {
  // After a start without windows, as at night, nobody has asked the engine yet, which alone knows the names of most.
  await operations.refreshExternalSessions(workspace.id, { isFirst: true })
  // Agents know them by the names that people see, and would take an empty list for the truth.
  const wantedStatus = status && (resolveStatus(workspace.rootPath, status).resolved ?? status)
  // If the label resolves to nothing, the destructuring default brings back the text as given, and
  // the search goes on with that.
  const [wantedLabel = label] = label
    ? resolveSessionLabels([label], listLabels(workspace.rootPath)).resolved
    : []
  // A label entry may carry a value: priority::3 is found by priority, through its id, as well as
  // by the whole entry.
  const hasLabel = (entry: string) => entry === wantedLabel || extractLabelId(entry) === wantedLabel
  // A session without a status counts as having the fallback one. The filters make a new array, so
  // the sorting below doesn't disturb the list that getSessions gave.
  const matching = operations
    .getSessions(workspace.id)
    .filter(({ sessionStatus }) => !status || (sessionStatus || FALLBACK_STATUS_ID) === wantedStatus)
    .filter((session) => !label || session.labels?.some(hasLabel))
    .filter((session) => !search || asSearched(session.name ?? '').includes(asSearched(search)))
  // Goes by the time of creation, newest first; sessions without one count as 0 and come last.
  if (sortBy === 'recent') matching.sort((a, b) => (b.createdAt ?? 0) - (a.createdAt ?? 0))
  if (sortBy === 'name') matching.sort((a, b) => (a.name ?? '').localeCompare(b.name ?? ''))
  if (sortBy === 'status') {
    matching.sort((a, b) => (a.sessionStatus ?? '').localeCompare(b.sessionStatus ?? ''))
  }
  // The cap applies to the page and not to the total, by which the agent sees that there is more:
  // of 120 matches, a limit of 500 gives 100, and an offset of 100 then gives the other 20. An
  // offset past the end gives an empty page.
  const page = matching.slice(offset, offset + Math.min(limit, MAX_PAGE_SIZE))
  return {
    total: matching.length,
    returned: page.length,
    sessions: page.map(({ id, name, labels = [], sessionStatus = 'todo', createdAt = 0 }) => ({
      id,
      name: name || id,
      labels,
      status: sessionStatus,
      createdAt,
    })),
  }
}

/** By its id, or by the name that people see. */
function resolveStatus(rootPath: string, text: string): { resolved?: string; available: string[] } {
  const statuses = listStatuses(rootPath)
  // An exact id goes first, so a status whose label happens to equal another one's id can't take
  // its place. Labels are compared without regard to case.
  const found =
    statuses.find(({ id }) => id === text) ??
    statuses.find(({ label }) => label.toLowerCase() === text.toLowerCase())
  return { resolved: found?.id, available: statuses.map(({ id }) => id) }
}

async function activateSource(
  { mcpPool }: ManagedSession,
  agent: Agent,
  sourceSlug: string,
): Promise<SourceActivation> {
  // A function, because the pool is read twice, before and after the activation. The underscores
  // after the slug keep crm from matching the tools of crm2. Without a pool it gives undefined.
  const listTools = () =>
    mcpPool?.getProxyToolDefs().filter(({ name }) => name.startsWith(`mcp__${sourceSlug}__`))
  // Has to be taken before the request, which may change the pool; taken later, the two lists
  // would be equal and the turn would not run again.
  const toolsBefore = listTools()
  if (!agent.onSourceActivationRequest) {
    return { ok: false, reason: 'Dadud has no activation callback wired' }
  }
  if (!(await agent.onSourceActivationRequest(sourceSlug))) {
    const reason =
      'Activation failed — source may be unusable (disabled/unauthenticated) or server build failed. Check session logs.'
    return { ok: false, reason }
  }
  // Running the turn again would help nothing, and an agent that tests the source in each turn would never end.
  if (toolsBefore?.length && isDeepStrictEqual(toolsBefore, listTools()))
    return { ok: true, availability: 'now' }
  // The turn runs again with the source's tools.
  const userMessage = agent.getCurrentTurnUserMessage()
  // The restart repeats the user's message, so without one none is requested, and the tools wait
  // for the next turn.
  if (userMessage) agent.setPendingSourceActivationRestart({ sourceSlug, userMessage })
  return { ok: true, availability: 'next-turn' }
}
