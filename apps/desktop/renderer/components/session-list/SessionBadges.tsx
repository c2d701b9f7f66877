import { useAtomValue } from 'jotai'
import type { SyntheticEvent } from 'react'
import type { SessionMeta } from '@/atoms/session-meta'
import { labelsAtom } from '@/atoms/page-cells'
import { LabelBadgeRow } from '@/components/labels/LabelBadgeRow'
import { useAppShellContext } from '@/contexts/app-shell-context'

/** The labels of a session in its row of the list, which a press on one of them leaves alone. */
export function SessionBadges({ session }: { session: SessionMeta }) {
  const labels = useAtomValue(labelsAtom)
  const { onSessionLabelsChange } = useAppShellContext()
  return (
    <div className="contents" onMouseDown={stop} onContextMenu={stop}>
      <LabelBadgeRow
        isInList
        className="flex-nowrap gap-1"
        sessionLabels={session.labels ?? []}
        labels={labels}
        onLabelsChange={(next) => onSessionLabelsChange(session.id, next)}
      />
    </div>
  )
}

const stop = (event: SyntheticEvent) => event.stopPropagation()
