/*
 * Opens sessions on behalf of an agent and carries its messages to other sessions. A spawn checks
 * the names in the request first and throws before there is a session; then it creates one, marks
 * it with what it inherits, and sends the prompt last. The marks are put on the managed session in
 * the context, so they have to follow the creation and precede the first message. Both ways read
 * attachments through one helper, which reports a bad path instead of failing.
 */
import { getLlmConnection } from '@lumet/shared/config/connections/llm-connections'
import type { SpawnSessionRequest, SpawnSessionResult } from '@lumet/shared/dadud/core/agent-types'
import { listLabels } from '@lumet/shared/labels/label-file'
import { explainLabelRejection, resolveSessionLabels } from '@lumet/shared/labels/label-resolution'
import { isReservedSourceSlug } from '@lumet/shared/sources/source-slug'
import type { FileAttachment } from '@lumet/shared/utils/file-attachments'
import { expandPath } from '@lumet/shared/utils/paths'
import { readFileAttachment } from '@lumet/shared/utils/read-file-attachment'
import { getWorkspaceAllowedDirs, validateFilePath } from '../../handlers/file-path-guard'
import { stat } from 'node:fs/promises'
import type { NamedFile } from '@lumet/session-tools-core/session-tool-callbacks'
import { getAnsweringModel, getCausingAutomations, type ManagedSession } from '../managed-session'
import type { SessionContext } from '../session-context'
import { listConnectionModels } from './spawn-choices'
import { dataSourceOfTurn } from './warehouse-context'

/**
 * An agent opens a further session, which takes over what the request leaves out, and the permission mode whatever the
 * request says: no agent raises its own.
 */
export async function spawnSession(
  context: SessionContext,
  managed: ManagedSession,
  request: Partial<SpawnSessionRequest>,
): Promise<SpawnSessionResult> {
  const { operations, log } = context
  const { name, prompt, attachments } = request
  if (!prompt?.trim()) {
    throw new Error('prompt is required when not in help mode. Call with help=true to see available options.')
  }
  checkModel(context, managed, request)
  checkSources(managed, request)
  // A missing list stays undefined and falls back to the parent's labels further down, while an
  // empty one is kept and gives the new session no labels.
  const labels =
    request.labels && resolveSessionLabels(request.labels, listLabels(managed.workspace.rootPath))
  if (labels?.unknown.length) throw new Error(explainLabelRejection(labels))
  const workingDirectory = await findFolder(managed, request)
  const { dataSourceId, database } = dataSourceOfTurn(managed)
  log.info(`Session ${managed.id} spawns a session: ${name ?? '(unnamed)'}`)
  // The fallbacks use ??, so an empty enabledSourceSlugs is passed on as empty and doesn't bring
  // in the parent's sources. The permission mode is read from the parent alone.
  const { id } = await operations.createSession(managed.workspace.id, {
    name,
    slugHint: name ?? prompt,
    workingDirectory,
    llmConnection: request.llmConnection ?? managed.llmConnection,
    model: request.model ?? getAnsweringModel(managed),
    enabledSourceSlugs: request.enabledSourceSlugs ?? managed.enabledSourceSlugs,
    thinkingLevel: request.thinkingLevel ?? managed.thinkingLevel,
    labels: labels?.resolved ?? managed.labels,
    ownPermissionMode: managed.ownPermissionMode,
    dataSourceId,
    database,
  })
  // The marks need the managed session; if the map doesn't hold it, they are skipped, and the
  // result below falls back to the requested name or the id.
  const spawned = context.sessions.get(id)
  if (spawned) spawned.isFreedByPlan = managed.isFreedByPlan
  // What it does is still the automation's work, which must not set off the same automation again.
  const automationIds = getCausingAutomations(managed)
  // Also true for a parent that was merely written to by an automation's chat. The parent's own
  // trigger overrides the fresh timestamp: with { timestamp: 1, automationIds: ['a'] } the new
  // session keeps 1, and without a trigger it gets the present time.
  if (spawned && (managed.triggeredBy ?? automationIds))
    spawned.triggeredBy = { timestamp: Date.now(), ...managed.triggeredBy, automationIds }
  // The requested folder goes along, so that files in it may be attached even if the workspace
  // doesn't allow that folder otherwise.
  const { files, leftOut } = await readAttachments(context, managed, attachments, workingDirectory)
  context.sendEvent({ type: 'session_created', sessionId: id }, managed.workspace.id)
  // Not awaited, since the agent is told 'started' and goes on while the new session works.
  // Without the catch, a failure here would be an unhandled rejection.
  operations
    .sendMessage(id, prompt, { attachments: files })
    .catch((error: unknown) => log.error(`Failed to start the spawned session ${id}:`, error))
  return {
    sessionId: id,
    name: spawned?.name ?? name ?? id,
    status: 'started',
    connection: spawned?.llmConnection,
    model: spawned?.model,
    ...(leftOut.length > 0 && { attachmentsLeftOut: leftOut }),
  }
}

