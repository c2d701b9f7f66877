import type { SessionMetadataSnapshot } from '@lumet/shared/automations/automation-system'
import { ORVAN_CODE_CONNECTION_SLUG } from '@lumet/shared/config/connections/connection-choice'
import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import type {
  AvailableSkillDetail,
  AvailableSlashCommand,
  IntermediateKind,
} from '@lumet/shared/dadud/backend-events'
import type { Agent } from '@lumet/shared/dadud/core/agent-types'
import type { PermissionMode } from '@lumet/shared/dadud/permission-mode'
import { normalizeThinkingLevel } from '@lumet/shared/dadud/thinking-level'
import type { SendMessageOptions } from '@lumet/shared/protocol/session-requests'
import type { Message, StoredAttachment } from '@lumet/shared/sessions/message-types'
import { getOwnStatus } from '@lumet/shared/sessions/own-status'
import { pickSessionFields } from '@lumet/shared/sessions/session-header'
import type { PersistedSessionFields, TokenUsage } from '@lumet/shared/sessions/session-types'
import type { FileAttachment } from '@lumet/shared/utils/file-attachments'
import type { SessionDataSource } from '../warehouse/describe-data-source'
import type { SessionMcpPool, SessionPoolServer, SessionTokenRefresh } from './agents/source-seams'
import type { OutsideEdit } from './edits/outside-metadata'

export interface SentMessage {
  message: string
  attachments?: FileAttachment[]
  storedAttachments?: StoredAttachment[]
  options?: SendMessageOptions
  eventClientId?: string
  /** Whose client that is. */
  writer?: string
}

/** A message that has its turn, or waits for it. */
export interface QueuedMessageEntry extends SentMessage {
  /** Under which it stands in the conversation. */
  messageId: string
  /** Handed to the agent for injection into the running turn. */
  midTurnPending?: boolean
  /** A server that is gone left it without an answer. */
  isRecovered?: boolean
}

export interface BackgroundTaskOutput {
  outputFile: string
  summary: string
  status: string
  completedAt: number
}

export type SessionFields = Omit<PersistedSessionFields, 'workspaceRootPath'>

/** A live session. Only the persisted fields, the messages and the token usage reach the disk. */
export interface ManagedSession extends SessionFields {
  workspace: Workspace
  /** No late write may bring the session back. */
  isDeleted?: boolean

  // What lists show of its messages, which may not be here.
  preview?: string
  messageCount?: number
  lastFinalMessageId?: string
  tokenUsage?: TokenUsage

  // What it works with.
  llmConnection?: string
  /** Since its first agent was made. */
  connectionLocked?: boolean
  model?: string
  /** An automation named the model, and nobody would see that another one answers its prompt. */
  needsItsModel?: boolean
  permissionMode?: PermissionMode
  previousPermissionMode?: PermissionMode
  /** A plan that waits for a compaction. The session has left Plan mode for it already, if it was in it. */
  acceptedPlanId?: string
  systemPromptPreset?: string
  extraSystemPrompt?: string
  /** Switched off by the user, so that the agent may not have them back. */
  refusedSourceSlugs?: string[]

  // Its agent.
  dadud: Agent | null
  dadudCreatePromise?: Promise<Agent>
  tokenRefreshManager?: SessionTokenRefresh
  mcpPool?: SessionMcpPool
  poolServer?: SessionPoolServer
  availableCommands?: AvailableSlashCommand[]
  availableSkills?: string[]
  availableSkillDetails?: AvailableSkillDetail[]
  backgroundShellCommands: Map<string, string>
  backgroundTaskOutputs: Map<string, BackgroundTaskOutput>
  /** It was told what had been said before the branch. */
  branchSeedApplied?: boolean

  // Its messages, and how they get to the disk.
  messages: Message[]
  messagesLoaded: boolean
  messageLoad?: Promise<void>
  /** When somebody last needed them. */
  messagesUsedAt?: number
  /** On the disk, but no part of the conversation: on their way into it, or back to where they were typed. */
  messagesInTransit: Set<Message>
  /** The persisted fields when the last write began, kept until the messages are loaded. */
  writtenFields?: SessionFields
  /** Writes of single header fields that are under way. */
  fieldWrites?: Promise<unknown>

