/*
 * Turns node ids and edges into coordinates around the origin. layoutPositions splits the nodes:
 * those that an edge names, and reCenterId, go through settle, a d3 simulation that runs
 * synchronously to its end; the rest go to placeOnRings, which begins outside the farthest settled
 * node. The spacing of both comes from FORCES, so its radius governs collisions and ring gaps
 * alike.
 */
import { forceCollide, forceLink, forceManyBody, forceSimulation, forceX, forceY } from 'd3-force'

export interface Position {
  x: number
  y: number
}

export interface LayoutRequest {
  nodeIds: string[]
  edges: { source: string; target: string }[]
  isOverview: boolean
  /** Stands in the middle. */
  reCenterId?: string
}

interface Body extends Position {
  id: string
  fx?: number
  fy?: number
}

const FORCES = {
  overview: { charge: -400, distance: 150, strength: 0.3, radius: 80, ring: 350 },
  detail: { charge: -500, distance: 180, strength: 0.15, radius: 100, ring: 400 },
}

const STEPS = 1000
/** Towards the middle: groups that nothing joins would drift apart for ever. */
const PULL = 0.1

function settle(ids: string[], { edges, isOverview, reCenterId }: LayoutRequest): Body[] {
  const { charge, distance, strength, radius } = FORCES[isOverview ? 'overview' : 'detail']
  const bodies = ids.map((id): Body => {
    // fx and fy pin the body: d3 puts it back there on each tick, so the others arrange themselves
    // around it.
    if (id === reCenterId) return { id, x: 0, y: 0, fx: 0, fy: 0 }
    const angle = 1.7 * id.length
    return { id, x: 100 * Math.cos(angle), y: 100 * Math.sin(angle) }
  })
  const simulated = new Set(ids)
  // forceLink throws on an id that it has no body for, and it replaces source and target by the
  // bodies themselves; hence this filter, and the copies below.
  const springs = edges.filter(({ source, target }) => simulated.has(source) && simulated.has(target))
  forceSimulation(bodies)
    .stop()
    .force('charge', forceManyBody().strength(charge))
    .force(
      'link',
      forceLink<Body, { source: string; target: string }>(springs.map((spring) => ({ ...spring })))
        .id(({ id }) => id)
        .distance(distance)
        .strength(strength),
    )
    .force('x', forceX(0).strength(PULL))
    .force('y', forceY(0).strength(PULL))
    .force('collide', forceCollide(radius))
    .tick(STEPS)
  return bodies
}

/** On as many rings as they need, so that none covers another; from the top, clockwise. */
function placeOnRings(ids: string[], firstRadius: number, gap: number): [string, Position][] {
  const placed: [string, Position][] = []
  for (let radius = firstRadius; placed.length < ids.length; radius += gap) {
    // As many as fit at one gap of arc: radius 400 and gap 200 give 12, the next ring at 600 takes
    // 18. A radius too small for one node would keep the loop from advancing.
    const onRing = ids.slice(placed.length, placed.length + Math.floor((2 * Math.PI * radius) / gap))
    for (const [place, id] of onRing.entries()) {
      const angle = (2 * Math.PI * place) / onRing.length - Math.PI / 2
      placed.push([id, { x: radius * Math.cos(angle), y: radius * Math.sin(angle) }])
    }
  }
  return placed
}

/** A place for every node: those that are joined by their forces, the others on rings around them. */
export function layoutPositions(request: LayoutRequest): Map<string, Position> {
  const { nodeIds, edges, isOverview, reCenterId } = request
  if (nodeIds.length <= 1) return new Map(nodeIds.map((id) => [id, { x: 0, y: 0 }]))
  const linked = new Set(edges.flatMap(({ source, target }) => [source, target]))
  // Even without an edge it must be settled, or it would land on a ring.
  if (reCenterId) linked.add(reCenterId)
  const settled = settle(
    nodeIds.filter((id) => linked.has(id)),
    request,
  )
  const { ring, radius } = FORCES[isOverview ? 'overview' : 'detail']
  const gap = 2 * radius
  // The 0 covers an empty list, for which Math.max alone gives -Infinity.
  const reach = Math.max(0, ...settled.map(({ x, y }) => Math.hypot(x, y)))
  const isolated = nodeIds.filter((id) => !linked.has(id))
  return new Map([
    ...placeOnRings(isolated, Math.max(ring, reach + gap), gap),
    ...settled.map(({ id, x, y }): [string, Position] => [id, { x: x || 0, y: y || 0 }]),
  ])
}
