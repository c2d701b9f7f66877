import { nameFile } from '@lumet/shared/dadud/backend/turns/prompt-content'
import { isCompactCommand } from '@lumet/shared/dadud/compact-command'
import { buildOlderWords, MAX_SEED_MESSAGES } from '@lumet/shared/dadud/core/context-blocks'
import type { ContextMessage } from '@lumet/shared/dadud/core/agent-types'
import { getTranscriptPath } from '@lumet/shared/dadud/engine-transcript'
import { isEngineDeath } from '@lumet/shared/sessions/interruption-note'
import type { Message, StoredAttachment } from '@lumet/shared/sessions/message-types'
import { getSessionPath } from '@lumet/shared/sessions/session-folders'
import { readTextIfPresent } from '@lumet/shared/utils/stored-json'
import { join } from 'node:path'
import { isOlderThanEngineSession } from '../engine-sessions/own-messages'
import type { ManagedSession } from '../managed-session'

// What an engine session has to be told of a conversation that began before it.

/** The engine session began later, or is still to begin. */
export const isUnknown = (managed: ManagedSession, message: Message): boolean =>
  !managed.sdkSessionId ||
  (isOlderThanEngineSession(managed, message) && !managed.recordedMessageIds.has(message.id))

/**
 * What was said since the engine died at work, or the last before the engine session began, as long as that has heard
 * nothing else.
 */
function findUnknownMessages(managed: ManagedSession, messageId?: string): Message[] {
  const said = getMessagesBeforeTurn(managed, messageId)
  const lost = getLostWords(managed, said)
  if (lost.length > 0) return lost
  if (!said.every((message) => isUnknown(managed, message))) return []
  // One with nothing between it and the next was never sent: a stop gave it back to the composer.
  const isReturned = ({ role }: Message, index: number): boolean =>
    role === 'user' && (said[index + 1]?.role ?? 'user') === 'user'
  return said.filter((message, index) => !isReturned(message, index))
}

export const getUnknownMessages = (managed: ManagedSession, messageId?: string): ContextMessage[] =>
  getContextMessages(findUnknownMessages(managed, messageId))

/** Where the last turn ends that did more than sum up: by that, the engine heard of nothing that it had lost. */
function endBeforeSummaries(said: readonly Message[]): number {
  let end = said.length
  for (;;) {
    const start = said.findLastIndex(({ role }, index) => role === 'user' && index < end)
    if (start < 0 || isEngineDeath(said[end - 1]!) || !isCompactCommand(said[start]!.content)) return end
    end = start
  }
}

/**
 * The last turns, as far as the engine died in each, without the questions that it has recorded: told again, they would
 * be carried out once more.
 */
function getLostWords({ sdkSessionId = '' }: ManagedSession, said: readonly Message[]): Message[] {
  const end = endBeforeSummaries(said)
  let start = end
  while (start > 0 && isEngineDeath(said[start - 1]!))
    start = said.findLastIndex(({ role }, index) => role === 'user' && index < start)
  if (start === end) return []
  const recorded = readTextIfPresent(getTranscriptPath(sdkSessionId)) ?? ''
  return said.slice(Math.max(start, 0), end).filter(({ id }) => !recorded.includes(id))
}

/** Of a branch: what neither its summary nor its seed tells. */
export function getOlderWords(managed: ManagedSession): string {
  const said = getMessagesBeforeTurn(managed)
  const point = said.findIndex(({ id }) => id === managed.branchFromMessageId)
  const isSummedUp = ({ statusType }: Message, index: number): boolean =>
    statusType === 'compaction_complete' && index <= point
  const start = managed.transferredSessionSummary ? said.findLastIndex(isSummedUp) + 1 : 0
  return buildOlderWords(getContextMessages(said.slice(start)))
}

/** The running turn's own message follows by itself, and those that wait do so later. */
export function getMessagesBeforeTurn(managed: ManagedSession, messageId?: string): Message[] {
  const { messages, workspace, id } = managed
  const said = messages.filter(({ isQueued }) => !isQueued)
  const start = said.findIndex((message) => message.id === messageId)
  const before = said.slice(0, start < 0 ? said.findLastIndex(({ role }) => role === 'user') : start)
  const folder = getSessionPath(workspace.rootPath, id)
  return before.map((message) => nameFiles(message, folder))
}

/**
 * The files that came with it are still there to be read. Those that an answer shows may have other figures by now than the
 * user sees there, and their copies have the same. Two may have the same name, in folders of their own.
 */
function nameFiles(message: Message, sessionFolder: string): Message {
  const { attachments = [], shownFiles = [] } = message
  const files = [
    ...attachments.map(({ name, storedPath, ownPath, markdownPath }) =>
      nameFile(name, markdownPath || storedPath, ownPath),
    ),
    ...shownFiles.map(({ path, copy }) => `[${path} as this answer shows it: ${join(sessionFolder, copy)}]`),
  ]
  return files.length > 0 ? { ...message, content: [...files, message.content].join('\n') } : message
}

/** A plan is an answer, too: what the user says next may be that it is approved. */
const isSaid = ({ role, isIntermediate }: Message): boolean =>
  !isIntermediate && (role === 'user' || role === 'assistant' || role === 'plan')

/** An answer comes with its calls: asked how it got a figure, the agent would make up a query. */
export function getContextMessages(messages: readonly Message[]): ContextMessage[] {
  let calls: string[] = []
  return messages.flatMap((message) => {
    const { role, content, timestamp, toolName, toolInput, isError } = message
    if (role === 'tool' && !isError) calls.push(`${toolName} ${JSON.stringify(toolInput)}`)
    if (!isSaid(message)) return []
    const said = { content, timestamp }
    const spoken: ContextMessage =
      role === 'user' ? { type: 'user', ...said } : { type: 'assistant', ...said, calls }
    calls = []
    return [spoken]
  })
}

export function isSeedDue({ branchFromMessageId, branchSeedApplied }: ManagedSession): boolean {
  return branchFromMessageId !== undefined && !branchSeedApplied
}

/** The files of earlier messages are named to an agent that has not heard these, and it can read them, but no pictures. */
export function getEarlierPictures(managed: ManagedSession, messageId?: string): StoredAttachment[] {
  const told = isSeedDue(managed) ? getMessagesBeforeTurn(managed) : findUnknownMessages(managed, messageId)
  const last = told.filter(isSaid).slice(-MAX_SEED_MESSAGES)
  return last.flatMap(({ attachments = [] }) => attachments.filter(({ type }) => type === 'image'))
}
