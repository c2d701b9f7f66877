/*
 * Defines the two node shapes of the canvas: a circle with a table count for a domain, and a pill
 * with icon, name and type for anything else. React Flow picks the component by the type of a
 * canvas node and passes in the data that toCanvasNodes has prepared. Both carry one invisible
 * handle for each side, whose id is the name that the edges use to attach to it.
 */
import type { OntologyGraphNode } from '@lumet/shared/protocol/contracts/ontology'
import { Handle, Position, type Node, type NodeProps } from '@xyflow/react'
import { Globe } from 'lucide-react'
import type { CSSProperties } from 'react'
import { useTranslation } from 'react-i18next'
import { DOMAIN_COLOR, NODE_ICONS, nodeColor, typeTagLabel } from './graph-looks'

/**
 * How near a node is to the selection: 2 for the selected node, 1 for one joined to it, 0 for the
 * others and for all nodes when nothing is selected.
 */
export type Tier = 0 | 1 | 2

export type CanvasNode = Node<
  {
    node: OntologyGraphNode
    tier: Tier
    /** Of what stands in it: through the node itself one would see the lines behind its name. */
    opacity?: number
  },
  'domain' | 'pill'
>

/**
 * The handles must stay in the layout, because React Flow measures them to find where a line ends;
 * display: none would leave it nothing to measure. They ignore the pointer, so a press reaches the
 * button and no new line can be dragged out.
 */
const HIDDEN = { opacity: 0, pointerEvents: 'none' } as const

/** Lines begin and end at any side: the canvas makes no difference between the two. */
const SideHandle = ({ side }: { side: Position }) => (
  <Handle type="source" id={side} position={side} style={HIDDEN} />
)

/**
 * Three handles sit inside the circle and so touch its edge. The bottom one comes after the name,
 * outside the circle, so a line that leaves downward starts below the name instead of crossing it.
 */
function DomainCircle({ data: { node }, selected }: NodeProps<CanvasNode>) {
  const { t } = useTranslation()
  const count = node.tableCount ?? 0
  // Selection swaps the two colors, and the border takes the ink color, which keeps the white
  // circle outlined.
  const [fill, ink] = selected ? ['#fff', DOMAIN_COLOR] : [DOMAIN_COLOR, '#fff']
  return (
    <button
      type="button"
      title={t('ontology.exploreDomain', { name: node.label, total: count })}
      className="flex w-28 cursor-pointer flex-col items-center gap-1 text-xs"
    >
      <div
        className="relative grid size-12 place-items-center rounded-full border-2 text-sm font-bold shadow-minimal"
        style={{ background: fill, color: ink, borderColor: ink }}
      >
        <SideHandle side={Position.Top} />
        <SideHandle side={Position.Left} />
        <SideHandle side={Position.Right} />
        {count}
      </div>
      <div className="flex max-w-full items-center gap-1 font-medium">
        <Globe className="size-3 shrink-0" style={{ color: DOMAIN_COLOR }} />
        <span className="truncate">{node.label}</span>
      </div>
      <SideHandle side={Position.Bottom} />
    </button>
  )
}

/**
 * The pill hands its color and opacity on as the custom properties --kind and --shown and doesn't
 * fade itself. While nothing is selected the opacity is undefined, and React then leaves the
 * property out.
 */
function Pill({ data: { node, tier, opacity } }: NodeProps<CanvasNode>) {
  const { t } = useTranslation()
  const color = nodeColor(node)
  // The capital letter matters: JSX would take a lowercase name for an HTML tag.
  const Icon = NODE_ICONS[node.type]
  return (
    <button
      type="button"
      title={node.label}
      data-tier={tier}
      className="ontology-pill flex h-10 w-[170px] cursor-pointer items-center gap-2 rounded-full bg-background px-1.5 text-left"
      style={{ '--kind': color, '--shown': opacity } as CSSProperties}
    >
      {Object.values(Position).map((side) => (
        <SideHandle key={side} side={side} />
      ))}
      <span
        className="grid size-7 shrink-0 place-items-center rounded-full text-white"
        style={{ background: color }}
      >
        <Icon className="size-3.5" />
      </span>
      <span className="min-w-0 leading-tight">
        <span className="block truncate text-xs font-semibold">{node.label}</span>
        <span className="block truncate text-[10px] text-muted-foreground">
          {t(`ontology.word.${typeTagLabel(node)}`)}
        </span>
      </span>
    </button>
  )
}

/**
 * The keys must match the types that toCanvasNodes assigns. The object stands outside any
 * component because React Flow expects the same one on every render; a new one each time would
 * make it mount the nodes again.
 */
export const NODE_TYPES = { domain: DomainCircle, pill: Pill }
