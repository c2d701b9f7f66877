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
