import type { Workspace } from '@lumet/shared/config/workspaces/workspace-types'
import { readSummary } from '@lumet/shared/dadud/backend/history/transcript-records'
import type { CreateSessionOptions } from '@lumet/shared/protocol/session-requests'
import type { Message } from '@lumet/shared/sessions/message-types'
import { getSessionPath } from '@lumet/shared/sessions/session-folders'
import { cp } from 'node:fs/promises'
import { basename } from 'node:path'
import { getAnsweringModel, type ManagedSession } from '../managed-session'
import { listFoldersOf } from '../former-folders'
import { requireAllMessages } from '../message-loading'
import type { SessionContext } from '../session-context'
import { replaceFolder } from '../session-folder-paths'

type EarlierSummary = Pick<ManagedSession, 'transferredSessionSummary' | 'transferredSummaryEnd'>

interface BranchPoint {
  /** The same question gets the same answer. */
  warehouse: Pick<ManagedSession, 'dataSourceId' | 'database' | 'formerDataSources'>
  formerFolders: ManagedSession['formerFolders']
  /** Nobody else shall read what was said to it. */
  model: string | undefined
  parentFolder: string
  messages: Message[]
  /** Of what was said long before. */
  summary: EarlierSummary
  branchFromMessageId: string
}

/** What a branch takes from its parent: all messages up to the chosen one, and where it asks for data. */
export async function findBranchPoint(
  context: SessionContext,
  workspace: Workspace,
  { branchFromSessionId, branchFromMessageId }: CreateSessionOptions,
): Promise<BranchPoint | undefined> {
  if (!branchFromSessionId && !branchFromMessageId) return undefined
  const refuse = (reason: string): never => {
    context.log.warn(`Branch validation failed: ${reason}`)
    throw new Error(`Invalid branch request: ${reason}`)
  }
  if (!branchFromSessionId || !branchFromMessageId) {
    return refuse('both branchFromSessionId and branchFromMessageId are required')
  }
  const parent = context.sessions.get(branchFromSessionId)
  if (!parent) return refuse(`source session ${branchFromSessionId} not found`)
  if (parent.workspace.id !== workspace.id) return refuse('source session belongs to a different workspace')
  await requireAllMessages(context, parent)
  const index = parent.messages.findIndex(({ id }) => id === branchFromMessageId)
  if (index < 0) return refuse(`message ${branchFromMessageId} not found in source session`)
  const { dataSourceId, database, formerDataSources } = parent
  return {
    warehouse: { dataSourceId, database, formerDataSources },
    formerFolders: parent.formerFolders,
    model: getAnsweringModel(parent),
    parentFolder: getSessionPath(parent.workspace.rootPath, parent.id),
    // What waits there for its turn will be said there alone.
    messages: parent.messages.slice(0, index + 1).filter(({ isQueued }, i) => !isQueued || i === index),
    summary: readEarlierSummary(context, parent, parent.messages[index]!.timestamp),
    branchFromMessageId,
  }
}

/** What the session's agent knew at that time in place of what was said long before. */
export function readEarlierSummary(
  { log }: SessionContext,
  { sdkSessionId, transferredSessionSummary, transferredSummaryEnd = 0 }: ManagedSession,
  time = Infinity,
): EarlierSummary {
  const own = sdkSessionId && readSummary(sdkSessionId, time, (text) => log.warn(text))
  if (own) return { transferredSessionSummary: own.text, transferredSummaryEnd: own.time }
  // One that was brought along may also tell of what came later.
  return transferredSummaryEnd > time ? {} : { transferredSessionSummary, transferredSummaryEnd }
}

/** The files go along, so that the branch keeps its images when the parent is deleted. */
export async function copyBranchHistory(managed: ManagedSession, point: BranchPoint): Promise<void> {
  const { parentFolder, messages, summary, branchFromMessageId } = point
  const folder = getSessionPath(managed.workspace.rootPath, managed.id)
  const isCopied = (path: string): boolean => !['session.jsonl', 'session.jsonl.tmp'].includes(basename(path))
  await cp(parentFolder, folder, { recursive: true, filter: isCopied })
  managed.messages = listFoldersOf(managed.workspace.rootPath, basename(parentFolder))
    .reduce((copied, former) => replaceFolder(copied, former, folder), messages)
    .map(({ isQueued: _queued, ...rest }) => rest)
  managed.branchFromMessageId = branchFromMessageId
  managed.branchFromSessionPath = parentFolder
  // The agent gets the summary and the copied messages with the first turn.
  Object.assign(managed, summary)
  managed.transferredSessionSummaryApplied = false
  managed.branchSeedApplied = false
}
