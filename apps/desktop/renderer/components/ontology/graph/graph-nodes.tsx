import type { OntologyGraphNode } from '@lumet/shared/protocol/contracts/ontology'
import { Handle, Position, type Node, type NodeProps } from '@xyflow/react'
import { Globe } from 'lucide-react'
import type { CSSProperties } from 'react'
import { useTranslation } from 'react-i18next'
import { DOMAIN_COLOR, NODE_ICONS, nodeColor, typeTagLabel } from './graph-looks'

export type Tier = 0 | 1 | 2

export type CanvasNode = Node<{ node: OntologyGraphNode; tier: Tier }, 'domain' | 'pill'>

const HIDDEN = { opacity: 0, pointerEvents: 'none' } as const

function DomainCircle({ data: { node }, selected }: NodeProps<CanvasNode>) {
  const { t } = useTranslation()
  const count = node.tableCount ?? 0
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
        <Handle type="target" id="top" position={Position.Top} style={HIDDEN} />
        <Handle type="target" id="left" position={Position.Left} style={HIDDEN} />
        {count}
        <Handle type="source" id="bottom" position={Position.Bottom} style={HIDDEN} />
        <Handle type="source" id="right" position={Position.Right} style={HIDDEN} />
      </div>
      <div className="flex max-w-full items-center gap-1 font-medium">
        <Globe className="size-3 shrink-0" style={{ color: DOMAIN_COLOR }} />
        <span className="truncate">{node.label}</span>
      </div>
    </button>
  )
}

function Pill({ data: { node, tier } }: NodeProps<CanvasNode>) {
  const { t } = useTranslation()
  const color = nodeColor(node)
  const Icon = NODE_ICONS[node.type]
  return (
    <button
      type="button"
      title={node.label}
      data-tier={tier}
      className="ontology-pill flex h-10 w-[170px] cursor-pointer items-center gap-2 rounded-full bg-background px-1.5 text-left"
      style={{ '--kind': color } as CSSProperties}
    >
      <Handle type="target" position={Position.Left} style={HIDDEN} />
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
      <Handle type="source" position={Position.Right} style={HIDDEN} />
    </button>
  )
}

export const NODE_TYPES = { domain: DomainCircle, pill: Pill }
