/*
 * Checks which sides of two nodes an edge is attached to, for targets to the right, to the left,
 * below and above.
 */
import { expect, test } from 'vitest'
import { toCanvasEdges } from './canvas-elements'

// In the third row the target is further across than down, yet 100 is less than the width of a
// pill, so the line has to run from bottom to top.
test.each([
  ['JOINS', 300, 20, 'right', 'left'],
  ['JOINS', -300, 20, 'left', 'right'],
  ['JOINS', 100, 90, 'bottom', 'top'],
  ['CROSS_DOMAIN', 120, -300, 'top', 'bottom'],
])('a line of %s to (%i, %i) runs between the sides that face each other', (type, x, y, from, to) => {
  const edge = { source: 'a', target: 'b', type }
  // The source stands at the origin, so x and y of the target are also the distances that the
  // choice of sides works with.
  const positions = new Map([
    ['a', { x: 0, y: 0 }],
    ['b', { x, y }],
  ])
  const [drawn] = toCanvasEdges({ nodes: [], edges: [edge] }, { positions })
  expect(drawn).toMatchObject({ sourceHandle: from, targetHandle: to })
})
