/*
 * Derives the header of a session from its full record, and cleans headers that were read back.
 * `createSessionHeader` copies the persisted fields through `pickSessionFields`, then adds the
 * count, preview and last message details taken from the messages, so that a list needs no
 * transcript. In the other direction `normalizeSessionHeader` removes outdated and wrongly typed
 * fields, while `pickUnknownFields` collects those that `HEADER_CHECKS` does not name. A new
 * header field needs an entry in that table, and one in `SESSION_PERSISTENT_FIELDS` if it is to be
 * copied from the session.
 */
import {
  dropOddFields,
  isFlag,
  isNumber,
  isListOf,
  isRecordOf,
  isText,
  isTextList,
  orNone,
  type FieldCheck,
} from '../utils/field-checks'
import { toPortablePath } from '../utils/paths'
import { getListedRole } from './listed-role'
import type { MessageRole, StoredMessage } from './message-types'
import type { PersistedSessionFields, SessionHeader, StoredSession } from './session-types'
import { cutText } from '@lumet/core/cut-text'
import { withoutTags } from '@lumet/core/without-tags'

/** In the order in which the header holds them. */
export const SESSION_PERSISTENT_FIELDS = [
  'id',
  'workspaceRootPath',
  'sdkSessionId',
  'sdkCwd',
  'engineHistoryStart',
  'formerSdkSessionIds',
  'createdAt',
  'lastUsedAt',
  'lastMessageAt',
  'name',
  'isFlagged',
  'sessionStatus',
  'goneStatus',
  'labels',
  'hidden',
  'lastReadMessageId',
  'hasUnread',
  'enabledSourceSlugs',
  'workingDirectory',
  'formerFolders',
  'dataSourceId',
  'formerDataSources',
  'argumentNames',
  'database',
  'thinkingLevel',
  'sharedUrl',
  'sharedId',
  'pendingPlanExecution',
  'isArchived',
  'archivedAt',
  'branchFromMessageId',
  'branchFromSdkSessionId',
  'branchFromSessionPath',
  'branchFromSdkCwd',
  'branchFromSdkTurnId',
  'transferredSessionSummary',
  'transferredSessionSummaryApplied',
  'transferredSummaryEnd',
  'triggeredBy',
  'timeZone',
  'ownPermissionMode',
  'isFreedByPlan',
  'leftPlanModeFor',
  'firstModel',
  'nextModel',
  'instructionsId',
  'lastMessageRole',
] as const satisfies readonly (keyof PersistedSessionFields)[]

export { EMPTY_TOKEN_USAGE } from './token-usage'

/**
 * The result's keys follow the order of the list above, whatever their order in `source`. Values
 * are not cloned: arrays and objects stay shared with the source.
 */
export function pickSessionFields(source: PersistedSessionFields): PersistedSessionFields {
  // Only `undefined` counts as absent; `false`, `0` and an empty text are kept.
  const present = SESSION_PERSISTENT_FIELDS.filter((field) => source[field] !== undefined)
  return Object.fromEntries(
    present.map((field) => [field, source[field]]),
  ) as unknown as PersistedSessionFields
}

export function createSessionHeader(session: StoredSession): SessionHeader {
  const header: SessionHeader = {
    ...pickSessionFields(session),
    workspaceRootPath: toPortablePath(session.workspaceRootPath),
  }
  // Such a header must stay without times and token usage, because `isMinimalHeader` in the
  // session store recognizes it by their absence. One time left in it would make the next save
  // treat the session as an ordinary one.
  if (session.isKeptByEngine) {
    delete header.createdAt
    delete header.lastUsedAt
    delete header.lastMessageAt
    // Of a plan that waits, the engine knows nothing. A chat of which nothing else is known yet is not listed.
    if (header.lastMessageRole !== 'plan') delete header.lastMessageRole
    return header
  }
  const { messages, tokenUsage } = session
  // The spread comes first so that the derived values win: `lastUsedAt` becomes the moment of this
  // call, and `lastMessageRole` follows the messages even where the session carried another.
  return {
    ...header,
    lastUsedAt: Date.now(),
    tokenUsage,
    messageCount: messages.length,
    lastMessageRole: extractLastMessageRole(messages),
    preview: extractPreview(messages),
    lastFinalMessageId: extractLastFinalMessageId(messages),
  }
}

const PREVIEW_LENGTH = 150

/**
 * Takes the first user message, removes markup and mentions, and shortens the rest.
 * `[skill:agents:report]  Show sales [file:/a b.csv]` becomes `Show sales`.
 */
export function extractPreview(messages: readonly StoredMessage[]): string | undefined {
  const first = messages.find((message) => message.type === 'user')
  // Later messages are not tried when the first one from the user is empty.
  if (!first?.content) return undefined
  // Goes before the tags are stripped, since its markers look like tags themselves and are needed
  // to find the content between them.
  let text = removeSpans(first.content, '<edit_request>', '</edit_request>')
  text = withoutTags(text).replace(/\[skill:(?:[\w-]+:)?[\w-]+\]|\[source:[\w-]+\]/g, '')
  // A path may hold spaces, dots and slashes, which the pattern above does not match, so these
  // mentions run up to the next closing bracket.
  text = removeSpans(removeSpans(text, '[file:', ']'), '[folder:', ']')
  // White space is collapsed before the cut, so that gaps left by removed mentions use up none of
  // the length. A message of nothing but mentions gives `undefined`, not an empty text.
  return cutText(text.replace(/\s+/g, ' ').trim(), PREVIEW_LENGTH) || undefined
}

