/*
 * Shows one finished answer whose annotations live in local state. The card reports additions,
 * changes and removals through callbacks, which update that state; the new list flows back to the
 * card inside the response object. The same list, filtered to pending follow-ups, feeds the notes
 * printed below the card.
 */
import type { AnnotationV1 } from '@lumet/shared/sessions/annotation-types'
import { isPendingFollowUp, noteOf } from '@lumet/ui/chat/annotations/follow-ups'
import { TurnCard } from '@lumet/ui/chat/TurnCard'
import { TooltipProvider } from '@lumet/ui/controls/Tooltip'
import { useMemo, useState } from 'react'

/**
 * Backticks of the SQL fence are escaped because the text itself is a template literal.
 */
const TEXT = `The three regions together made **1.9 million**, a little more than in February.

| Region | Revenue |
|---|---:|
| North | 1,250,000 |

\`\`\`sql
select sum(amount) from orders
\`\`\`

Most of it came from renewals.`

/** Select a passage to mark it or to write a note; press a marked one to read it. */
export default function AnnotatedAnswer() {
  // Updates go through the function form of the setter, so several changes made before the next
  // render build on each other instead of overwriting.
  const [annotations, setAnnotations] = useState<AnnotationV1[]>([])
  // The response object keeps its identity until the annotations change, so a render for another
  // reason does not hand the card a new one.
  const response = useMemo(
    () => ({ text: TEXT, isStreaming: false, messageId: 'm1', annotations }),
    [annotations],
  )
  return (
    <TooltipProvider>
      <main className="mx-auto max-w-[760px] space-y-6 p-8">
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
          onSaveAndSendFollowUp={(_, { id }) => console.log('Send now:', id)}
        />
        <ul data-notes className="text-sm text-muted-foreground">
          {annotations.filter(isPendingFollowUp).map((annotation) => (
            <li key={annotation.id}>{noteOf(annotation)}</li>
          ))}
        </ul>
      </main>
    </TooltipProvider>
  )
}
