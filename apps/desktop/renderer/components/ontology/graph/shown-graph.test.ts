/*
 * Tests the way from a raw ontology graph to drawn places. One small graph goes through
 * chooseShownGraph, and its result feeds the hub, filter and grouping checks and later
 * layoutPositions; a generated graph of 90 nodes checks the spacing.
 */
import type { OntologyGraph, OntologyGraphNode } from '@lumet/shared/protocol/contracts/ontology'
import { expect, test } from 'vitest'
import { layoutPositions } from './layout-positions'
import { chooseShownGraph, filterByKind, findHub, groupRelated } from './shown-graph'

const node = (type: OntologyGraphNode['type'], id: string): OntologyGraphNode => ({ id, label: id, type })
const edge = (source: string, target: string, type: string) => ({ source, target, type })

/**
 * Holds repeated edges, a reversed pair, two edge types between the same nodes and a table without
 * edges, so that each rule has a case here.
 */
const GRAPH: OntologyGraph = {
  nodes: [
    node('domain', 'd'),
    node('table', 'orders'),
    node('column', 'c'),
    node('table', 'items'),
    node('concept', 'sale'),
    node('metric', 'gmv'),
    node('table', 'alone'),
  ],
  edges: [
    edge('orders', 'd', 'IN_DOMAIN'),
    edge('orders', 'c', 'HAS_COLUMN'),
    edge('orders', 'items', 'JOINS'),
    edge('items', 'orders', 'JOINS'),
    edge('orders', 'items', 'JOINS'),
    edge('orders', 'sale', 'MAPS_TO_CONCEPT'),
    edge('orders', 'sale', 'MAPS_TO_CONCEPT'),
    edge('gmv', 'items', 'USES_COLUMN'),
    edge('gmv', 'items', 'OWN_KIND'),
  ],
}

test('a domain is drawn without its columns, each edge once, around its hub', () => {
  const shown = chooseShownGraph(GRAPH, false)
  expect(shown.nodes.map(({ id }) => id)).toEqual(['orders', 'items', 'sale', 'gmv', 'alone'])
  // Of nine edges, IN_DOMAIN and HAS_COLUMN go, and so do the repeats of JOINS and
  // MAPS_TO_CONCEPT. The reversed JOINS stays, since direction is part of the key.
  expect(shown.edges).toHaveLength(5)
  // Four edge ends fall on items, three on orders.
  expect(findHub(shown.edges)).toBe('items')
  expect(findHub([])).toBeUndefined()

  const metrics = filterByKind(shown, 'metric')
  // The order is that of the graph's nodes, so the neighbour comes before the metric itself.
  expect(metrics.nodes.map(({ id }) => id)).toEqual(['items', 'gmv'])
  expect(metrics.edges).toHaveLength(2)
  // An edge without a name doesn't hide the one that has one.
  expect([...groupRelated(shown, 'items')]).toMatchObject([
    ['Table', [{ node: { id: 'orders' }, edgeLabel: 'joins' }]],
    ['Metric', [{ node: { id: 'gmv' }, edgeLabel: 'uses column' }]],
  ])
})

test('a large graph stays together, and no node covers another', () => {
  const nodeIds = Array.from({ length: 90 }, (_, place) => String(place))
  // Pairs, and as many nodes alone.
  const edges = nodeIds.slice(0, 30).map((source, place) => ({ source, target: String(place + 30) }))
  const places = [...layoutPositions({ nodeIds, edges, isOverview: false }).values()]
  const distances = places.flatMap((a, place) =>
    places.slice(place + 1).map((b) => Math.hypot(a.x - b.x, a.y - b.y)),
  )
  // Springs ask for 180 between centres and collisions for 200; the bound leaves room for a
  // compromise between them.
  expect(Math.min(...distances)).toBeGreaterThan(150)
  expect(Math.max(...distances)).toBeLessThan(4000)
})

test('the layout keeps the chosen node in the middle, and what is joined to nothing on a ring', () => {
  const { nodes, edges } = chooseShownGraph(GRAPH, false)
  const nodeIds = nodes.map(({ id }) => id)
  const places = layoutPositions({ nodeIds, edges, isOverview: false, reCenterId: 'orders' })
  expect(places.get('orders')).toEqual({ x: 0, y: 0 })
  // A single node on a ring stands at its top, where y is negative. The ring keeps its least
  // radius of 400 only while the settled nodes reach no farther than 200.
  expect(places.get('alone')!.y).toBeCloseTo(-400)
  const { x, y } = places.get('items')!
  expect(Math.hypot(x, y)).toBeGreaterThan(90)
  // One node takes the early return, without a simulation.
  expect(layoutPositions({ nodeIds: ['orders'], edges: [], isOverview: true }).size).toBe(1)
})