  // What is sent to it.
  /** Ids under which clients have sent messages since the start: each is taken once. */
  takenMessageIds: Set<string>
  /** Settles when the last message that was sent has its place in the conversation. */
  lastAcceptance?: Promise<unknown>
  messageQueue: QueuedMessageEntry[]

  // The running turn, or the last one.
  isProcessing: boolean
  /** Raised at every turn start, so that a stale turn never ends a newer one. */
  processingGeneration: number
  /** Busy already, but the turn's message is not in yet: until then the history may still be loaded. */
  isTurnStarting?: boolean
  /** The message that began it, once that has its place in the conversation. */
  turnMessageId?: string
  /** Its message was sent before, so that its sender saw the model that was chosen then. */
  hasTurnWaited?: boolean
  /** When that was. */
  writtenAt?: number
  /** Which of its files could not be stored, and why. */
  missingFiles?: string[]
  /** Files that have changed since the user attached them. */
  outdatedCopies?: string[]
  /** Until the agent has the turn's message: lets it know what was said, after a stop. */
  tellAgentOfMessage?: () => void
  /** The turn's message, until the engine shows a first sign that it is at work on it. */
  unheardMessageId?: string
  /** Where the turn asks for data, to its end: a choice of another holds from the next one on. */
  turnDataSource?: SessionDataSource
  /** In which folder it works, likewise. */
  turnFolder?: string
  turnStartFinalMessageId?: string
  turnStartMessageCount?: number
  streamingText: string
  streamingKind?: IntermediateKind
  /** It runs once more since its sign-in was refused: due as soon as the failed attempt has ended, or done. */
  authRetry?: 'due' | 'done'
  chartRepairTurns?: number
  chartRepairReportedHashes?: Set<string>

  // Its stop by the user.
  stopRequested?: boolean
  /** While clients don't know of it yet: tells them. */
  tellOfStop?: () => void
  /** Settles when clients know of the last stop. */
  stopTold?: Promise<void>
  /** The agent hears of it with the next message. */
  wasInterrupted?: boolean

  // The engine's session, which has the transcript and the name.
  /** Messages of the user that certainly stand in the transcript. */
  recordedMessageIds: Set<string>
  externalMessagesLoadAttempted?: boolean
  /** The time of the session's last activity that the messages in memory know of. */
  externalMessagesLoadedThroughAt?: number
  /** It could not be read when it was wanted last, so the messages in memory are not the whole conversation. */
  isEngineHistoryMissing?: boolean
  /** The name that the engine has. */
  externalBackendSyncedTitle?: string
  externalBackendTitleSyncChain?: Promise<void>
  /** When the engine last took a name or a folder from here, by the process's clock: a list asked for before is older. */
  engineToldAt?: number
  /** Its working folder was chosen since the engine last opened the session: only the session's own file has it. */
  isFolderNew?: boolean

  // What else is done to it.
  /** A share, or a new title, is under way. */
  isAsyncOperationOngoing?: boolean
  /** Auth requests whose answer is being saved. */
  authAnswers?: Set<string>
  /** The automations whose work has just changed this session from another one, until the change is told. */
  changedByAutomations?: string[]
  /** The automations whose chats have written to it, until the user does. */
  askedByAutomations?: string[]
  /** An edit of its file that waits, for the end of the turn or until that time. */
  pendingExternalMetadata?: OutsideEdit
  _metadataWriteGuardUntil?: number
}

type ListFields = 'preview' | 'messageCount' | 'lastFinalMessageId' | 'tokenUsage'

/** Anything that describes a session: a stored one, a list entry, the header of an imported one. */
export type SessionSource = SessionFields &
  Partial<Pick<ManagedSession, ListFields | 'model' | 'llmConnection'>>

