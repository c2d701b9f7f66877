/*
 * Moves sessions between workspaces and servers in two forms. The full form is a bundle:
 * `exportSession` writes one from an idle session, and `importSession` checks it, builds a managed
 * session from chosen header fields, stores its files and messages, and only then registers it.
 * The short form is a summary made by the model, joined with called skills and pinned passages,
 * which `importRemoteSessionTransfer` attaches to a newly created session. In both forms little of
 * the old place is taken on trust: status, working folder and engine session are checked against
 * what exists here, and the permission mode is not taken over.
 */
import { getWorkspaceByNameOrId } from '@lumet/shared/config/workspaces/workspace-registry'
import { generateConversationSummary } from '@lumet/shared/dadud/core/context-blocks'
import { getTranscriptPath } from '@lumet/shared/dadud/engine-transcript'
import { skillMentionPattern } from '@lumet/shared/mentions/at-sign-mentions'
import { resolveEngineSkillMentions } from '@lumet/shared/mentions/bracket-mentions'
import type { RemoteSessionTransferPayload } from '@lumet/shared/protocol/session-requests'
import { messageToStored, storedToMessage } from '@lumet/shared/sessions/message-mapping'
import { expandBundleMessages, serializeSession, validateBundle } from '@lumet/shared/sessions/session-bundle'
import { ensureSessionDir, getSessionPath } from '@lumet/shared/sessions/session-folders'
import { EMPTY_TOKEN_USAGE, normalizeSessionHeader } from '@lumet/shared/sessions/session-header'
import { validateSessionId } from '@lumet/shared/sessions/session-ids'
import { generateSessionId } from '@lumet/shared/sessions/session-store'
import { endToolsOfLostProcess } from '@lumet/shared/sessions/tool-messages'
import type { SessionBundle, SessionHeader } from '@lumet/shared/sessions/session-types'
import { loadAllSkills } from '@lumet/shared/skills/skill-folders'
import { loadWorkspaceSources } from '@lumet/shared/sources/source-folders'
import { validateSessionStatus } from '@lumet/shared/statuses/status-file'
import { restoreFiles } from '@lumet/shared/utils/bundle-files'
import { dropOddFields, isText } from '@lumet/shared/utils/field-checks'
import { expandPath } from '@lumet/shared/utils/paths'
import { existsSync } from 'node:fs'
import { isValidWorkingDirectory } from '../../services/server-paths'
import { composeCitationBlock, getSessionCitations } from '../../warehouse/citations'
import { getContextMessages } from '../agents/earlier-messages'
import { listFoldersOf } from '../former-folders'
import {
  createManagedSession,
  getAnsweringModel,
  getWorkingFolder,
  type ManagedSession,
  type SessionSource,
} from '../managed-session'
import { timeAfter } from '../message-clock'
import { requireAllMessages } from '../message-loading'
import type { SessionContext } from '../session-context'
import { registerSession } from '../session-creation'
import { persistNow, saveSession } from '../session-persistence'
import { removeSession } from '../session-removal'
import { readEarlierSummary } from './session-branches'

// A session leaves as a bundle of its conversation and files, or as a mere summary, and becomes a session elsewhere.

export async function exportSession(
  context: SessionContext,
  sessionId: string,
  workspaceId: string,
): Promise<SessionBundle | null> {
  // A session that is at work is refused too, since its conversation would be cut in the middle of
  // an answer.
  const managed = findIdleSession(context, sessionId, workspaceId)
  if (!managed) return null
  // The messages are completed and saved first, so that the stored session and the loaded values
  // laid over it belong together.
  await requireAllMessages(context, managed)
  await persistNow(context, managed)
  const { workspace, id, name, lastMessageAt, tokenUsage = { ...EMPTY_TOKEN_USAGE }, messages } = managed
  // A session without a creation time gets the present one, and a missing time of last use falls
  // back to the creation time.
  const { createdAt = Date.now(), lastUsedAt = createdAt } = managed
  const loaded = {
    ...{ name, createdAt, lastUsedAt, lastMessageAt, tokenUsage },
    messages: messages.filter(({ role }) => role !== 'status').map(messageToStored),
  }
  const bundle = serializeSession(workspace.rootPath, id, loaded, listFoldersOf(workspace.rootPath, id))
  if (!bundle) context.log.error(`Session ${id} can't be exported: it is unreadable or too large`)
  else bundle.session.header.firstModel = getAnsweringModel(managed)
  return bundle
}

