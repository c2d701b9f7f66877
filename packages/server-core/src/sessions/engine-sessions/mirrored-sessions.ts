import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import type { Agent, EngineSessionInfo, SessionHistory } from '@lumet/shared/dadud/core/agent-types'
import { setPermissionMode } from '@lumet/shared/dadud/permission-mode-state'
import { messageToStored } from '@lumet/shared/sessions/message-mapping'
import { getSessionFilePath, getSessionPath } from '@lumet/shared/sessions/session-folders'
import { EMPTY_TOKEN_USAGE, extractPreview, pickSessionFields } from '@lumet/shared/sessions/session-header'
import { requireSessionHeader } from '@lumet/shared/sessions/session-file'
import { loadSession, readSessionMetadata, saveSession } from '@lumet/shared/sessions/session-store'
import type { StoredSession } from '@lumet/shared/sessions/session-types'
import { findMovedFolder } from '@lumet/shared/utils/moved-folder'
import { isAbsent } from '@lumet/shared/utils/regular-files'
import { setDamagedAside } from '@lumet/shared/utils/stored-json'
import { existsSync, readdirSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { addListedSession } from '../load-sessions'
import {
  createManagedSession,
  getAutomationMetadata,
  isBusy,
  isOrvanCanonicalManagedSession,
  markEngineHistoryCurrent,
  type ManagedSession,
} from '../managed-session'
import type { SessionContext } from '../session-context'
import { flushManagedSession, withoutEngineFields } from '../session-persistence'
import { removeSession } from '../session-removal'
import { describeServerCalls } from '../turns/describe-calls'
import { canonicalizeOrvanManagedSessionId } from './engine-id-adoption'
import { syncExternalBackendTitleIfSupported } from './engine-session-changes'
import { applyEngineHistory } from './history-merge'

const PLACEHOLDER_TITLE = '(session)'
const PLACEHOLDER_TITLES = [PLACEHOLDER_TITLE, 'New chat', '新聊天']

/** The workspace's sessions by the engine sessions that they have, and had before. */
export interface EngineSessionOwners {
  current: Map<string, ManagedSession[]>
  formerIds: Set<string>
}

/** Once for a whole list: to look through all sessions for each of thousands would hold up the server. */
export function findOwners({ sessions }: SessionContext, workspaceId: string): EngineSessionOwners {
  const owners: EngineSessionOwners = { current: new Map(), formerIds: new Set() }
  for (const managed of sessions.values()) {
    const { workspace, sdkSessionId, formerSdkSessionIds = [] } = managed
    if (workspace.id !== workspaceId) continue
    for (const id of formerSdkSessionIds) owners.formerIds.add(id)
    if (!sdkSessionId) continue
    const others = owners.current.get(sdkSessionId)
    if (others) others.push(managed)
    else owners.current.set(sdkSessionId, [managed])
  }
  return owners
}

interface ListedSession {
  workspace: Workspace
  owners: EngineSessionOwners
  agent: Agent
  /** For sessions that have none of their own. The model is not among them: the engine's transcript names it. */
  settings: Pick<ManagedSession, 'llmConnection' | 'thinkingLevel'>
  info: EngineSessionInfo
  /** By the process's clock. */
  askedAt: number
}

/** A session made for an engine session that none of the app's sessions had, or one that took the engine's id. */
export function isMirror({ id, sdkSessionId }: ManagedSession): boolean {
  return id === sdkSessionId
}

function isPlaceholder(title: string | undefined): boolean {
  return !title || PLACEHOLDER_TITLES.includes(title)
}

/** Nothing is known of it yet that a list could show. */
export function isUnresolvedOrvanCanonicalMirror(managed: ManagedSession): boolean {
  const { isProcessing, messages, name, preview, lastMessageRole } = managed
  return (
    isMirror(managed) &&
    isOrvanCanonicalManagedSession(managed) &&
    !isProcessing &&
    !messages.some(isShown) &&
    isPlaceholder(name) &&
    !preview &&
    !lastMessageRole
  )
}

function isShown({ role, isHidden }: ManagedSession['messages'][number]): boolean {
  return role !== 'status' && !isHidden
}

/** Goes ahead of all that takes its time for each session: lists that are read meanwhile have the names of all. */
export function takeOverNames(
  listed: Omit<ListedSession, 'info'>,
  sessions: readonly EngineSessionInfo[],
): void {
  const { owners } = listed
  for (const info of sessions) {
    const title = info.title?.trim()
    const owner = selectManagedSessionBySdkSessionId(owners, info.sessionId)
    if (!owner || !title || isPlaceholder(title) || owners.formerIds.has(info.sessionId)) continue
    takeOverListing(owner, { ...listed, info }, title)
  }
}

/** True when a session stands for the listed one afterwards. */
export async function upsertExternalListedSession(
  context: SessionContext,
  listed: ListedSession,
): Promise<boolean> {
  const { info, askedAt } = listed
  const { sessionId, cwd } = info
  if (!sessionId || !cwd) return false
  if (context.engineMirror.pendingDeletions.has(sessionId, askedAt)) return false
  // What it holds is a part of another session by now.
  if (listed.owners.formerIds.has(sessionId)) return true

  const owner = selectManagedSessionBySdkSessionId(listed.owners, sessionId)
  if (!owner && context.sessions.has(sessionId)) return false
  if (owner) {
    await removeDuplicateExternalListedMirrors(context, listed.owners.current.get(sessionId)!, owner)
    if (!isBusy(owner)) await canonicalizeOrvanManagedSessionId(context, owner)
  }

  let title = info.title?.trim() || PLACEHOLDER_TITLE
  let history: SessionHistory | undefined
  if (isPlaceholder(title) && (!owner || isUnresolvedOrvanCanonicalMirror(owner))) {
    history = await loadExternalListedMessages(context, listed)
    // An engine session that was opened and never used.
    if (!history?.messages.length) return owner !== undefined
    title = extractPreview(history.messages.map(messageToStored)) ?? title
  }
  const managed = owner ?? (await addMirror(context, listed))
  if (!managed || managed.isDeleted) return false
  takeOverListing(managed, listed, title)
  const { name } = managed
  if (name) void syncExternalBackendTitleIfSupported(context, managed, name)
  if (history) {
    await describeServerCalls(managed, history.messages)
    applyEngineHistory(context, managed, history, 'provider-native session inspection')
    markEngineHistoryCurrent(managed)
  }
  return true
}

/** An app session rather than a mirror, and of several the most active. */
function selectManagedSessionBySdkSessionId(
  { current }: EngineSessionOwners,
  sdkSessionId: string,
): ManagedSession | undefined {
  const candidates = (current.get(sdkSessionId) ?? []).filter(({ isDeleted }) => !isDeleted)
  const ownSessions = candidates.filter((managed) => !isMirror(managed))
  const activity = ({ lastMessageAt = 0, lastUsedAt = 0 }: ManagedSession): number =>
    Math.max(lastMessageAt, lastUsedAt)
  return (ownSessions.length ? ownSessions : candidates).sort((a, b) => activity(b) - activity(a))[0]
}

async function removeDuplicateExternalListedMirrors(
  context: SessionContext,
  sessions: ManagedSession[],
  owner: ManagedSession,
): Promise<void> {
  const { sdkSessionId } = owner
  const mirror = sessions.find((managed) => managed !== owner && managed.id === sdkSessionId)
  if (!mirror || !isMirror(mirror) || isBusy(mirror) || !(await isBareMirror(mirror))) return
  context.log.info(`Removing duplicate provider-native mirror ${mirror.id}; owner is ${owner.id}`)
  await removeSession(context, mirror)
}

async function loadExternalListedMessages(
  context: SessionContext,
  { agent, info, workspace }: ListedSession,
): Promise<SessionHistory | undefined> {
  try {
    const place = { cwd: findFolder(workspace, info), workspacePath: workspace.rootPath }
    return await agent.loadSessionMessages?.(info.sessionId, place)
  } catch (error) {
    context.log.debug(`Failed to inspect provider-native session ${info.sessionId}:`, error)
    return undefined
  }
}

async function addMirror(
  context: SessionContext,
  listed: ListedSession,
): Promise<ManagedSession | undefined> {
  const { workspace, settings, info } = listed
  const path = getSessionFilePath(workspace.rootPath, info.sessionId)
  if (!isAbsent(path)) {
    // It holds what only the app knows of the session. One that can't be read now may be readable at the next sync.
    const metadata = readSessionMetadata(workspace.rootPath, info.sessionId)
    if (metadata) return addListedSession(context, workspace, metadata)
    if (!isDamaged(path)) return undefined
    // The engine has all that was said.
    setDamagedAside(path)
  }
  const stored = withoutEngineFields({
    id: info.sessionId,
    sdkSessionId: info.sessionId,
    workspaceRootPath: workspace.rootPath,
    thinkingLevel: settings.thinkingLevel,
    messages: [],
    tokenUsage: { ...EMPTY_TOKEN_USAGE },
  })
  await saveSession(stored)
  const managed = createManagedSession(pickSessionFields(stored), workspace, {
    permissionMode: context.globalPermissionMode,
  })
  context.sessions.set(managed.id, managed)
  setPermissionMode(managed.id, context.globalPermissionMode, { changedBy: 'restore' })
  context.automationSystems
    .get(workspace.rootPath)
    ?.setInitialSessionMetadata(managed.id, getAutomationMetadata(managed))
  return managed
}

function isDamaged(sessionFile: string): boolean {
  try {
    return requireSessionHeader(sessionFile) === null
  } catch {
    return false
  }
}

function takeOverListing(managed: ManagedSession, listed: ListedSession, title: string): void {
  const { settings, info, askedAt } = listed
  const updatedAt = parseTime(info.updatedAt) ?? managed.lastMessageAt ?? Date.now()
  const createdAt = parseTime(info.createdAt) ?? parseTime(info.startTime)
  // The engine has taken a name or a folder since it was asked.
  const isOutdated = (managed.engineToldAt ?? 0) > askedAt
  if (!isOutdated) {
    const folder = findFolder(managed.workspace, info)
    if (!managed.isFolderNew) managed.workingDirectory = folder
    managed.sdkCwd = folder
  }
  // A name given here holds until the engine has taken it.
  if (!managed.name || (managed.name === managed.externalBackendSyncedTitle && !isOutdated)) {
    managed.name = title
    managed.externalBackendSyncedTitle = title
  }
  managed.preview = info.preview ?? managed.preview
  managed.llmConnection ??= settings.llmConnection
  managed.thinkingLevel ??= settings.thinkingLevel
  managed.createdAt = createdAt ?? managed.createdAt ?? updatedAt
  managed.lastUsedAt = updatedAt
  managed.lastMessageAt = updatedAt
  managed.messageCount = undefined
}

const findFolder = (
  { rootPath }: Pick<Workspace, 'rootPath'>,
  { cwd, workspacePath = rootPath }: Pick<EngineSessionInfo, 'cwd' | 'workspacePath'>,
): string => findMovedFolder(cwd, workspacePath, rootPath)

function parseTime(text: string | null | undefined): number | undefined {
  const time = Date.parse(text ?? '')
  return Number.isNaN(time) ? undefined : time
}

/** What a mirror's own file holds without anybody having done anything to the session. */
const MIRROR_FIELDS = [
  'id',
  'workspaceRootPath',
  'sdkSessionId',
  'thinkingLevel',
  'hasUnread',
  'lastReadMessageId',
]

/** Nothing would be lost with its folder. */
export async function isBareMirror(managed: ManagedSession): Promise<boolean> {
  await flushManagedSession(managed)
  const { rootPath } = managed.workspace
  const folder = getSessionPath(rootPath, managed.id)
  // Somebody deleted it from outside, such as a program that keeps two machines alike. A drive that is away takes all.
  if (isAbsent(folder) && existsSync(dirname(folder))) return managed.messageQueue.length === 0
  const stored = tryLoad(managed)
  if (!stored || stored.messages.length > 0 || managed.messageQueue.length > 0) return false
  const isBareField = ([field, value]: [string, unknown]): boolean =>
    MIRROR_FIELDS.includes(field) || !value || (Array.isArray(value) && value.length === 0)
  if (!Object.entries(pickSessionFields(stored)).every(isBareField)) return false
  return readdirSync(folder, { withFileTypes: true }).every((entry) =>
    entry.isDirectory() ? readdirSync(join(folder, entry.name)).length === 0 : entry.name === 'session.jsonl',
  )
}

function tryLoad({ workspace, id }: ManagedSession): StoredSession | null {
  try {
    return loadSession(workspace.rootPath, id)
  } catch {
    return null
  }
}
