/*
 * Works out what a message's annotations become after one is added, changed or removed, without
 * touching the messages given. Each operation passes a function to changeAnnotations, which finds
 * the message and turns the answer into an event with the whole new list or into a refusal.
 * Annotations that stay unchanged keep their identity in the new list. takeBackChange builds on
 * that: it compares objects, not ids, to find what a change was about.
 */
import type { AnnotationV1 } from '@lumet/shared/sessions/annotation-types'
import type { EventOf } from '@lumet/shared/protocol/session-events'
import { isAnnotation } from '@lumet/shared/sessions/message-checks'
import type { Message } from '@lumet/shared/sessions/message-types'

const MAX_ANNOTATIONS_PER_MESSAGE = 200
const MAX_ANNOTATION_JSON_BYTES = 32 * 1024

/** What changes, or why nothing may change. */
export type AnnotationResult = EventOf<'message_annotations_updated'> | { refusal: string }

/** The message's new list of annotations, or a refusal. */
type Change = (annotations: readonly AnnotationV1[]) => AnnotationV1[] | string

export function addAnnotation(
  messages: Message[],
  sessionId: string,
  messageId: string,
  annotation: AnnotationV1,
): AnnotationResult {
  return changeAnnotations(messages, sessionId, messageId, 'add', (annotations) => {
    // The declared type proves nothing about a payload at run time, so its shape is checked before
    // the target is read. An empty id or an empty list of selectors is refused as well.
    if (!isAnnotation(annotation) || !annotation.id || annotation.target.selectors.length === 0) {
      return `invalid annotation payload for message ${messageId}`
    }
    const { source } = annotation.target
    // A missing source is refused here too, as its message id is then undefined.
    if (source?.messageId !== messageId) {
      return `target source.messageId mismatch (${source?.messageId} !== ${messageId})`
    }
    // The session id is set to this session's whatever was given, and the version to 1. The size
    // is measured on this result, since it is what gets stored.
    const added: AnnotationV1 = {
      ...annotation,
      schemaVersion: 1,
      target: { ...annotation.target, source: { ...source, sessionId, messageId } },
    }
    const tooLarge = refuseSize(added)
    if (tooLarge) return `${tooLarge} on message ${messageId}`
    // Comes before the limit, so adding an existing annotation to a full message is told as a
    // duplicate.
    if (annotations.some(({ id }) => id === added.id)) {
      return `duplicate annotation id ${added.id} on message ${messageId}`
    }
    if (annotations.length >= MAX_ANNOTATIONS_PER_MESSAGE) {
      return `per-message limit reached (${MAX_ANNOTATIONS_PER_MESSAGE}) on message ${messageId}`
    }
    return [...annotations, added]
  })
}

export type AnnotationPatch = Partial<Omit<AnnotationV1, 'target'>> & {
  target?: {
    source?: Partial<AnnotationV1['target']['source']>
    selectors?: AnnotationV1['target']['selectors']
  }
}

export function updateAnnotation(
  messages: Message[],
  sessionId: string,
  messageId: string,
  annotationId: string,
  patch: AnnotationPatch,
): AnnotationResult {
  return changeAnnotations(messages, sessionId, messageId, 'update', (annotations) => {
    const current = annotations.find(({ id }) => id === annotationId)
    if (!current) return `annotation ${annotationId} not found on message ${messageId}`
    const { source, selectors } = patch.target ?? {}
    // Unlike when adding, the source or its message id may be left out; only a different one is
    // refused.
    if (source?.messageId !== undefined && source.messageId !== messageId) {
      return `target source.messageId mismatch in patch (${source.messageId} !== ${messageId})`
    }
    if (selectors && selectors.length === 0) {
      return `empty selectors patch for annotation ${annotationId} on message ${messageId}`
    }
    // The order of the spreads decides: the patch overrides the current fields, and what follows
    // it can't be patched freely. Source is merged field by field and missing selectors keep the
    // current ones, but other fields are replaced whole: meta with a, patched by meta with b,
    // holds only b.
    const updated: AnnotationV1 = {
      ...current,
      ...patch,
      id: current.id,
      schemaVersion: current.schemaVersion,
      target: {
        ...current.target,
        ...patch.target,
        selectors: selectors ?? current.target.selectors,
        source: { ...current.target.source, ...source, sessionId, messageId },
      },
      updatedAt: Date.now(),
    }
    // Checked after merging, because a partial patch can't be judged by itself.
    if (!isAnnotation(updated)) return `invalid patch for annotation ${annotationId} on message ${messageId}`
    const tooLarge = refuseSize(updated)
    if (tooLarge) return `${tooLarge} for annotation ${annotationId} on message ${messageId}`
    // The updated one takes the place of the current one, so the order of the list stays.
    return annotations.map((annotation) => (annotation === current ? updated : annotation))
  })
}

export function removeAnnotation(
  messages: Message[],
  sessionId: string,
  messageId: string,
  annotationId: string,
): AnnotationResult {
  return changeAnnotations(messages, sessionId, messageId, 'remove', (annotations) => {
    const kept = annotations.filter(({ id }) => id !== annotationId)
    // If nothing was filtered out, no annotation had this id.
    return kept.length < annotations.length
      ? kept
      : `annotation ${annotationId} not found on message ${messageId}`
  })
}

function changeAnnotations(
  messages: Message[],
  sessionId: string,
  messageId: string,
  verb: 'add' | 'update' | 'remove',
  change: Change,
): AnnotationResult {
  const message = messages.find((each) => each.id === messageId)
  const annotations = message
    ? change(message.annotations ?? [])
    : `message ${messageId} not found in session ${sessionId}`
  // Tells a refusal by its type, not by being empty: after the last annotation is removed, an
  // empty list is a valid result.
  if (typeof annotations === 'string') return { refusal: `Cannot ${verb} annotation: ${annotations}` }
  return { type: 'message_annotations_updated', messageId, annotations }
}

/** Of the one annotation that a change was about. Whatever was changed beside it since stays. */
export function takeBackChange(
  present: readonly AnnotationV1[],
  before: readonly AnnotationV1[],
  after: readonly AnnotationV1[],
): AnnotationV1[] {
  // What the change took out: the removed annotation, or the old form of an updated one. After an
  // addition it is empty.
  const former = before.filter((annotation) => !after.includes(annotation))
  // What the change brought in: the added annotation or the new form of an updated one. After a
  // removal there is none.
  const changed = after.find((annotation) => !before.includes(annotation))
  // A removed annotation comes back at the end. With a removed and b added since, the result is b,
  // a.
  if (!changed) return [...present, ...former]
  // An addition is dropped, as former is empty, and an update gets its old form back in the same
  // place. If a later edit has replaced the changed object, nothing matches and that edit stays.
  return present.flatMap((annotation) => (annotation === changed ? former : annotation))
}

function refuseSize(annotation: AnnotationV1): string | undefined {
  // Counted in UTF-8 bytes of the JSON, not in characters: 32768 still pass, 32769 don't.
  const size = Buffer.byteLength(JSON.stringify(annotation))
  return size > MAX_ANNOTATION_JSON_BYTES
    ? `payload too large (${size} bytes > ${MAX_ANNOTATION_JSON_BYTES})`
    : undefined
}