function findIdleSession(
  { sessions, log }: SessionContext,
  sessionId: string,
  workspaceId: string,
): ManagedSession | undefined {
  const managed = sessions.get(sessionId)
  // Comes out as a reason or as something falsy. For an idle session in the right workspace the
  // last step gives `isProcessing` itself, so the session is returned.
  const refusal = !managed
    ? 'not found'
    : managed.workspace.id !== workspaceId
      ? `not in workspace ${workspaceId}`
      : managed.isProcessing && 'still at work'
  if (!refusal) return managed
  log.warn(`Session ${sessionId} can't be exported: ${refusal}`)
  return undefined
}

/** A moved session keeps its id and its place in the engine; a fork is a new session with the same past. */
export async function importSession(
  context: SessionContext,
  workspaceNameOrId: string,
  bundle: SessionBundle,
  mode: 'move' | 'fork',
): Promise<{ sessionId: string; warnings?: string[] }> {
  if (!validateBundle(bundle)) throw new Error('Invalid session bundle')
  // A moved session's id names its folder here.
  validateSessionId(bundle.session.header.id)
  const workspace = getWorkspaceByNameOrId(workspaceNameOrId)
  if (!workspace) throw new Error(`Workspace ${workspaceNameOrId} not found`)
  const { rootPath } = workspace
  const { messages } = bundle.session
  // A copy is normalized, so the caller's header object is not replaced or given other fields.
  const header = normalizeSessionHeader({ ...bundle.session.header })
  const id = mode === 'move' ? header.id : generateSessionId(rootPath)
  // Both places count: a session in memory may belong to another workspace, and a folder may lie
  // here without being loaded. Writing into either would mix two sessions.
  if (context.sessions.has(id) || existsSync(getSessionPath(rootPath, id))) {
    throw new Error(`Session ${id} already exists in target workspace`)
  }

  const folder = getSessionPath(rootPath, id)
  // The order of the spreads matters: the id and the checked status come last and replace what the
  // header said. While the summary hasn't been handed over, its end is the last message's time:
  // with messages at 1 and 3 it is 3, and a branch that stops at 1 can be kept from hearing it.
  const source = {
    ...pickSharedFields(header),
    ...(mode === 'move' ? pickMovedFields(context, header) : pickForkPoint(bundle)),
    // The summary that a copy brings along was made of all that was said.
    transferredSummaryEnd:
      header.transferredSessionSummaryApplied === false
        ? messages.at(-1)?.timestamp
        : header.transferredSummaryEnd,
    id,
    sessionStatus: validateSessionStatus(rootPath, header.sessionStatus),
  }
  // The new folder is the default for `sdkCwd`; a moved session that the engine still holds brings
  // its own. Waiting messages that were hidden are dropped, visible ones stay as ordinary
  // messages, and tools that were still running are ended.
  const managed = createManagedSession({ sdkCwd: folder, ...source, lastUsedAt: Date.now() }, workspace, {
    // What waited there was meant for the agent there: nobody here has asked for it.
    messages: endToolsOfLostProcess(
      expandBundleMessages(messages, folder)
        .filter(({ isQueued, isHidden }) => !(isQueued && isHidden))
        .map((message) => ({ ...storedToMessage(message), isQueued: false })),
    ),
    messagesLoaded: true,
    permissionMode: context.globalPermissionMode,
  })
  // The folder comes first because files and messages go into it. The session isn't registered
  // until all of it is stored, so clients don't see half of one.
  try {
    ensureSessionDir(rootPath, id)
    await restoreFiles(folder, bundle.files)
    // Whoever hears that it is here may delete it where it came from.
    await saveSession(context, managed, () => {})
  } catch (error) {
    // Clears away what was written so far. The id is then free, and the same bundle can be
    // imported again.
    await removeSession(context, managed)
    throw error
  }
  // Registered before the event goes out, so that a client which asks for the session at once
  // finds it.
  registerSession(context, managed)
  context.sendEvent({ type: 'session_created', sessionId: id }, workspace.id)

  // The session keeps the missing slugs among its enabled sources; the caller is merely told of
  // them. With `gone` enabled and no such source here, the result carries one warning that names
  // it.
  const known = new Set(loadWorkspaceSources(rootPath).map(({ config }) => config.slug))
  const missing = (header.enabledSourceSlugs ?? []).filter((slug) => !known.has(slug))
  if (missing.length === 0) return { sessionId: id }
  return { sessionId: id, warnings: [`Sources not available in target workspace: ${missing.join(', ')}`] }
}

