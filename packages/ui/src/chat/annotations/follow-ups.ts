import { cutText } from '@lumet/core/cut-text'
import type { AnnotationV1 } from '@lumet/shared/sessions/annotation-types'
import { describePassage, type Passage } from './annotation-anchors'

export type AnnotationPatch = Partial<Omit<AnnotationV1, 'id' | 'schemaVersion' | 'target'>>

export function createAnnotation(
  source: AnnotationV1['target']['source'],
  text: string,
  passage: Passage,
  note?: string,
): AnnotationV1 {
  return {
    id: `annotation-${crypto.randomUUID()}`,
    schemaVersion: 1,
    createdAt: Date.now(),
    intent: note ? 'follow-up' : 'highlight',
    body: [{ type: 'highlight' }],
    target: { source, selectors: describePassage(text, passage) },
    style: { color: 'yellow' },
    ...(note && { meta: { followUp: { text: note } } }),
  }
}

/** A changed note is sent anew with the next message, so the marks of its sending go. */
export function withNote({ meta }: AnnotationV1, note: string): AnnotationPatch {
  return { meta: { ...meta, followUp: { text: note } } }
}

export function noteOf({ meta }: AnnotationV1): string {
  const text: unknown = meta?.followUp?.text
  return typeof text === 'string' ? text : ''
}

/** It has a note that goes out with the user's next message. */
export function isPendingFollowUp(annotation: AnnotationV1): boolean {
  return noteOf(annotation).trim() !== '' && !annotation.meta?.followUp?.lastSentAt
}

export function quoteOf({ target }: AnnotationV1): string {
  const quote = target.selectors.find((selector) => selector.type === 'text-quote')
  return quote?.exact ?? ''
}

/** A quoted passage on one line, however long. */
export function normalizeFollowUpText(text: string): string {
  return text.replace(/\s+/g, ' ').trim()
}

export function shortenForChip(text: string, limit: number): string {
  const line = normalizeFollowUpText(text)
  return line.length > limit ? `${cutText(line, limit - 1).trimEnd()}…` : line
}
