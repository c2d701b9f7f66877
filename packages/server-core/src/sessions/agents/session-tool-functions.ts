import type { Agent } from '@lumet/shared/dadud/core/agent-types'
import { listLabels } from '@lumet/shared/labels/label-file'
import { resolveSessionLabels } from '@lumet/shared/labels/label-resolution'
import { listStatuses } from '@lumet/shared/statuses/status-file'
import type { ManagedSession } from '../managed-session'
import type { SessionContext } from '../session-context'
import { sendDadudMessage } from './session-spawning'

const DEFAULT_PAGE_SIZE = 20
const MAX_PAGE_SIZE = 100

export interface SessionListOptions {
  status?: string
  label?: string
  search?: string
  /** "recent" when absent. */
  sortBy?: string
  limit?: number
  offset?: number
}

export type SessionToolFunctions = ReturnType<typeof createSessionToolFunctions>

/** By which an agent works with its own session and the others; without an id, its own is meant. */
export function createSessionToolFunctions(context: SessionContext, managed: ManagedSession, agent: Agent) {
  const { operations, sessions } = context
  const { rootPath } = managed.workspace
  return {
    setSessionLabelsFn: (sessionId: string | undefined, labels: string[]) =>
      operations.setSessionLabels(sessionId ?? managed.id, labels),
    setSessionStatusFn: (sessionId: string | undefined, status: string) =>
      operations.setSessionStatus(sessionId ?? managed.id, status),
    getSessionInfoFn: (sessionId?: string) => {
      const session = sessions.get(sessionId ?? managed.id)
      return session && describeSession(session)
    },
    listSessionsFn: (options?: SessionListOptions) => listSessions(context, managed, options),
    resolveLabelsFn: (labels: string[]) => resolveSessionLabels(labels, listLabels(rootPath)),
    resolveStatusFn: (status: string) => resolveStatus(rootPath, status),
    sendDadudMessageFn: (
      sessionId: string,
      message: string,
      attachments?: { path: string; name?: string }[],
    ) => sendDadudMessage(context, managed, sessionId, message, attachments),
    activateSourceInSessionFn: (slug: string) => activateSource(agent, slug),
  }
}

function describeSession(managed: ManagedSession) {
  const { id, name, labels = [], sessionStatus: status = 'todo', permissionMode = 'ask' } = managed
  const { createdAt = 0, workingDirectory, llmConnection, model, dadud } = managed
  const settings = { workingDirectory, llmConnection, model, isActive: dadud !== null }
  return { id, name: name || id, labels, status, permissionMode, createdAt, ...settings }
}

function listSessions(
  { operations }: SessionContext,
  { workspace }: ManagedSession,
  {
    status,
    label,
    search,
    sortBy = 'recent',
    limit = DEFAULT_PAGE_SIZE,
    offset = 0,
  }: SessionListOptions = {},
) {
  const matching = operations
    .getSessions(workspace.id)
    .filter((session) => !status || session.sessionStatus === status)
    .filter((session) => !label || session.labels?.includes(label))
    .filter((session) => !search || session.name?.toLowerCase().includes(search.toLowerCase()))
  if (sortBy === 'recent') matching.sort((a, b) => (b.createdAt ?? 0) - (a.createdAt ?? 0))
  if (sortBy === 'name') matching.sort((a, b) => (a.name ?? '').localeCompare(b.name ?? ''))
  if (sortBy === 'status') {
    matching.sort((a, b) => (a.sessionStatus ?? '').localeCompare(b.sessionStatus ?? ''))
  }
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
  const found =
    statuses.find(({ id }) => id === text) ??
    statuses.find(({ label }) => label.toLowerCase() === text.toLowerCase())
  return { resolved: found?.id, available: statuses.map(({ id }) => id) }
}

type Activation = { ok: true; availability: 'next-turn' } | { ok: false; reason: string }

async function activateSource(agent: Agent, sourceSlug: string): Promise<Activation> {
  if (!agent.onSourceActivationRequest) {
    return { ok: false, reason: 'Dadud has no activation callback wired' }
  }
  if (!(await agent.onSourceActivationRequest(sourceSlug))) {
    const reason =
      'Activation failed — source may be unusable (disabled/unauthenticated) or server build failed. Check session logs.'
    return { ok: false, reason }
  }
  // The turn runs again with the source's tools.
  const userMessage = agent.getCurrentTurnUserMessage()
  if (userMessage) agent.setPendingSourceActivationRestart({ sourceSlug, userMessage })
  return { ok: true, availability: 'next-turn' }
}