/**
 * Takes what holds for a move and a fork alike. A field that isn't listed here stays behind unless
 * `pickMovedFields` or `pickForkPoint` adds it, so a new header field must be added on purpose.
 * The viewer's link and id are not among them: the shared copy still belongs to the first session.
 */
function pickSharedFields(header: SessionHeader): Omit<SessionSource, 'id'> {
  const { name, createdAt, lastMessageAt, isFlagged, sessionStatus, labels, hidden, firstModel } = header
  const { enabledSourceSlugs, transferredSessionSummary, transferredSessionSummaryApplied, tokenUsage } =
    header
  // The data source used there joins the former ones, with an end derived from the last message's
  // time. The messages that came along can thus still be assigned to it.
  const { dataSourceId, database, formerDataSources = [] } = header
  return {
    ...{
      name,
      createdAt,
      lastMessageAt,
      isFlagged,
      sessionStatus,
      labels,
      hidden,
      enabledSourceSlugs,
      firstModel,
    },
    ...{ transferredSessionSummary, transferredSessionSummaryApplied, tokenUsage },
    // Here it gets the data source of its new workspace.
    formerDataSources: dataSourceId
      ? [...formerDataSources, { id: dataSourceId, database, until: timeAfter(lastMessageAt) }]
      : formerDataSources,
  }
}

/** Where the copy left the conversation that the engine holds. */
function pickForkPoint({ branchInfo }: SessionBundle): Partial<SessionSource> {
  // A bundle without branch information gives three undefined fields, and the fork then starts
  // without a place in the engine.
  const { sdkSessionId, sdkCwd, sdkTurnId } = branchInfo ?? {}
  const point = {
    branchFromSdkSessionId: sdkSessionId,
    branchFromSdkCwd: sdkCwd,
    branchFromSdkTurnId: sdkTurnId,
  }
  // The bundle comes from outside, and its types are not proven at run time. A turn id that is a
  // number, for example, is removed here.
  dropOddFields(point, {
    branchFromSdkSessionId: isText,
    branchFromSdkCwd: isText,
    branchFromSdkTurnId: isText,
  })
  return point
}

function pickMovedFields(
  { sessions, engineMirror }: SessionContext,
  header: SessionHeader,
): Partial<SessionSource> {
  const { thinkingLevel, sdkSessionId, engineHistoryStart } = header
  // The path may have been written relative to the home folder, which can be another one here, so
  // it is expanded before it is checked.
  const workingDirectory = expandPath(header.workingDirectory ?? '')
  // Where the engine doesn't hold the conversation, the session has to keep all of it itself.
  const isInEngine =
    sdkSessionId !== undefined &&
    existsSync(getTranscriptPath(sdkSessionId)) &&
    // The user has just deleted it here, and brings it back.
    !engineMirror.pendingDeletions.has(sdkSessionId, performance.now()) &&
    // Another chat's would be shown and go on here.
    ![...sessions.values()].some((other) => other.sdkSessionId === sdkSessionId)
  // Spreading false adds nothing, so an unusable working folder is left out altogether. The
  // engine's fields go together or not at all: an `engineHistoryStart` without its engine session
  // would claim that earlier messages are kept elsewhere.
  return {
    thinkingLevel,
    ...(isValidWorkingDirectory(workingDirectory).valid && { workingDirectory }),
    ...(isInEngine && {
      sdkSessionId,
      sdkCwd: header.sdkCwd && expandPath(header.sdkCwd),
      engineHistoryStart,
    }),
  }
}