/** Another model than the wanted one would answer, and nobody would know. */
function checkModel(
  context: SessionContext,
  managed: ManagedSession,
  { model, llmConnection }: Partial<SpawnSessionRequest>,
): void {
  if (llmConnection && !getLlmConnection(llmConnection)) {
    throw new Error(`Unknown connection: ${llmConnection}. Call with help=true to see available options.`)
  }
  // Judged by the connection that the new session will get: the requested one, or else the
  // parent's.
  const known = listConnectionModels(context, llmConnection ?? managed.llmConnection ?? '').map(
    ({ id }) => id,
  )
  // An empty list gives nothing to judge by, so the model passes. With 'm' as the one known model,
  // 'm', 'fast' and 'default' pass, and 'nope' throws.
  if (!model || known.length === 0 || ['fast', 'default', ...known].includes(model)) return
  throw new Error(`Unknown model: ${model}. Available models: ${known.join(', ')}.`)
}

/** Without the data that it was meant to look at, it would answer all the same. */
function checkSources({ dadud }: ManagedSession, { enabledSourceSlugs = [] }: Partial<SpawnSessionRequest>) {
  // A parent without a running agent has no list to compare with, and the check is skipped.
  const known = dadud?.getAllSources().map(({ config }) => config.slug)
  if (!known) return
  // Agents take the app's own servers for sources, and every session has them.
  const unknown = enabledSourceSlugs.filter((slug) => !known.includes(slug) && !isReservedSourceSlug(slug))
  if (unknown.length > 0)
    throw new Error(`Unknown sources: ${unknown.join(', ')}. Available sources: ${known.join(', ')}.`)
}

/** Agents name folders from their own on. */
async function findFolder(
  { workingDirectory, workspace }: ManagedSession,
  request: Partial<SpawnSessionRequest>,
): Promise<string | undefined> {
  if (!request.workingDirectory) return undefined
  // A relative name starts at the parent's folder, or at the workspace root if it has none: from
  // /a, the name b means /a/b.
  const folder = expandPath(request.workingDirectory, workingDirectory ?? workspace.rootPath)
  // A failed stat becomes undefined, so a missing path and a path to a file end in the same error.
  const found = await stat(folder).catch(() => undefined)
  if (!found?.isDirectory()) throw new Error(`There is no folder ${folder}`)
  return folder
}

/** An agent writes to another session, and doesn't wait for its answer. Gives the paths of files that were left out. */
export async function sendDadudMessage(
  context: SessionContext,
  managed: ManagedSession,
  sessionId: string,
  message: string,
  attachments?: NamedFile[],
): Promise<string[]> {
  const { files, leftOut } = await readAttachments(context, managed, attachments)
  const receiver = context.sessions.get(sessionId)
  // Set before the delivery, so that what the receiver does in answer already counts as the
  // automation's work. It is replaced with each message, so the latest sender decides.
  if (receiver) receiver.askedByAutomations = getCausingAutomations(managed)
  await context.operations.deliverMessage(sessionId, message, {
    attachments: files,
    options: { isFromAgent: true },
  })
  return leftOut
}

/** Whatever may not be read, or isn't there, is left out. */
async function readAttachments(
  { log }: SessionContext,
  { workspace }: ManagedSession,
  attachments: NamedFile[] = [],
  workingDirectory?: string,
): Promise<{ files?: FileAttachment[]; leftOut: string[] }> {
  const folders = [...getWorkspaceAllowedDirs(workspace.id), ...(workingDirectory ? [workingDirectory] : [])]
  const files: FileAttachment[] = []
  const leftOut: string[] = []
  for (const { path, name } of attachments) {
    try {
      // The path that the guard gives back is the one that gets read, not the one that the agent
      // wrote. A refusal and a missing file both end in the catch, and the loop goes on with the
      // next file.
      const file = readFileAttachment(await validateFilePath(path, folders))
      if (!file) throw new Error('not found')
      files.push({ ...file, name: name ?? file.name })
    } catch (error) {
      leftOut.push(path)
      log.warn(`Left out the attachment ${path}: ${(error as Error).message}`)
    }
  }
  // No readable file gives undefined and not an empty list, as if nothing had been attached.
  return { files: files.length > 0 ? files : undefined, leftOut }
}