/** An override counts even without a value. */
export function createManagedSession(
  source: SessionSource,
  workspace: Workspace,
  overrides: Partial<ManagedSession> = {},
): ManagedSession {
  // Not of a copy: that would look into the folders of a listed session, for its plans.
  const { workspaceRootPath: _root, ...fields } = pickSessionFields(source as PersistedSessionFields)
  const { preview, messageCount, lastFinalMessageId, tokenUsage, model, llmConnection } = source
  const managed: ManagedSession = {
    ...fields,
    preview,
    messageCount,
    lastFinalMessageId,
    tokenUsage,
    model: model ?? fields.nextModel ?? (fields.sdkSessionId ? undefined : fields.firstModel),
    llmConnection,
    thinkingLevel: normalizeThinkingLevel(source.thinkingLevel),
    workspace,
    dadud: null,
    messages: [],
    messagesLoaded: false,
    isProcessing: false,
    processingGeneration: 0,
    streamingText: '',
    lastMessageAt: getActivityTime(source),
    isFlagged: source.isFlagged ?? false,
    messagesInTransit: new Set(),
    messageQueue: [],
    takenMessageIds: new Set(),
    recordedMessageIds: new Set(),
    backgroundShellCommands: new Map(),
    backgroundTaskOutputs: new Map(),
    ...overrides,
  }
  if (managed.branchFromMessageId) managed.branchSeedApplied ??= Boolean(managed.sdkSessionId)
  return managed
}

/** Something is under way that knows it by its id, or wants its agent. */
export function isBusy({ isProcessing, messageLoad, dadudCreatePromise }: ManagedSession): boolean {
  return isProcessing || Boolean(messageLoad ?? dadudCreatePromise)
}

/** The one that is chosen; a running turn may still work in another. */
export function getWorkingFolder({ workingDirectory, workspace }: ManagedSession): string {
  return workingDirectory ?? workspace.rootPath
}

/** Where nobody chose, the agent keeps to the model with which it began. */
export function getAnsweringModel({ model, dadud }: ManagedSession): string | undefined {
  return model ?? (dadud?.getModel() || undefined)
}

/** Whose work it is that the session does. */
export function getCausingAutomations({
  triggeredBy,
  askedByAutomations = [],
}: ManagedSession): string[] | undefined {
  const ids = [...(triggeredBy?.automationIds ?? []), ...askedByAutomations]
  return ids.length > 0 ? ids : undefined
}

export function getActivityTime(session: {
  lastMessageAt?: number
  lastUsedAt?: number
  createdAt?: number
}): number {
  return session.lastMessageAt ?? session.lastUsedAt ?? session.createdAt ?? 0
}

/** Called whenever the agent reports its engine session. */
export function adoptEngineSession(managed: ManagedSession, engineSessionId: string): void {
  if (managed.sdkSessionId === engineSessionId) return
  const lastMessage = managed.messages.findLast(
    ({ role, isQueued }) => !isQueued && (role === 'user' || role === 'assistant' || role === 'tool'),
  )
  managed.sdkSessionId = engineSessionId
  // The new engine session has no name of ours yet.
  managed.externalBackendSyncedTitle = undefined
  // The running turn's message is the first that the new engine session gets.
  const isAnswering = managed.isProcessing && lastMessage?.role === 'user'
  managed.engineHistoryStart = isAnswering ? lastMessage.timestamp : Date.now()
}

/** Called when the agent has let go of its engine session; the next turn gets a new one. */
export function leaveEngineSession(managed: ManagedSession): void {
  const { sdkSessionId, formerSdkSessionIds = [] } = managed
  if (sdkSessionId) managed.formerSdkSessionIds = [...formerSdkSessionIds, sdkSessionId]
  managed.sdkSessionId = undefined
  managed.recordedMessageIds.clear()
}

/**
 * The engine's transcript holds the history of such a session; its own file keeps only what the engine doesn't know.
 */
export function isOrvanCanonicalManagedSession({
  sdkSessionId,
  llmConnection,
}: Partial<ManagedSession>): boolean {
  return Boolean(sdkSessionId) && (!llmConnection || llmConnection === ORVAN_CODE_CONNECTION_SLUG)
}

/** The messages in memory are as new as the engine's history, which needs no loading until the session moves on. */
export function markEngineHistoryCurrent(managed: ManagedSession): void {
  if (managed.isEngineHistoryMissing) return
  managed.externalMessagesLoadedThroughAt = getActivityTime(managed)
}

/** What automations watch of a session. */
export function getAutomationMetadata(managed: ManagedSession): SessionMetadataSnapshot {
  const { permissionMode, labels, isFlagged, name } = managed
  // Whoever removes a status by mistake, and brings it back, changes no session.
  return { permissionMode, labels, isFlagged, sessionStatus: getOwnStatus(managed), sessionName: name }
}