export async function exportRemoteSessionTransfer(
  context: SessionContext,
  sessionId: string,
  workspaceId: string,
): Promise<RemoteSessionTransferPayload | null> {
  const managed = findIdleSession(context, sessionId, workspaceId)
  if (!managed) return null
  await requireAllMessages(context, managed)
  // The agent is fetched inside the callback, so none is started unless a prompt is really to be
  // answered. An earlier summary that this session itself came with is passed along, or a second
  // transfer would lose what it told.
  const summary = await generateConversationSummary(
    getContextMessages(managed.messages),
    async (prompt) => {
      const agent = await context.operations.getOrCreateDadud(managed)
      return agent.runMiniCompletion(prompt)
    },
    readEarlierSummary(context, managed).transferredSessionSummary,
  )
  if (!summary) {
    context.log.warn(`Session ${sessionId} can't be exported: no summary`)
    return null
  }
  const { name, sessionStatus, labels, permissionMode } = managed
  // The filter removes an empty passage block, which would otherwise leave blank lines at the end.
  const told = [summary, ...describeCalledSkills(managed), describePinnedPassages(managed)]
    .filter(Boolean)
    .join('\n\n')
  return { sourceSessionId: managed.id, name, sessionStatus, labels, permissionMode, summary: told }
}

/** Where the session goes on, they may be missing or others, but their instructions hold for the whole conversation. */
function describeCalledSkills(managed: ManagedSession): string[] {
  // Only the user's words count: a skill that the agent merely mentioned was not called.
  const words = managed.messages.flatMap(({ role, content }) => (role === 'user' ? [content] : []))
  // Mentions in the engine's form are resolved first, so that the search by slug finds them too.
  // `[skill:rules]` in a user message selects the skill with the slug `rules`.
  const said = resolveEngineSkillMentions(words.join('\n'))
  const called = loadAllSkills(managed.workspace.rootPath, getWorkingFolder(managed)).filter(({ slug }) =>
    skillMentionPattern(slug).test(said),
  )
  // Without a called skill the heading is left out as well.
  if (called.length === 0) return []
  const skills = called.map(({ slug, content }) => `<skill name="${slug}">\n${content.trim()}\n</skill>`)
  return ['The skills that the user called in it, as they were there:', ...skills]
}

/** Another server has other knowledge bases. */
const describePinnedPassages = ({ workspace, id }: ManagedSession): string =>
  composeCitationBlock(getSessionCitations(getSessionPath(workspace.rootPath, id))).block

/** Nothing here tells which data source was asked there. */
const SUMMARY_FROM_ELSEWHERE =
  'Figures in this summary come from the data source of the earlier conversation, which may be another one than this session asks: ask for them anew rather than reuse them. Work that was asked for there may be done, wholly or in part: look before you repeat it.'

/** The new session's agent gets the summary with its first message. */
export async function importRemoteSessionTransfer(
  context: SessionContext,
  workspaceId: string,
  payload: RemoteSessionTransferPayload,
): Promise<{ sessionId: string }> {
  // A missing payload becomes an empty object and so ends in the same error as a blank summary.
  const { summary, name, sessionStatus, labels } = payload ?? {}
  if (typeof summary !== 'string' || summary.trim() === '') {
    throw new Error('Invalid remote session transfer payload')
  }
  // Not its permission mode, which would become the whole app's.
  const { id } = await context.operations.createSession(workspaceId, { name, sessionStatus, labels })
  // Creating the session has put it into `context.sessions`, so the lookup can't come back empty.
  const managed = context.sessions.get(id)!
  managed.transferredSessionSummary = `${summary.trim()}\n\n${SUMMARY_FROM_ELSEWHERE}`
  // False means that the summary is still to be told; undefined would not say so. It is saved
  // right away, so a restart before the first message doesn't lose it.
  managed.transferredSessionSummaryApplied = false
  await persistNow(context, managed)
  return { sessionId: id }
}
