/*
 * Explains the edge types that occur in the given graph, each with a small sample line drawn in
 * its own color, width and dashes, and draws nothing when there is none to explain.
 */
import type { OntologyGraphEdge } from '@lumet/shared/protocol/contracts/ontology'
import { useTranslation } from 'react-i18next'
import { edgeStyle } from './graph-looks'

/** What the lines mean. */
export function GraphLegend({ edges }: { edges: OntologyGraphEdge[] }) {
  const { t } = useTranslation()
  // The set leaves each type once, in the order of its first edge. Types without a style of their
  // own get the shared fallback, which has no label, and drop out here. The label is also the
  // React key below, so no two named styles may share one.
  const styles = [...new Set(edges.map(({ type }) => type))].map(edgeStyle).filter(({ label }) => label)
  if (styles.length === 0) return null
  return (
    <ul className="flex flex-wrap gap-x-3 gap-y-1 rounded-md bg-background/90 px-2.5 py-1.5 text-[11px] text-muted-foreground shadow-minimal">
      {styles.map(({ label, color, width, isDashed }) => (
        <li key={label} className="flex items-center gap-1.5">
          <svg width="20" height="6" aria-hidden>
            <line
              x2="20"
              y1="3"
              y2="3"
              stroke={color}
              strokeWidth={width}
              strokeDasharray={isDashed ? '5 5' : undefined}
            />
          </svg>
          {t(`ontology.word.${label}`)}
        </li>
      ))}
    </ul>
  )
}
