/*
 * Edits the metadata of one stored session, named by its workspace folder and id. Most helpers
 * reduce to a small update object for `updateSessionMetadata`, which keeps the listed fields and
 * hands one mutation to `changeStoredSession`. `updateSessionSdkId` goes there directly, because
 * `sdkSessionId` is in neither list, while `canUpdateSdkCwd` only reads.
 */
import { changeStoredSession, loadSession, type SessionFields } from './session-store'
import type { PersistedSessionFields } from './session-types'

/**
 * Undefined means "leave as it is" for these, while `false`, an empty string and an empty array
 * are written.
 */
const SETTABLE_FIELDS = [
  'isFlagged',
  'name',
  'sessionStatus',
  'labels',
  'enabledSourceSlugs',
  'workingDirectory',
  'sdkCwd',
  'isArchived',
] as const

/** Named in an update without a value, these are cleared. */
const CLEARABLE_FIELDS = ['lastReadMessageId', 'hasUnread', 'sharedUrl', 'sharedId', 'archivedAt'] as const

/**
 * Derived from both lists, so a field added to either is accepted here too.
 */
export type SessionMetadataUpdates = Partial<
  Pick<PersistedSessionFields, (typeof SETTABLE_FIELDS)[number] | (typeof CLEARABLE_FIELDS)[number]>
>

/** `live`: see `changeStoredSession`. */
export async function updateSessionMetadata(
  workspaceRoot: string,
  id: string,
  updates: SessionMetadataUpdates,
  live?: SessionFields,
): Promise<void> {
  // `in` also sees a key whose value is undefined: `{ isArchived: false, archivedAt: undefined }`
  // yields both fields, but `{ name: undefined }` yields none.
  const fields = [
    ...SETTABLE_FIELDS.filter((field) => updates[field] !== undefined),
    ...CLEARABLE_FIELDS.filter((field) => field in updates),
  ]
  // The undefined values stay as keys, so that `Object.assign` overwrites the old ones.
  const changes = Object.fromEntries(fields.map((field) => [field, updates[field]]))
  await changeStoredSession(workspaceRoot, id, (session) => Object.assign(session, changes), live)
}

export const flagSession = (workspaceRoot: string, id: string): Promise<void> =>
  updateSessionMetadata(workspaceRoot, id, { isFlagged: true })

export const unflagSession = (workspaceRoot: string, id: string): Promise<void> =>
  updateSessionMetadata(workspaceRoot, id, { isFlagged: false })

export const archiveSession = (workspaceRoot: string, id: string): Promise<void> =>
  updateSessionMetadata(workspaceRoot, id, { isArchived: true, archivedAt: Date.now() })

/**
 * `archivedAt` has to be named here, or the old time would remain.
 */
export const unarchiveSession = (workspaceRoot: string, id: string): Promise<void> =>
  updateSessionMetadata(workspaceRoot, id, { isArchived: false, archivedAt: undefined })

export const setSessionStatus = (workspaceRoot: string, id: string, sessionStatus: string): Promise<void> =>
  updateSessionMetadata(workspaceRoot, id, { sessionStatus })

export const setSessionLabels = (workspaceRoot: string, id: string, labels: string[]): Promise<void> =>
  updateSessionMetadata(workspaceRoot, id, { labels })

/** The engine keeps a session's transcript under the folder in which it began. */
export function canUpdateSdkCwd(workspaceRoot: string, id: string): boolean {
  // A session that cannot be loaded gives false, as does one with an engine session or any
  // message.
  const session = loadSession(workspaceRoot, id)
  return session !== null && !session.sdkSessionId && session.messages.length === 0
}

export const updateSessionSdkId = (workspaceRoot: string, id: string, sdkSessionId: string): Promise<void> =>
  changeStoredSession(workspaceRoot, id, (session) => void (session.sdkSessionId = sdkSessionId))
