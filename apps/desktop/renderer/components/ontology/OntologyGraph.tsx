/*
 * Draws an ontology on a canvas with a panel beside it, in one of two modes: without a domain, an
 * overview whose nodes open a domain; with one, the graph inside it, whose nodes can be selected.
 * OntologyGraph loads the data and deals with error, loading and emptiness, so GraphInner always
 * begins with a graph that has nodes. From there data runs one way: the graph is narrowed to
 * whole, filtered to shown, laid out, and turned into canvas nodes and edges. A selection feeds
 * back into the layout as the node to centre on.
 */
import { useTranslation } from 'react-i18next'
import type {
  OntologyGraph as OntologyGraphData,
  OntologyGraphNode,
} from '@lumet/shared/protocol/contracts/ontology'
import { Button } from '@lumet/ui/controls/Button'
import { Spinner } from '@lumet/ui/controls/Spinner'
import {
  Background,
  ConnectionMode,
  Controls,
  Panel,
  ReactFlow,
  ReactFlowProvider,
  useReactFlow,
} from '@xyflow/react'
import '@xyflow/react/dist/style.css'
import { CircleAlert } from 'lucide-react'
import { useEffect, useMemo, useState, type ReactNode } from 'react'
import { toCanvasEdges, toCanvasNodes } from './graph/canvas-elements'
import { DomainList } from './graph/DomainList'
import './graph/graph.css'
import type { FilterKind } from './graph/graph-looks'
import { NODE_TYPES } from './graph/graph-nodes'
import { GraphLegend } from './graph/GraphLegend'
import { KindFilter } from './graph/KindFilter'
import { NodeDetails } from './graph/NodeDetails'
import { chooseShownGraph, countKinds, filterByKind, findHub } from './graph/shown-graph'
import { useLayout } from './graph/use-layout'
import { useOntologyGraph } from './graph/use-ontology-graph'

export interface OntologyGraphProps {
  /** Each new value loads the graph again. */
  graphKey: number
  /** Without one, all domains are shown. */
  domain?: string | null
  database?: string
  /**
   * Called only from the overview, when a domain is opened on the canvas or in the list.
   */
  onRecenter?: (node: Pick<OntologyGraphNode, 'type' | 'label' | 'id'>) => void
  /**
   * Without it no back button is drawn; the overview has none in either case.
   */
  onBack?: () => void
}

function Notice({ children }: { children: ReactNode }) {
  return (
    <div className="flex h-full items-center justify-center gap-2 p-6 text-sm text-muted-foreground">
      {children}
    </div>
  )
}

function Loading() {
  const { t } = useTranslation()
  return (
    <Notice>
      <Spinner />
      {t('ontology.loadingGraph')}
    </Notice>
  )
}

/** The ontology of a database, to walk through: its domains, or what one of them holds. */
export function OntologyGraph(props: OntologyGraphProps) {
  const { t } = useTranslation()
  const { graphKey, domain, database } = props
  const { graph, error } = useOntologyGraph(graphKey, domain ?? '', database)
  // Held outside the keyed part below, so the chosen kind outlasts a move to another domain while
  // the selection starts afresh.
  const [kind, setKind] = useState<FilterKind>()
  // Comes before the check for a graph, since a failed load without one would otherwise look like
  // a load still going on.
  if (error) {
    return (
      <Notice>
        <CircleAlert className="size-4 shrink-0 text-destructive-text" />
        <span className="text-destructive-text">{error}</span>
      </Notice>
    )
  }
  if (!graph) return <Loading />
  if (graph.nodes.length === 0) return <Notice>{t('ontology.noGraph')}</Notice>
  // A new key mounts the canvas and GraphInner anew, so neither the viewport nor the selection
  // carries over to another graph. JSON keeps the three values apart, and turns both null and
  // undefined into null, so the two ways of giving no domain share one key.
  return (
    <ReactFlowProvider key={JSON.stringify([graphKey, database, domain])}>
      <GraphInner {...props} graph={graph} kind={kind} onKindChange={setKind} />
    </ReactFlowProvider>
  )
}

interface GraphInnerProps extends OntologyGraphProps {
  graph: OntologyGraphData
  /**
   * The kind as the parent holds it, which the domain now shown may not contain.
   */
  kind: FilterKind | undefined
  onKindChange: (kind: FilterKind | undefined) => void
}

