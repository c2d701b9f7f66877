/*
 * Shows an answer whose passages can be annotated, with the annotations held in this component's
 * state instead of a session. `TurnCard` reports what was added, changed or removed; the new list
 * flows back to it inside `response`. Below the card, the notes of pending follow-ups are listed,
 * so that the effect of each change can be seen.
 */
import type { AnnotationV1 } from '@lumet/shared/sessions/annotation-types'
import { isPendingFollowUp, noteOf } from '@lumet/ui/chat/annotations/follow-ups'
import { TurnCard } from '@lumet/ui/chat/TurnCard'
import { useMemo, useState } from 'react'
import { log } from '../../mock-log'
import { entry } from '../entry'

/**
 * Mixes bold text, a table and a code block, so that marking can be tried across different kinds
 * of content.
 */
const TEXT = `The three regions together made **1.9 million**, a little more than in February.

| Region | Revenue |
|---|---:|
| North | 1,250,000 |

\`\`\`sql
select sum(amount) from orders
\`\`\`

Most of it came from renewals.`

/** Selecting a passage marks it or takes a note; pressing a marked one shows the note. */
function AnnotatedAnswer({ text }: { text: string }) {
  // Lasts only as long as the component is mounted. Changing the text leaves the annotations as
  // they are.
  const [annotations, setAnnotations] = useState<AnnotationV1[]>([])
  // Keeps the same object until the text or the annotations change, so other renders do not hand
  // the card a new response.
  const response = useMemo(
    () => ({ text, isStreaming: false, messageId: 'm1', annotations }),
    [text, annotations],
  )
  // The callbacks update from the previous list, so changes in quick succession build on each
  // other. A patch is merged one level deep: a nested object in it replaces the old one whole.
  return (
    <div className="w-full space-y-6 p-6">
      <TurnCard
        sessionId="playground"
        activities={[]}
        response={response}
        isStreaming={false}
        isComplete
        onAddAnnotation={async (_, added) => setAnnotations((before) => [...before, added])}
        onUpdateAnnotation={async (_, id, patch) =>
          setAnnotations((before) => before.map((each) => (each.id === id ? { ...each, ...patch } : each)))
        }
        onRemoveAnnotation={(_, id) => setAnnotations((before) => before.filter((each) => each.id !== id))}
        onSaveAndSendFollowUp={(_, { id }) => log('onSaveAndSendFollowUp', id)}
      />
      <ul className="text-sm text-muted-foreground">
        {annotations.filter(isPendingFollowUp).map((annotation) => (
          <li key={annotation.id}>{noteOf(annotation)}</li>
        ))}
      </ul>
    </div>
  )
}

export const annotationComponents = [
  entry({
    id: 'annotated-answer',
    name: 'TurnCard (Annotations)',
    category: 'Chat Parts',
    description: 'An answer whose passages can be marked and asked about',
    component: AnnotatedAnswer,
    layout: 'top',
    props: [{ name: 'text', control: { type: 'textarea', rows: 10 }, defaultValue: TEXT }],
  }),
]
