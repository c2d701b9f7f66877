import type { AnnotationV1 } from '@lumet/shared/sessions/annotation-types'
import { CONTEXT_LENGTH } from '@lumet/ui/chat/annotations/annotation-anchors'
import { normalizeFollowUpText } from '@lumet/ui/chat/annotations/follow-ups'

/** A note on a passage of an answer that the agent has not been told yet. */
export interface PendingFollowUpAnnotation {
  messageId: string
  annotationId: string
  note: string
  selectedText: string
  createdAt: number
  color?: string
  meta?: Record<string, unknown>
}

const HEADING = '**Follow-ups**'
/** Alone on its line, with a note right below; people may well write these words themselves. */
const ANY_HEADING = /^[ \t]*(?:\*\*Follow-ups\*\*|Follow-up annotations:)[ \t]*\n(?=\s*>?\s*\[#\d+\])/gim
/** A quote on one line may hold an arrow itself: its note then begins with the arrow of the next line. */
const ITEM = />?\s*\[#\d+\]\s*(?:(.+?)\s*\n→|([\s\S]*?)→)([\s\S]*?)(?=\s*---\s*>?\s*\[#\d+\]|$)/g

type Item = Pick<PendingFollowUpAnnotation, 'note' | 'selectedText'>

/** As it is both written and shown. */
const withoutMarks = (text: string) => text.replace(/[\s*_`|\\]/g, '')

/** A passage for the agent: with what stands around it, unless its words stand once only in the chat's answers. */
export function quoteForAgent({ target }: AnnotationV1, answers: readonly string[]): string {
  const quote = target.selectors.find((selector) => selector.type === 'text-quote')
  if (!quote) return ''
  const { exact, prefix = '', suffix = '' } = quote
  const places = answers.map(withoutMarks).join('\n').split(withoutMarks(exact)).length - 1
  if (places === 1) return exact
  const before = leaveOutPiece(prefix, /^[\w.,]*\s*/)
  const after = leaveOutPiece(suffix, /\s*[\w.,]*$/)
  return before || after ? `${exact} (${before}…${after})` : exact
}

/** Where the context was cut, the rest of a figure would read as another one. */
const leaveOutPiece = (context: string, piece: RegExp) =>
  context.length < CONTEXT_LENGTH ? context : context.replace(piece, '')

/** The notes as they stand at the end of a message. */
function formatFollowUpSection(
  followUps: readonly Item[],
  { includeTopSeparator = true }: { includeTopSeparator?: boolean } = {},
): string {
  if (followUps.length === 0) return ''
  const items = followUps.map(
    ({ selectedText, note }, i) =>
      `> [#${i + 1}] ${normalizeFollowUpText(selectedText)}\n→ ${normalizeFollowUpText(note)}`,
  )
  return `${includeTopSeparator ? '---\n\n' : ''}${HEADING}\n\n${items.join('\n\n---\n\n')}`
}

/** Brings the notes at the end of a message into their form again, whoever has changed them. */
export function normalizeFollowUpsMarkdown(message: string): string {
  const text = message.replaceAll('\r\n', '\n')
  const heading = [...text.matchAll(ANY_HEADING)].at(-1)
  if (!heading) return message
  const found = [...text.slice(heading.index + heading[0].length).matchAll(ITEM)]
  // A paragraph below the notes was typed there, after a message had come back to the composer for instance.
  const [typedBelow = ''] = /(?<=\n[ \t]*\n)[^]*/.exec(found.at(-1)?.[3] ?? '') ?? []
  const items = found
    .map(([, line, passage, note = ''], i) => ({
      selectedText: normalizeFollowUpText(line ?? passage ?? ''),
      note: normalizeFollowUpText(
        i < found.length - 1 ? note : note.slice(0, note.length - typedBelow.length),
      ),
    }))
    .filter(({ selectedText, note }) => selectedText && note)
  if (items.length === 0) return message
  const lead = text.slice(0, heading.index).trimEnd()
  const typedAbove = lead.replace(/(?:^|\n)[ \t]*---$/, '').trimEnd()
  const typed = [typedAbove, typedBelow.trim()].filter(Boolean).join('\n\n')
  const section = formatFollowUpSection(items, { includeTopSeparator: typed !== '' })
  return typed ? `${typed}\n\n${section}` : section
}

/** What is sent: the typed text with the notes below it, or the notes alone. */
export function joinFollowUps(message: string, followUps: readonly Item[]): string {
  const hasText = message.trim() !== ''
  const section = formatFollowUpSection(followUps, { includeTopSeparator: hasText })
  return normalizeFollowUpsMarkdown(hasText && section ? `${message}\n\n${section}` : section || message)
}
