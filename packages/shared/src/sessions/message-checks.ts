/*
 * Cleans a message read from disk so that a page can show it, by changing the object it is given.
 * The work goes from coarse to fine: top-level fields first, where four lists need only be arrays,
 * then the entries of those lists one by one. So a bad entry costs its list nothing else. The
 * `id`, `type` and `content` of a message are not tested here.
 */
import { isRecord } from '@lumet/core/is-record'
import {
  dropOddFields,
  isFlag,
  isListOf,
  isNumber,
  isRecordOf,
  isText,
  isTextList,
  orNone,
  type FieldCheck,
} from '../utils/field-checks'
import type { StoredMessage } from './message-types'

/**
 * `target.selectors` must be there, even if empty, while most other parts may be missing. An
 * annotation with an `id` but no `target` is dropped.
 */
export const isAnnotation = isRecordOf({
  id: isText,
  createdAt: orNone(isNumber),
  intent: orNone(isText),
  body: orNone(isListOf(isRecord)),
  target: isRecordOf({ selectors: isListOf(isRecord) }),
  style: orNone(isRecord),
  meta: orNone(isRecordOf({ followUp: orNone(isRecordOf({ text: isText })) })),
})

/**
 * `type` passes with any text, not just the kinds that `StoredAttachment` names.
 */
const isAttachment = isRecordOf({
  id: isText,
  type: isText,
  name: isText,
  mimeType: isText,
  size: isNumber,
  storedPath: isText,
  thumbnailBase64: orNone(isText),
})

const isTextElement = isRecordOf({
  type: isText,
  byte_range: isRecordOf({ start: isNumber, end: isNumber }),
  placeholder: orNone(isText),
  label: orNone(isText),
  target: orNone(isText),
  metadata: orNone(isRecord),
})

const isShownFile = isRecordOf({
  place: isNumber,
  path: isText,
  size: isNumber,
  modifiedAt: isNumber,
  copy: isText,
})

/** One odd entry costs no other its place. */
const ENTRY_CHECKS = {
  annotations: isAnnotation,
  attachments: isAttachment,
  shownFiles: isShownFile,
  textElements: isTextElement,
}

/** Drops, in place, what pages could not show. */
export function dropOddParts(message: Partial<StoredMessage>): void {
  // Has to come first: the loop calls `every` on these fields, which a string or a number in their
  // place does not have. `MESSAGE_CHECKS` stands further down, which works because it is read when
  // the function is called, after the module has loaded.
  dropOddFields(message, MESSAGE_CHECKS)
  for (const [field, isUsable] of Object.entries(ENTRY_CHECKS)) {
    const fields = message as Record<string, unknown[] | undefined>
    // A missing list gives undefined and an empty one true, so both stay as they are. Of three
    // attachments whose second has no `size`, the first and third remain in order. If no entry
    // passes, an empty list stays.
    if (fields[field]?.every(isUsable) === false) fields[field] = fields[field].filter(isUsable)
  }
}

/** Of all fields but those without which there is no message. */
const MESSAGE_CHECKS: Record<Exclude<keyof StoredMessage, 'id' | 'type' | 'content'>, FieldCheck> = {
  timestamp: isNumber,
  turnId: isText,
  parentToolUseId: isText,
  annotations: Array.isArray,
  shownFiles: Array.isArray,
  isIntermediate: isFlag,
  intermediateKind: isText,
  toolName: isText,
  toolUseId: isText,
  toolInput: isRecord,
  toolResult: isText,
  toolStatus: isText,
  toolDuration: isNumber,
  toolIntent: isText,
  toolDisplayName: isText,
  toolDisplayMeta: isRecordOf({
    displayName: isText,
    text: orNone(isRecordOf({ key: isText, name: orNone(isText) })),
  }),
  isError: isFlag,
  taskId: isText,
  shellId: isText,
  isBackground: isFlag,
  elapsedSeconds: isNumber,
  attachments: Array.isArray,
  textElements: Array.isArray,
  isQueued: isFlag,
  isGivenBack: isFlag,
  isHidden: isFlag,
  errorCode: isText,
  errorTitle: isText,
  errorDetails: isTextList,
  errorOriginal: isText,
  errorCanRetry: isFlag,
  errorActions: isListOf(isRecordOf({ key: isText, label: isText, action: isText })),
  infoLevel: isText,
  statusType: isText,
  planPath: isText,
  authRequestId: isText,
  authRequestType: isText,
  authSourceSlug: isText,
  authSourceName: isText,
  authStatus: isText,
  authCredentialMode: isText,
  authHeaderName: isText,
  authHeaderNames: isTextList,
  authLabels: isRecord,
  authDescription: isText,
  authHint: isText,
  authSourceUrl: isText,
  authSourceOrigins: isTextList,
  authPasswordRequired: isFlag,
  authError: isText,
  authEmail: isText,
  authWorkspace: isText,
}
