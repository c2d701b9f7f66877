/*
 * Applies changes of annotations to a session in memory, then has them saved and told to clients.
 * The three exported functions only choose the change; annotate runs it on the loaded messages,
 * throws when it is refused, and otherwise folds the resulting event into the session. The change
 * is visible in memory before it is stored, so an undo goes along with the save.
 */
import type { AnnotationV1 } from '@lumet/shared/sessions/annotation-types'
import { foldEvent } from '@lumet/shared/sessions/fold-event'
import type { ManagedSession } from '../managed-session'
import type { SessionContext } from '../session-context'
import {
  addAnnotation,
  removeAnnotation,
  takeBackChange,
  updateAnnotation,
  type AnnotationPatch,
  type AnnotationResult,
} from './annotations'
import { saveAndTell } from './session-metadata'

export function addMessageAnnotation(
  context: SessionContext,
  sessionId: string,
  messageId: string,
  annotation: AnnotationV1,
): Promise<void> {
  return annotate(context, sessionId, 'add', ({ messages, id }) =>
    addAnnotation(messages, id, messageId, annotation),
  )
}

export function updateMessageAnnotation(
  context: SessionContext,
  sessionId: string,
  messageId: string,
  annotationId: string,
  patch: AnnotationPatch,
): Promise<void> {
  return annotate(context, sessionId, 'update', ({ messages, id }) =>
    updateAnnotation(messages, id, messageId, annotationId, patch),
  )
}

export function removeMessageAnnotation(
  context: SessionContext,
  sessionId: string,
  messageId: string,
  annotationId: string,
): Promise<void> {
  return annotate(context, sessionId, 'remove', ({ messages, id }) =>
    removeAnnotation(messages, id, messageId, annotationId),
  )
}

async function annotate(
  context: SessionContext,
  sessionId: string,
  verb: string,
  change: (managed: ManagedSession) => AnnotationResult,
): Promise<void> {
  const managed = context.sessions.get(sessionId)
  if (!managed) throw new Error(`Cannot ${verb} annotation: session ${sessionId} not found`)
  // A window may show the chat since before the server let go of its messages.
  await context.operations.ensureMessagesLoaded(managed)
  // The change only works out a result. A refusal therefore leaves the session as it was, with
  // nothing to undo.
  const result = change(managed)
  if ('refusal' in result) throw new Error(result.refusal)
  // Looks the message up at each call, because managed.messages is replaced by every fold and the
  // undo may run after further changes.
  const listAnnotations = () => managed.messages.find(({ id }) => id === result.messageId)?.annotations ?? []
  // Must be read before the fold below, or the undo would find no difference between before and
  // after.
  const before = listAnnotations()
  const undo = (): void => {
    // Starts from the list as it is at the time of the undo, not from the former one, which would
    // drop annotations made while saving.
    const annotations = takeBackChange(listAnnotations(), before, result.annotations)
    managed.messages = foldEvent(managed.messages, { ...result, annotations })
  }
  managed.messages = foldEvent(managed.messages, result)
  await saveAndTell(context, managed, undo, result)
}
