/*
 * Shows one node in a side panel: its type and name, the facts known of it, its SQL and hints, and
 * the nodes related to it, in groups. The small helpers leave out whatever has no value, so the
 * panel can name every possible fact without testing each. Pressing a related node reports its id
 * to the parent, which is to pass the next node back in; the panel has no state of its own.
 */
import type { OntologyGraph, OntologyGraphNode } from '@lumet/shared/protocol/contracts/ontology'
import { Button } from '@lumet/ui/controls/Button'
import { useTranslation } from 'react-i18next'
import { nodeColor, typeTagLabel } from './graph-looks'
import { describeAuthority, groupRelated } from './shown-graph'

const HEADING = 'text-[11px] font-medium text-muted-foreground'

/**
 * The name is no finished text but the last part of a translation key, so a new fact needs an
 * entry under the same name. This holds for Code too.
 */
function Fact({ name, value }: { name: string; value: string | undefined }) {
  const { t } = useTranslation()
  // An empty string is left out like a missing value. When every fact returns null the list around
  // them has no children, and its empty:hidden class takes it out of the layout, along with the
  // gap it would cause.
  if (!value) return null
  return (
    <div className="flex justify-between gap-4 text-xs">
      <dt className="shrink-0 text-muted-foreground">{t(`ontology.word.${name}`)}</dt>
      <dd className="min-w-0 text-right break-words">{value}</dd>
    </div>
  )
}

/**
 * The text stands in a pre element, which keeps its line breaks and indentation; long lines scroll
 * sideways instead of widening the panel.
 */
function Code({ name, text }: { name: string; text: string | undefined }) {
  const { t } = useTranslation()
  if (!text) return null
  return (
    <section className="flex flex-col gap-1">
      <h3 className={HEADING}>{t(`ontology.word.${name}`)}</h3>
      <pre className="overflow-x-auto rounded-md bg-muted p-2 font-mono text-xs">{text}</pre>
    </section>
  )
}

interface NodeDetailsProps {
  /**
   * The whole graph is needed, not just the node, because the related nodes are looked up through
   * it.
   */
  graph: OntologyGraph
  node: OntologyGraphNode
  onSelect: (id: string) => void
  onClear: () => void
}

/** What is known of the selected node, and what it is joined to. */
export function NodeDetails({ graph, node, onSelect, onClear }: NodeDetailsProps) {
  const { t } = useTranslation()
  // Spread into an array of pairs, each a tag with its related nodes, so that it can be both
  // summed and mapped. Within a group the node id serves as React key, so a node should come only
  // once in each.
  const groups = [...groupRelated(graph, node.id)]
  // Adds up the group sizes: groups of 3 and 2 give 5. At 0 the whole section is left out, heading
  // included.
  const total = groups.reduce((sum, [, related]) => sum + related.length, 0)
  // Taken out so that it can be compared with undefined below. A plain truth test would treat a
  // score of 0 as missing and hide it.
  const { authorityScore } = node
  return (
    <div className="flex flex-col gap-4 p-4">
      <header className="flex flex-col gap-1">
        <span className="flex items-center gap-1.5 text-[11px] font-medium text-muted-foreground uppercase">
          <span className="size-2 rounded-full" style={{ background: nodeColor(node) }} />
          {t(`ontology.word.${typeTagLabel(node)}`)}
        </span>
        <h2 className="text-base font-bold break-words">{node.label}</h2>
      </header>
      {node.isUnmodelled && <p className="text-xs text-warning-text">{t('ontology.unmodelled')}</p>}
      {node.description && <p className="rounded-md bg-muted p-2 text-xs">{node.description}</p>}
      <dl className="flex flex-col gap-1.5 empty:hidden">
        <Fact name="Concept Type" value={node.conceptType} />
        <Fact
          name="Authority"
          value={authorityScore === undefined ? undefined : describeAuthority(authorityScore)}
        />
        <Fact name="Source" value={node.definedBy} />
        <Fact name="AP Layer" value={node.apLayer} />
        <Fact name="Domain" value={node.domain} />
        <Fact name="Metric Type" value={node.metricType} />
      </dl>
      <Code name="SQL Expression" text={node.sqlExpression} />
      <Code name="SQL Fragment" text={node.sqlFragment} />
      {node.aiHints && (
        <section className="flex flex-col gap-1">
          <h3 className={HEADING}>{t('ontology.word.AI Hints')}</h3>
          <p className="rounded-md bg-muted p-2 text-xs">{node.aiHints}</p>
        </section>
      )}
      {total > 0 && (
        <section className="flex flex-col gap-2">
          <h3 className="text-[11px] font-medium text-muted-foreground uppercase">
            {t('ontology.word.Related')} — {total}
          </h3>
          {groups.map(([tag, related]) => (
            <div key={tag}>
              <h4 className="mb-0.5 text-[11px] text-muted-foreground">
                {t(`ontology.word.${tag}`)} — {related.length}
              </h4>
              {related.map(({ node: other, edgeLabel }) => (
                <button
                  key={other.id}
                  type="button"
                  onClick={() => onSelect(other.id)}
                  className="flex w-full items-center gap-2 rounded-md px-1.5 py-1 text-left text-xs hover:bg-foreground/5"
                >
                  <span className="size-2 shrink-0 rounded-full" style={{ background: nodeColor(other) }} />
                  <span className="min-w-0 flex-1 truncate">{other.label}</span>
                  <em className="text-muted-foreground">{edgeLabel && t(`ontology.word.${edgeLabel}`)}</em>
                </button>
              ))}
            </div>
          ))}
        </section>
      )}
      <Button variant="secondary" size="sm" className="self-start" onClick={onClear}>
        {t('ontology.word.Clear selection')}
      </Button>
    </div>
  )
}
