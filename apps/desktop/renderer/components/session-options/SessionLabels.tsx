import { FEATURE_FLAGS } from '@lumet/shared/config/feature-flags'
import { atom, useAtomValue } from 'jotai'
import { labelsAtom } from '@/atoms/page-cells'
import { LabelBadgeRow } from '@/components/labels/LabelBadgeRow'
import { useChat } from '@/contexts/chat-context'
import { useDynamicStack } from '@/hooks/use-dynamic-stack'
import { useSessionField } from '@/hooks/use-session-field'

/** A label that was just applied and waits for its value: a new record each time. */
export const labelToFillInAtom = atom<{ sessionId: string; index: number; number: number }>()

/** The labels of a chat, where labels are offered; they overlap where there is little room. */
export function SessionLabels() {
  const { sessionId, changeSettings } = useChat()
  const labels = useAtomValue(labelsAtom)
  const sessionLabels = useSessionField(sessionId, 'labels')
  const stack = useDynamicStack()
  const toFillIn = useAtomValue(labelToFillInAtom)
  if (!FEATURE_FLAGS.sessionLabelsUi || !sessionLabels) return null
  const opened = toFillIn?.sessionId === sessionId ? toFillIn : undefined
  return (
    <LabelBadgeRow
      key={opened?.number}
      ref={stack}
      className="min-w-20 flex-1 flex-nowrap gap-0 overflow-x-clip"
      firstOpenIndex={opened?.index}
      sessionId={sessionId}
      sessionLabels={sessionLabels}
      labels={labels}
      onLabelsChange={(next) => changeSettings({ labels: next })}
    />
  )
}
