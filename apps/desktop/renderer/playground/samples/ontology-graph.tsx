/*
 * Shows the ontology graph with made-up data and lets one move between the overview and a single
 * domain. The sample keeps the chosen domain in state and hands it to the graph, while the data
 * comes from `getOntologyGraph` on the desktop API, which answers with the overview when it gets
 * no domain. The input above the graph is there to type in while the layout is still being worked
 * out.
 */
import type {
  OntologyGraph as OntologyGraphData,
  OntologyGraphNode,
} from '@lumet/shared/protocol/contracts/ontology'
import { Input } from '@lumet/ui/controls/Input'
import { TooltipProvider } from '@lumet/ui/controls/Tooltip'
import { useState } from 'react'
import { OntologyGraph } from '@/components/ontology/OntologyGraph'
import { log } from '../mock-log'

const DOMAINS = ['Sales', 'Customers', '供应链', 'A domain with a name that is far too long', 'Finance']

/**
 * The counts come out as 0, 7, 2, 9 and 4, so the first domain has no tables. The domain with the
 * long name is in no edge and stands alone.
 */
const overview: OntologyGraphData = {
  nodes: DOMAINS.map((label, i) => ({ id: `domain:${i}`, label, type: 'domain', tableCount: (i * 7) % 12 })),
  edges: [
    { source: 'domain:0', target: 'domain:1', type: 'CROSS_DOMAIN' },
    { source: 'domain:0', target: 'domain:2', type: 'CROSS_DOMAIN' },
    { source: 'domain:4', target: 'domain:0', type: 'CROSS_DOMAIN' },
  ],
}

/**
 * The id doubles as the label, and edges refer to nodes by that id. Since `more` is spread last,
 * it can replace the label or even the type.
 */
const node = (
  type: OntologyGraphNode['type'],
  id: string,
  more: Partial<OntologyGraphNode> = {},
): OntologyGraphNode => ({ id, label: id, type, ...more })

/**
 * Holds a node of each type used here with the fields that belong to it. `audit_log` and the
 * domain itself are in no edge, so the graph also has to place nodes without neighbours.
 */
const detail: OntologyGraphData = {
  nodes: [
    node('domain', 'Sales'),
    ...['orders', 'order_items', 'returns', 'audit_log'].map((id) =>
      node('table', id, { domain: 'Sales', apLayer: 'DWD' }),
    ),
    node('concept', 'Valid order', { authorityScore: 0.82, description: 'An order that was not returned' }),
    node('concept', 'Join by order id', { conceptType: 'join_hint' }),
    node('metric', 'GMV', {
      metricType: 'derived',
      sqlExpression: "sum(quantity * price) FILTER (WHERE status <> 'returned')",
      aiHints: 'Leave out returned orders.',
      description: 'What customers paid',
    }),
    node('business_logic', 'Without returns', { sqlFragment: "status <> 'returned'" }),
  ],
  edges: [
    { source: 'orders', target: 'order_items', type: 'JOINS' },
    { source: 'orders', target: 'returns', type: 'JOINS' },
    { source: 'orders', target: 'Valid order', type: 'MAPS_TO_CONCEPT' },
    { source: 'GMV', target: 'order_items', type: 'USES_COLUMN' },
    { source: 'GMV', target: 'orders', type: 'USES_COLUMN' },
    { source: 'Without returns', target: 'orders', type: 'APPLIES_TO' },
    { source: 'Join by order id', target: 'order_items', type: 'JOIN_HINT_OF' },
  ],
}

/** `#large` shows a domain of 500 nodes. */
const large: OntologyGraphData = {
  nodes: Array.from({ length: 500 }, (_, i) => node('table', `table_${i}`, { domain: 'Sales' })),
  edges: Array.from({ length: 700 }, (_, i) => ({
    source: `table_${(i * 7) % 500}`,
    target: `table_${(i * i) % 83}`,
    type: 'JOINS',
  })),
}

Object.assign(window.desktopApi, {
  getOntologyGraph: (domain?: string) => {
    log('getOntologyGraph', domain)
    // The hash is read on each call, so a change to it counts from the next request on. The name
    // of the domain is not looked at: whichever one is asked for, the answer is the same graph. In
    // the large one the edges lead into the first 83 tables only, for example from `table_70` to
    // `table_17` when i is 10, which makes crowded hubs.
    return Promise.resolve(domain ? (location.hash === '#large' ? large : detail) : overview)
  },
})

export default function OntologyGraphSample() {
  // Null stands for the overview. Recentring stores the label of the node and not its id, so
  // choosing `domain:0` sets the domain to Sales.
  const [domain, setDomain] = useState<string | null>(null)
  return (
    <TooltipProvider>
      <div className="flex h-screen flex-col bg-background">
        <Input placeholder="Typing stays quick while a graph settles" className="m-2 w-80" />
        <div className="min-h-0 flex-1">
          <OntologyGraph
            graphKey={0}
            domain={domain}
            onRecenter={({ label }) => setDomain(label)}
            onBack={() => setDomain(null)}
          />
        </div>
      </div>
    </TooltipProvider>
  )
}