/** By hand, since a pattern would take forever on a long pasted text full of unclosed brackets. */
function removeSpans(text: string, open: string, close: string): string {
  let kept = ''
  let position = 0
  // In `a[file:x]b` the opening stands at 1 and the bracket is found at 8, so `a` is kept and the
  // search goes on at 9; the last round adds `b`.
  for (;;) {
    const start = text.indexOf(open, position)
    const end = start < 0 ? -1 : text.indexOf(close, start + open.length)
    // Without a closing after this opening, no later opening can have one either. Stopping here
    // keeps the rest as it is and avoids searching it again for each opening.
    if (end < 0) return kept + text.slice(position)
    kept += text.slice(position, start)
    position = end + close.length
  }
}

export function extractLastMessageRole(messages: readonly StoredMessage[]): MessageRole | undefined {
  return getListedRole(messages.at(-1)?.type)
}

export function extractLastFinalMessageId(messages: readonly StoredMessage[]): string | undefined {
  // For a final answer, an intermediate one and then a user message, this gives the id of the
  // first of the three.
  return messages.findLast((message) => message.type === 'assistant' && !message.isIntermediate)?.id
}

/** The fields that a person, a script or another instance may change in the file. */
export const EDITABLE_HEADER_FIELDS = [
  'name',
  'labels',
  'isFlagged',
  'sessionStatus',
  'hasUnread',
  'lastReadMessageId',
] as const satisfies readonly (keyof SessionHeader)[]

/** Equal for two headers with the same editable fields; tells outside edits from the store's own writes. */
export function getHeaderMetadataSignature(header: SessionHeader): string {
  // The list sets the key order, so the order in the file makes no difference. `JSON.stringify`
  // leaves out `undefined`, which makes an unset field equal to a missing one; labels in another
  // order do count as a change.
  return JSON.stringify(Object.fromEntries(EDITABLE_HEADER_FIELDS.map((field) => [field, header[field]])))
}

/**
 * The type demands a check for each header field but `id`, so a field added to `SessionHeader`
 * does not compile until it is listed here.
 */
const HEADER_CHECKS: Record<Exclude<keyof SessionHeader, 'id'>, FieldCheck> = {
  workspaceRootPath: isText,
  sdkSessionId: isText,
  sdkCwd: isText,
  engineHistoryStart: isNumber,
  formerSdkSessionIds: isTextList,
  createdAt: isNumber,
  lastUsedAt: isNumber,
  lastMessageAt: isNumber,
  name: isText,
  isFlagged: isFlag,
  sessionStatus: isText,
  goneStatus: isText,
  labels: isTextList,
  hidden: isFlag,
  lastReadMessageId: isText,
  hasUnread: isFlag,
  enabledSourceSlugs: isTextList,
  workingDirectory: isText,
  formerFolders: isListOf(isRecordOf({ path: isText, until: isNumber })),
  dataSourceId: isText,
  formerDataSources: isListOf(isRecordOf({ id: isText, until: isNumber })),
  // An object with free keys, of which only the values are checked. `Object.values` would throw on
  // null, hence the empty object.
  argumentNames: (names) => isListOf(isText)(Object.values(names ?? {})),
  database: isText,
  thinkingLevel: isText,
  sharedUrl: isText,
  sharedId: isText,
  pendingPlanExecution: isRecordOf({ planPath: isText, draftInputSnapshot: orNone(isText) }),
  isArchived: isFlag,
  archivedAt: isNumber,
  branchFromMessageId: isText,
  branchFromSdkSessionId: isText,
  branchFromSessionPath: isText,
  branchFromSdkCwd: isText,
  branchFromSdkTurnId: isText,
  transferredSessionSummary: isText,
  transferredSessionSummaryApplied: isFlag,
  transferredSummaryEnd: isNumber,
  triggeredBy: isRecordOf({
    automationName: orNone(isText),
    timezone: orNone(isText),
    automationIds: orNone(isTextList),
  }),
  timeZone: isText,
  ownPermissionMode: isText,
  isFreedByPlan: isFlag,
  leftPlanModeFor: isText,
  firstModel: isText,
  nextModel: isText,
  instructionsId: isText,
  tokenUsage: isRecordOf({ inputTokens: isNumber, outputTokens: isNumber, totalTokens: isNumber }),
  messageCount: isNumber,
  lastMessageRole: isText,
  preview: isText,
  lastFinalMessageId: isText,
  todoState: isText,
}

/** Drops, in place, what older versions stored and no longer holds, and what is of another type than it should be. */
export function normalizeSessionHeader(header: SessionHeader): SessionHeader {
  const legacy = header as unknown as Record<string, unknown>
  // These three have no entry in `HEADER_CHECKS`, so `pickUnknownFields` would take them for
  // fields of a newer version if they stayed.
  delete legacy.model
  delete legacy.permissionMode
  delete legacy.previousPermissionMode
  dropOddFields(header, HEADER_CHECKS)
  return header
}

/** What a newer version stored: the user may only have gone back to this one for a while. */
export function pickUnknownFields(header: SessionHeader): object {
  // `id` has no check and is excluded by name. `Object.hasOwn` looks at the table's own keys
  // alone; with `in`, a field called `toString` would pass as known.
  const isUnknown = (field: string): boolean => field !== 'id' && !Object.hasOwn(HEADER_CHECKS, field)
  return Object.fromEntries(Object.entries(header).filter(([field]) => isUnknown(field)))
}
