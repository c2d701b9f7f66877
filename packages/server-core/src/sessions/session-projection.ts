import { messageToStored } from '@lumet/shared/sessions/message-mapping'
import type { Message, StoredMessage } from '@lumet/shared/sessions/message-types'
import { getSessionPath } from '@lumet/shared/sessions/session-folders'
import {
  extractLastMessageRole,
  extractPreview,
  pickSessionFields,
} from '@lumet/shared/sessions/session-header'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { findLastAnswer } from './last-answer'
import { getActivityTime, isOrvanCanonicalManagedSession, type ManagedSession } from './managed-session'

/** What clients see of a session: no messages unless the caller adds them. */
export function managedToSession(managed: ManagedSession, overrides: Partial<Session> = {}): Session {
  const { workspace, permissionMode, previousPermissionMode, isProcessing } = managed
  const { availableCommands, availableSkills, availableSkillDetails } = managed
  return {
    ...pickSessionFields({ ...managed, workspaceRootPath: workspace.rootPath }),
    ...getListFields(managed),
    tokenUsage: managed.tokenUsage,
    permissionMode,
    previousPermissionMode,
    workspaceId: workspace.id,
    workspaceName: workspace.name,
    messages: [],
    isProcessing,
    sessionFolderPath: getSessionPath(workspace.rootPath, managed.id),
    supportsBranching: resolveSupportsBranching(managed),
    availableCommands,
    availableSkills,
    availableSkillDetails,
    ...overrides,
  }
}

type ListFields = Pick<Session, 'preview' | 'lastMessageRole' | 'messageCount' | 'lastFinalMessageId'>

/** Of the messages, where they are here, and else as they were noted. */
export function getListFields(managed: ManagedSession): ListFields {
  const { preview, lastMessageRole, messageCount, lastFinalMessageId } = managed
  // The engine's history has tool and thought messages of its own: counted here, the number would jump at each load.
  if (isOrvanCanonicalManagedSession(managed)) return { preview, lastMessageRole, lastFinalMessageId }
  const messages = managed.messages.filter(({ role }) => role !== 'status')
  if (messages.length === 0) return { preview, lastMessageRole, messageCount, lastFinalMessageId }
  const first = messages.find(({ role }) => role === 'user')
  return {
    preview: extractPreview(toStored(first)) ?? preview,
    lastMessageRole: extractLastMessageRole(toStored(messages.at(-1))) ?? lastMessageRole,
    messageCount: messages.length,
    lastFinalMessageId: findLastAnswer(messages)?.id ?? lastFinalMessageId,
  }
}

/** Lists ask often, so a long transcript is not converted as a whole. */
function toStored(message: Message | undefined): StoredMessage[] {
  return message ? [messageToStored(message)] : []
}

/** A live agent knows whether its sessions can branch. */
export function resolveSupportsBranching({ dadud }: ManagedSession): boolean {
  return dadud?.supportsBranching ?? true
}

/** Newest activity first. */
export function compareManagedSessionsByActivityDesc(a: ManagedSession, b: ManagedSession): number {
  return (
    getActivityTime(b) - getActivityTime(a) ||
    (b.createdAt ?? 0) - (a.createdAt ?? 0) ||
    a.id.localeCompare(b.id)
  )
}
