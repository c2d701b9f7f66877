/*
 * Edits what a managed session works with: connection, sources, working folder and thinking level.
 * Each function finds the session by id, writes the new fields through changeFields and hands the
 * undo that it gets back to the save. Three of them end in saveAndTell with an event; the thinking
 * level is saved without one. An unknown id throws for connection and sources, but is passed over
 * for folder and thinking level.
 */
import { errorText } from '@lumet/core/error-text'
import { getLlmConnection } from '@lumet/shared/config/connections/llm-connections'
import type { ThinkingLevel } from '@lumet/shared/dadud/thinking-level'
import { invalidateContextFileCache } from '@lumet/shared/prompts/project-context-files'
import { invalidateSkillsCache } from '@lumet/shared/skills/skill-folders'
import { loadAllSources } from '@lumet/shared/sources/source-lookup'
import type { FormerFolder } from '@lumet/shared/sessions/session-types'
import { untilAnswering } from '@lumet/shared/utils/answering-paths'
import { isValidWorkingDirectory } from '../../services/server-paths'
import { connectSources } from '../agents/session-sources'
import { pushEvents } from '../event-push'
import type { ManagedSession } from '../managed-session'
import type { SessionContext } from '../session-context'
import { resolveSupportsBranching } from '../session-projection'
import { changeFields, saveAndTell } from './session-metadata'

// What a session works with. A live agent takes each change up at once.

/** Only before the first message. */
export async function setSessionConnection(
  context: SessionContext,
  sessionId: string,
  connectionSlug: string,
): Promise<void> {
  const managed = context.sessions.get(sessionId)
  if (!managed) throw new Error(`Session ${sessionId} not found`)
  // Until the messages are in memory, a session that has begun could look empty and pass the check
  // below.
  await context.operations.ensureMessagesLoaded(managed)
  if (managed.messages.length > 0) throw new Error('Cannot change connection after session has started')
  if (!getLlmConnection(connectionSlug)) throw new Error(`LLM connection "${connectionSlug}" not found`)
  const undo = changeFields(managed, { llmConnection: connectionSlug })
  context.log.info(`Set LLM connection for session ${sessionId} to ${connectionSlug}`)
  const supportsBranching = resolveSupportsBranching(managed)
  await saveAndTell(context, managed, undo, { type: 'connection_changed', connectionSlug, supportsBranching })
}

export async function setSessionSources(
  context: SessionContext,
  sessionId: string,
  sourceSlugs: string[],
): Promise<void> {
  const managed = context.sessions.get(sessionId)
  if (!managed) throw new Error(`Session not found: ${sessionId}`)
  context.log.info(`Setting sources for session ${sessionId}:`, sourceSlugs)
  const { enabledSourceSlugs = [], refusedSourceSlugs = [] } = managed
  // Whatever was enabled or refused before and isn't in the new list ends up refused. With a and b
  // enabled, c refused and a new list of b and c, only a is refused afterwards. The Set keeps a
  // slug that stood in both lists from appearing twice.
  const undo = changeFields(managed, {
    enabledSourceSlugs: sourceSlugs,
    refusedSourceSlugs: [...new Set([...enabledSourceSlugs, ...refusedSourceSlugs])].filter(
      (slug) => !sourceSlugs.includes(slug),
    ),
  })
  const agent = managed.dadud
  if (agent) {
    agent.setAllSources(loadAllSources(managed.workspace.rootPath))
    await connectSources(context, managed, agent, 'source config change')
  }
  await saveAndTell(context, managed, undo, { type: 'sources_changed', enabledSourceSlugs: sourceSlugs })
}

export async function updateWorkingDirectory(
  context: SessionContext,
  sessionId: string,
  path: string,
): Promise<void> {
  const managed = context.sessions.get(sessionId)
  if (!managed) return
  try {
    // Comes before the check, which isn't awaited. A path that gives no answer ends here as an
    // error event, with the session unchanged.
    await untilAnswering(path.trim())
  } catch (error) {
    return pushEvents(context, managed, { type: 'working_directory_error', error: errorText(error) })
  }
  const check = isValidWorkingDirectory(path)
  if (!check.valid) {
    context.log.warn(`Session ${sessionId}: rejected working directory "${path}" — ${check.reason}`)
    return pushEvents(context, managed, { type: 'working_directory_error', error: check.reason })
  }
  const workingDirectory = path.trim()
  const { dadud, sdkSessionId, messages, messagesLoaded, messageCount = 0 } = managed
  // While the messages aren't loaded the array says nothing, so the stored count stands in for it.
  // An agent or an engine session id also makes the session an old one: with no messages but an
  // sdkSessionId, sdkCwd stays as it is.
  const isNew = !dadud && !sdkSessionId && (messagesLoaded ? messages.length : messageCount) === 0
  // Has to run before changeFields, since it reads the folder that is being left from the session.
  const formerFolders = isNew ? undefined : listFormerFolders(managed, workingDirectory)
  const undo = changeFields(managed, {
    workingDirectory,
    formerFolders,
    isFolderNew: true,
    // Later the engine keeps the session's transcript under the folder in which it began.
    ...(isNew && { sdkCwd: workingDirectory }),
  })
  invalidateContextFileCache(workingDirectory)
  invalidateSkillsCache()
  dadud?.updateWorkingDirectory(workingDirectory)
  // The agent has moved by the time of the save, so undoing the fields alone would leave the two
  // apart. The undo runs first because it puts the former folder back, which the next line then
  // reads.
  const undoAll = (): void => {
    undo()
    if (managed.workingDirectory) dadud?.updateWorkingDirectory(managed.workingDirectory)
  }
  await saveAndTell(context, managed, undoAll, {
    type: 'working_directory_changed',
    workingDirectory,
    formerFolders,
  })
}

/**
 * Notes the folder being left and the time. A session without a folder of its own counts as
 * working in the workspace's root: going from there to /a adds the root. Choosing the same folder
 * again adds nothing.
 */
function listFormerFolders(
  { workspace, workingDirectory = workspace.rootPath, formerFolders = [] }: ManagedSession,
  next: string,
): FormerFolder[] {
  if (next === workingDirectory) return formerFolders
  return [...formerFolders, { path: workingDirectory, until: Date.now() }]
}

export async function setSessionThinkingLevel(
  context: SessionContext,
  sessionId: string,
  level: ThinkingLevel,
): Promise<void> {
  const managed = context.sessions.get(sessionId)
  if (!managed) return
  const undo = changeFields(managed, { thinkingLevel: level })
  // The agent hears of the level only after the save, so a save that throws leaves it at the
  // former one.
  await context.operations.saveSession(managed, undo)
  managed.dadud?.setThinkingLevel(level)
  context.log.info(`Session ${sessionId}: thinking level set to ${level}`)
}
