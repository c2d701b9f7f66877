import { isCompactCommand } from '@lumet/shared/dadud/compact-command'
import type { AnnotationV1 } from '@lumet/shared/sessions/annotation-types'
import type { Message } from '@lumet/shared/sessions/message-types'
import type { Session } from '@lumet/shared/sessions/session-projection'
import { isPendingFollowUp, noteOf, quoteOf, shortenForChip } from '@lumet/ui/chat/annotations/follow-ups'
import { useEffect, useMemo, useState } from 'react'
import type { FollowUpInputItem } from '@/contexts/chat-context'
import { useSteady } from '@/hooks/use-steady'
import { joinFollowUps, quoteForAgent } from './follow-up-section'

const TOOLTIP_LENGTH = 300

interface SentFollowUps {
  text: string
  annotations: AnnotationV1[]
}

/**
 * The notes on answers that the agent has not been told yet. They go along with the next message, and count as sent
 * once the server has taken it.
 */
export function useFollowUps({ id: sessionId, messages, isProcessing }: Session) {
  const annotations = useSteady(useMemo(() => findPending(messages), [messages]))
  const [sent, setSent] = useState<SentFollowUps[]>([])
  const items = useMemo(() => {
    const onTheirWay = new Set(sent.flatMap(({ annotations }) => annotations.map(({ id }) => id)))
    return annotations.filter(({ id }) => !onTheirWay.has(id)).map(toInputItem)
  }, [annotations, sent])

  useEffect(() => {
    if (sent.length === 0) return
    const left = sent.filter(({ text, annotations }) => {
      const message = messages.findLast(({ role, content }) => role === 'user' && content === text)
      if (!message) return true
      if (message.isPending) return isProcessing
      markSent(sessionId, messages, annotations)
      return false
    })
    if (left.length < sent.length) setSent(left)
  }, [sent, sessionId, messages, isProcessing])

  /** The text to send, with the notes in it. */
  const takeAlong = (message: string, added?: AnnotationV1): string => {
    // They would be read as what to keep in mind while summarizing, and be gone.
    if (isCompactCommand(message)) return message
    const waiting = annotations.filter(({ id }) => id !== added?.id && items.some((item) => item.id === id))
    const taken = added ? [...waiting, added] : waiting
    const answers = messages.flatMap(({ role, content }) =>
      role === 'assistant' || role === 'plan' ? content : [],
    )
    const text = joinFollowUps(
      message,
      taken.map((annotation) => ({
        selectedText: quoteForAgent(annotation, answers),
        note: noteOf(annotation),
      })),
    )
    if (taken.length > 0) setSent([...sent, { text, annotations: taken }])
    return text
  }
  return { items, takeAlong }
}

function findPending(messages: readonly Message[]): AnnotationV1[] {
  const found: AnnotationV1[] = []
  for (const { annotations } of messages)
    if (annotations) found.push(...annotations.filter(isPendingFollowUp))
  return found
}

/** For the composer, when the answers go: nobody could find their notes any more. */
export function writePendingNotes(messages: readonly Message[]): string {
  return joinFollowUps(
    '',
    findPending(messages).map((annotation) => ({
      selectedText: quoteForAgent(annotation, []),
      note: noteOf(annotation),
    })),
  )
}

/** By the annotation: messages take other ids when a session is read again, and what a note says of its own stays. */
export function findAnnotatedMessageId(
  messages: readonly Message[],
  annotationId: string,
): string | undefined {
  return messages.find(({ annotations }) => annotations?.some(({ id }) => id === annotationId))?.id
}

function toInputItem(annotation: AnnotationV1): FollowUpInputItem {
  const { id, style } = annotation
  return {
    id,
    noteLabel: noteOf(annotation),
    selectedText: shortenForChip(quoteOf(annotation), TOOLTIP_LENGTH),
    color: style?.color,
  }
}

function markSent(sessionId: string, messages: readonly Message[], annotations: AnnotationV1[]): void {
  const lastSentAt = Date.now()
  const marks = annotations.flatMap((annotation) => {
    const messageId = findAnnotatedMessageId(messages, annotation.id)
    if (!messageId) return []
    const text = noteOf(annotation)
    const followUp = { ...annotation.meta?.followUp, text, lastSentAt, lastSentText: text }
    return window.desktopApi.sessionCommand(sessionId, {
      type: 'updateAnnotation',
      messageId,
      annotationId: annotation.id,
      patch: { meta: { ...annotation.meta, followUp } },
    })
  })
  Promise.all(marks).catch((error: unknown) => {
    console.error('[ChatDisplay] Failed to mark follow-up annotations as sent:', error)
  })
}
