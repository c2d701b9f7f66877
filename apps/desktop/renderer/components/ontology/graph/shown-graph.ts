import type {
  OntologyGraph,
  OntologyGraphEdge,
  OntologyGraphNode,
} from '@lumet/shared/protocol/contracts/ontology'
import { i18n } from '@lumet/shared/i18n/setup'
import { edgeStyle, FILTER_KINDS, typeTagLabel, type FilterKind } from './graph-looks'

/** Every node of a domain has them, and they tell nothing that the picture doesn't show already. */
const NEVER_DRAWN = new Set(['IN_DOMAIN', 'BELONGS_TO_DOMAIN', 'HAS_COLUMN'])

/** What the canvas shows of a graph. */
export function chooseShownGraph({ nodes, edges }: OntologyGraph, isOverview: boolean): OntologyGraph {
  const shown = isOverview ? nodes : nodes.filter(({ type }) => type !== 'column' && type !== 'domain')
  const ids = new Set(shown.map(({ id }) => id))
  const drawn = new Map<string, OntologyGraphEdge>()
  for (const edge of edges) {
    const { source, target, type } = edge
    const key = JSON.stringify([source, target, type])
    if (!ids.has(source) || !ids.has(target) || NEVER_DRAWN.has(type) || drawn.has(key)) continue
    drawn.set(key, edge)
  }
  return { nodes: shown, edges: [...drawn.values()] }
}

/** The node with the most edges; of several the one that is met first. */
export function findHub(edges: OntologyGraphEdge[]): string | undefined {
  const degrees = new Map<string, number>()
  for (const { source, target } of edges) {
    for (const id of [source, target]) degrees.set(id, (degrees.get(id) ?? 0) + 1)
  }
  const most = Math.max(...degrees.values())
  return [...degrees].find(([, degree]) => degree === most)?.[0]
}

/** The nodes of one kind with all that they are joined to. */
export function filterByKind({ nodes, edges }: OntologyGraph, kind: FilterKind): OntologyGraph {
  const shown = new Set(nodes.filter(({ type }) => type === kind).map(({ id }) => id))
  const neighbours = edges.flatMap(({ source, target }) => [
    ...(shown.has(source) ? [target] : []),
    ...(shown.has(target) ? [source] : []),
  ])
  for (const id of neighbours) shown.add(id)
  return {
    nodes: nodes.filter(({ id }) => shown.has(id)),
    edges: edges.filter(({ source, target }) => shown.has(source) && shown.has(target)),
  }
}

export function countKinds(nodes: OntologyGraphNode[]): { kind: FilterKind; count: number }[] {
  return (Object.keys(FILTER_KINDS) as FilterKind[])
    .map((kind) => ({ kind, count: nodes.filter(({ type }) => type === kind).length }))
    .filter(({ count }) => count > 0)
}

export interface RelatedNode {
  node: OntologyGraphNode
  /** How it is joined. */
  edgeLabel?: string
}

/** What a node is joined to, by the tags of the other ends. */
export function groupRelated({ nodes, edges }: OntologyGraph, nodeId: string): Map<string, RelatedNode[]> {
  const labels = new Map<string, string | undefined>()
  for (const { source, target, type } of edges) {
    if (source !== nodeId && target !== nodeId) continue
    const other = source === nodeId ? target : source
    if (other !== nodeId) labels.set(other, edgeStyle(type).label ?? labels.get(other))
  }
  const groups = new Map<string, RelatedNode[]>()
  for (const node of nodes) {
    if (!labels.has(node.id)) continue
    const tag = typeTagLabel(node)
    groups.set(tag, [...(groups.get(tag) ?? []), { node, edgeLabel: labels.get(node.id) }])
  }
  return groups
}

export function describeAuthority(score: number): string {
  const level = score >= 0.8 ? 'High' : score >= 0.5 ? 'Medium' : 'Low'
  return `${i18n.t(`ontology.word.${level}`)} (${score.toFixed(2)})`
}