function GraphInner({ graph, domain, kind: chosenKind, onKindChange, onRecenter, onBack }: GraphInnerProps) {
  const { t } = useTranslation()
  const isOverview = !domain
  // The memos further down compare by identity, so a fresh object on each render would rebuild all
  // nodes and edges each time.
  const whole = useMemo(() => chooseShownGraph(graph, isOverview), [graph, isOverview])
  // A domain opens with its hub selected, an overview with nothing. The initial value is worked
  // out once per mount, which is enough because the key above mounts this anew for each graph.
  const [selectedId, setSelectedId] = useState(() => (isOverview ? undefined : findHub(whole.edges)))
  const [reCenterId, setReCenterId] = useState(selectedId)

  // One that this domain has none of would leave an empty canvas.
  const kind = countKinds(whole.nodes).some((each) => each.kind === chosenKind) ? chosenKind : undefined
  // The filter counts only inside a domain. Somebody who filters there and then goes back keeps
  // the kind in the parent, but the overview has no control to lift it and so must show
  // everything.
  const shown = useMemo(
    () => (kind && !isOverview ? filterByKind(whole, kind) : whole),
    [whole, kind, isOverview],
  )
  // Until there is a layout, the loading notice lies over the canvas and the effect below does
  // nothing.
  const layout = useLayout(shown, isOverview, reCenterId)
  const nodes = useMemo(() => toCanvasNodes(shown, layout, selectedId), [shown, layout, selectedId])
  const edges = useMemo(() => toCanvasEdges(shown, layout, selectedId), [shown, layout, selectedId])

  const { setCenter, fitView } = useReactFlow()
  useEffect(() => {
    if (!layout) return
    // The canvas has to measure new nodes first.
    const timer = setTimeout(() => {
      // Asks the layout and not the state, so the view follows what is really laid out and not a
      // selection whose layout is still to come. The centred node is taken to lie at the origin,
      // hence 0, 0.
      if (layout.reCenterId) void setCenter(0, 0, { zoom: 1.2, duration: 400 })
      else void fitView({ padding: isOverview ? 0.15 : 0.05, maxZoom: 1.3, duration: 300 })
    }, 50)
    // A newer layout within the 50 ms cancels the waiting move, so the view goes straight to the
    // latest one. The same holds when the canvas is unmounted.
    return () => clearTimeout(timer)
  }, [layout, isOverview, setCenter, fitView])

  // Serves both the canvas and the list of domains. A node without a label cannot be opened.
  const open = ({ type, label, id }: OntologyGraphNode) => {
    if (label) onRecenter?.({ type, label, id })
  }
  // Selecting a node also asks for a layout around it. With undefined both are cleared, and the
  // view fits the whole graph again.
  const select = (id: string | undefined) => {
    setSelectedId(id)
    setReCenterId(id)
  }
  // Looked up among the shown nodes, so one that the filter hides gives nothing and the panel asks
  // for a selection. The id itself is kept, and the details return when the filter is lifted.
  const selected = shown.nodes.find(({ id }) => id === selectedId)
  return (
    <div className="@container h-full min-h-0">
      <div className="flex h-full flex-col @2xl:flex-row">
        <div className="relative min-h-0 min-w-0 flex-1">
          {!layout && (
            <div className="absolute inset-0">
              <Loading />
            </div>
          )}
          <ReactFlow
            nodes={nodes}
            edges={edges}
            nodeTypes={NODE_TYPES}
            nodeOrigin={[0.5, 0.5]}
            connectionMode={ConnectionMode.Loose}
            minZoom={0.1}
            maxZoom={3}
            onlyRenderVisibleElements
            // Not under the buttons.
            attributionPosition="bottom-center"
            nodesDraggable={false}
            nodesConnectable={false}
            // Each holds a button.
            nodesFocusable={false}
            edgesFocusable={false}
            disableKeyboardA11y
            ariaLabelConfig={{
              'controls.ariaLabel': t('menu.view'),
              'controls.zoomIn.ariaLabel': t('preview.zoomIn'),
              'controls.zoomOut.ariaLabel': t('preview.zoomOut'),
              'controls.fitView.ariaLabel': t('preview.zoomReset'),
            }}
            onNodeClick={(_event, { id, data }) => (isOverview ? open(data.node) : select(id))}
          >
            <Background gap={20} />
            <Controls showInteractive={false} position="bottom-right" />
            {!isOverview && (
              <Panel position="top-left" className="flex flex-wrap items-center gap-2">
                {onBack && (
                  <Button variant="outline" size="sm" onClick={onBack}>
                    {t('ontology.back')}
                  </Button>
                )}
                <KindFilter nodes={whole.nodes} kind={kind} onChange={onKindChange} />
              </Panel>
            )}
            <Panel position="bottom-left">
              <GraphLegend edges={whole.edges} />
            </Panel>
          </ReactFlow>
        </div>
        <aside className="max-h-2/5 shrink-0 overflow-y-auto border-t border-border @2xl:max-h-none @2xl:w-72 @2xl:border-t-0 @2xl:border-l">
          {isOverview ? (
            <DomainList domains={whole.nodes} onOpen={open} />
          ) : selected ? (
            <NodeDetails graph={whole} node={selected} onSelect={select} onClear={() => select(undefined)} />
          ) : (
            <Notice>{t('ontology.selectNode')}</Notice>
          )}
        </aside>
      </div>
    </div>
  )
}
