/*
 * Turns the ontology graph and its computed layout into the nodes and edges that React Flow draws.
 * Both functions take the selected id and bring forward what touches it: nodes by a tier that sets
 * opacity and stacking, edges by full color, width and a label. They only derive new objects from
 * their arguments, so they can run again on any change of graph, layout or selection.
 */
import { i18n } from '@lumet/shared/i18n/setup'
import type { OntologyGraph, OntologyGraphEdge } from '@lumet/shared/protocol/contracts/ontology'
import { MarkerType, type Edge } from '@xyflow/react'
import { edgeStyle } from './graph-looks'
import type { CanvasNode, Tier } from './graph-nodes'
import type { Layout } from './use-layout'

/**
 * Both lists are indexed by tier: 0 for the rest, 1 for a neighbour of the selected node, 2 for
 * the selected node itself.
 */
const TIER_OPACITY = [0.25, 0.85, 1]
const TIER_STACKING = [1, 5, 10]

const touches = ({ source, target }: OntologyGraphEdge, id: string) => source === id || target === id

/** What the canvas draws; nodes that the layout doesn't know yet come with the next one. */
export function toCanvasNodes(
  graph: OntologyGraph,
  layout: Layout | undefined,
  selectedId?: string,
): CanvasNode[] {
  // Both ends of each touching edge go in, so the selected node is in the set too once it has an
  // edge. That is why the tier below tests for the selected node first.
  const near = new Set(
    selectedId
      ? graph.edges
          .filter((edge) => touches(edge, selectedId))
          .flatMap(({ source, target }) => [source, target])
      : [],
  )
  return graph.nodes.flatMap((node): CanvasNode[] => {
    const position = layout?.positions.get(node.id)
    if (!position) return []
    const isDomain = node.type === 'domain'
    const tier: Tier = node.id === selectedId ? 2 : near.has(node.id) ? 1 : 0
    // Without a selection no opacity or stacking is set, although each tier is then 0; otherwise
    // the whole graph would fade. Domains keep their full look in either case.
    const look = selectedId && !isDomain ? { opacity: TIER_OPACITY[tier] } : {}
    const zIndex = selectedId && !isDomain ? TIER_STACKING[tier] : undefined
    const data = { node, tier, ...look }
    return [{ id: node.id, type: isDomain ? 'domain' : 'pill', position, data, zIndex }]
  })
}

/**
 * The same width that the pill has in its class in graph-nodes; the two must change together.
 */
const PILL_WIDTH = 170

/** From the sides that face each other: a line to any other would run through the names. */
function chooseSides({ source, target, type }: OntologyGraphEdge, layout: Layout | undefined) {
  const [start, end] = [layout?.positions.get(source), layout?.positions.get(target)]
  // Without both positions no side can be chosen, and the edge goes out with no handles named.
  if (!start || !end) return {}
  // On the canvas y grows downward, so a positive second value means that the target stands lower.
  const [right, down] = [end.x - start.x, end.y - start.y]
  // The name of a domain stands below its circle, and is wider.
  const isAcross = Math.abs(right) > (type === 'CROSS_DOMAIN' ? Math.abs(down) : PILL_WIDTH)
  const [sourceHandle, targetHandle] = isAcross ? ['right', 'left'] : ['bottom', 'top']
  // The pairs above fit a target to the right or below, and are swapped for the opposite
  // direction. A pill at (-300, 20) is across, as 300 > 170, but not forward, so the line leaves
  // at the left and arrives at the right.
  const isForward = (isAcross ? right : down) > 0
  return isForward
    ? { sourceHandle, targetHandle }
    : { sourceHandle: targetHandle, targetHandle: sourceHandle }
}

export function toCanvasEdges(
  { nodes, edges }: OntologyGraph,
  layout: Layout | undefined,
  selectedId?: string,
): Edge[] {
  const names = new Map(nodes.map(({ id, label }) => [id, label]))
  return edges.map((edge, index): Edge => {
    const { color, width, isDashed, label } = edgeStyle(edge.type)
    const isDirect = selectedId !== undefined && touches(edge, selectedId)
    // Two more hex digits are the alpha channel: 60 is 96 of 255, about 38 percent. This works
    // only while the edge colors are written with six hex digits.
    const stroke = isDirect ? color : `${color}60`
    // The id comes from the index because two edges may join the same pair of nodes, and ids made
    // from the ends would then clash.
    return {
      id: `e${index}`,
      source: edge.source,
      target: edge.target,
      ...chooseSides(edge, layout),
      type: 'straight',
      ariaLabel: `${names.get(edge.source)} → ${names.get(edge.target)}`,
      // On a line without dashes it would show nothing, and still be painted all the time.
      animated: isDashed,
      style: {
        stroke,
        strokeWidth: isDirect ? width : Math.max(0.5, width - 0.5),
        strokeDasharray: isDashed ? '5 5' : undefined,
      },
      markerEnd: { type: MarkerType.Arrow, width: 12, height: 12, color: stroke },
      ...(isDirect && {
        label: label && i18n.t(`ontology.word.${label}`),
        labelStyle: { fontSize: 9, fill: color },
        labelBgStyle: { fill: 'var(--background)', fillOpacity: 0.8 },
        labelBgPadding: [4, 2],
      }),
    }
  })
}
