/*
 * Draws a row of buttons that narrow a graph to one kind of node. The offered kinds and their
 * numbers are counted from the nodes passed in, while label and color come from the shared table
 * of looks. The chosen kind belongs to the parent, which hears of a press through onChange.
 */
import type { OntologyGraphNode } from '@lumet/shared/protocol/contracts/ontology'
import { useTranslation } from 'react-i18next'
import { FILTER_KINDS, type FilterKind } from './graph-looks'
import { countKinds } from './shown-graph'

interface KindFilterProps {
  nodes: OntologyGraphNode[]
  /**
   * Undefined means no filter, and then the first button is the pressed one. Pressing the chosen
   * kind again reports the same kind, so only that first button clears the choice.
   */
  kind: FilterKind | undefined
  onChange: (kind: FilterKind | undefined) => void
}

/**
 * The pressed look hangs on aria-pressed, so what is seen and what a screen reader tells can't
 * drift apart.
 */
const CHOICE =
  'flex items-center gap-1.5 rounded-md px-2 py-1 text-xs hover:bg-foreground/5 aria-pressed:bg-foreground/9 aria-pressed:font-medium'

export function KindFilter({ nodes, kind, onChange }: KindFilterProps) {
  const { t } = useTranslation()
  return (
    <div className="flex gap-0.5 rounded-lg bg-background/90 p-0.5 shadow-minimal">
      <button type="button" aria-pressed={!kind} className={CHOICE} onClick={() => onChange(undefined)}>
        {t('ontology.word.All')}
      </button>
      {countKinds(nodes).map(({ kind: offered, count }) => {
        const { label, color } = FILTER_KINDS[offered]
        return (
          <button
            key={offered}
            type="button"
            aria-pressed={kind === offered}
            className={CHOICE}
            onClick={() => onChange(offered)}
          >
            <span className="size-2 rounded-full" style={{ background: color }} />
            {t(`ontology.word.${label}`)} <span className="text-muted-foreground tabular-nums">{count}</span>
          </button>
        )
      })}
    </div>
  )
}
