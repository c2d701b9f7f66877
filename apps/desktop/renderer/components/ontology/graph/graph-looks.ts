/*
 * Keeps the colors, icons and labels of the graph in one place, so that canvas, legend, filter and
 * details panel agree. Node looks depend on the type and, for concepts, on the concept type as
 * well; edge looks depend on the type alone, with a fallback for unknown ones. Labels are not
 * shown as they are: the components append them to a translation key.
 */
import type { OntologyGraphNode } from '@lumet/shared/protocol/contracts/ontology'
import { ChartColumn, Code, Database, Globe, Tag, type LucideIcon } from 'lucide-react'

type NodeType = OntologyGraphNode['type']

export const DOMAIN_COLOR = '#1f883d'

/**
 * The Record type covers every node type, so a new one in the contract doesn't compile until it
 * has an icon here.
 */
export const NODE_ICONS: Record<NodeType, LucideIcon> = {
  domain: Globe,
  table: Database,
  column: Database,
  concept: Tag,
  metric: ChartColumn,
  business_logic: Code,
}

/** The kinds by which the graph of a domain can be filtered, in the order in which they are offered. */
export const FILTER_KINDS = {
  table: { label: 'Table', color: '#dd6810' },
  concept: { label: 'Business Term', color: '#0969da' },
  metric: { label: 'Metric', color: '#0969da' },
  business_logic: { label: 'Business Logic', color: '#8250df' },
} satisfies Partial<Record<NodeType, { label: string; color: string }>>

/**
 * Taken from the keys of the table above, so a kind added there can be filtered by at once.
 */
export type FilterKind = keyof typeof FILTER_KINDS

type Kind = Pick<OntologyGraphNode, 'type' | 'conceptType'>

/**
 * A join hint is a concept too, so it has to be caught before the lookup, which would give it the
 * color of an ordinary concept.
 */
export function nodeColor({ type, conceptType }: Kind): string {
  if (type === 'concept' && conceptType === 'join_hint') return '#6366f1'
  return type in FILTER_KINDS ? FILTER_KINDS[type as FilterKind].color : DOMAIN_COLOR
}

/**
 * Two concept types go by a name of their own. A concept of type 'metric' is labelled like a
 * metric node, while its icon is still chosen by the node type.
 */
export function typeTagLabel({ type, conceptType }: Kind): string {
  if (type === 'concept' && conceptType === 'join_hint') return 'Join Hint'
  if (type === 'concept' && conceptType === 'metric') return 'Metric'
  return type in FILTER_KINDS ? FILTER_KINDS[type as FilterKind].label : 'Domain'
}

export interface EdgeStyle {
  color: string
  width: number
  isDashed?: boolean
  /**
   * Without a label an edge type is left out of the legend, and its lines stay unnamed even when
   * they touch the selected node.
   */
  label?: string
}

const EDGE_STYLES: Record<string, EdgeStyle> = {
  JOINS: { color: '#0969da', width: 2, label: 'joins' },
  MAPS_TO_CONCEPT: { color: '#dd6810', width: 1.5, isDashed: true, label: 'maps to' },
  CROSS_DOMAIN: { color: '#8250df', width: 2, label: 'cross-domain' },
  DEFINED_BY: { color: '#0969da', width: 1.5, isDashed: true, label: 'defined by' },
  APPLIES_TO: { color: '#cf222e', width: 1.5, isDashed: true, label: 'applies to' },
  USES_COLUMN: { color: '#1f883d', width: 1, isDashed: true, label: 'uses column' },
  JOIN_HINT_OF: { color: '#8250df', width: 1, isDashed: true, label: 'hint of' },
  RELATED_TO: { color: '#bf8700', width: 1.5, label: 'related to' },
}
/**
 * Serves any type that the table above doesn't know, so new edge types in the data are still
 * drawn, as thin dashed grey lines.
 */
const OTHER_EDGE: EdgeStyle = { color: '#9ca3af', width: 1, isDashed: true }

export const edgeStyle = (type: string): EdgeStyle => EDGE_STYLES[type] ?? OTHER_EDGE
