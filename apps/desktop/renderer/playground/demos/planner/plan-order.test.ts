/*
 * Checks on the sample plan that a drop moves tasks between sections without touching another
 * project, and on made-up keys that an order shown before is merged with the present rows.
 */
import { expect, test } from 'vitest'
import { applyFlatOrder, buildFlatOrder, getProjectHeadings, reconcileOrder, type RowKey } from './plan-order'
import { HEADINGS, TASKS } from './sample-plan'

const plan = { headings: HEADINGS, tasks: TASKS }
/**
 * Rebuilds the order from the changed plan, so the result shows what was stored and not the order
 * passed in.
 */
const drop = (order: RowKey[]) => {
  const next = applyFlatOrder(plan, order)
  return buildFlatOrder(getProjectHeadings(next, 'p2'), next.tasks).join(' ')
}

test('tasks go to the section above them, and other projects stay as they are', () => {
  // t3 stands above all headings and so falls to h2, the first one in this order.
  const moved: RowKey[] = [
    'task:t3',
    'heading:h2',
    'task:t1',
    'heading:h1',
    'task:t2',
    'task:t4',
    'heading:h3',
    'task:t5',
  ]
  expect(drop(moved)).toBe('heading:h2 task:t3 task:t1 heading:h1 task:t2 task:t4 heading:h3 task:t5')
  const others = applyFlatOrder(plan, moved)
  expect(buildFlatOrder(getProjectHeadings(others, 'p4'), others.tasks)).toEqual(
    buildFlatOrder(getProjectHeadings(plan, 'p4'), TASKS),
  )
})

test('rows keep their places while others come and go', () => {
  expect(reconcileOrder(['task:b', 'task:gone', 'heading:a'], ['heading:a', 'task:b', 'task:new'])).toEqual([
    'task:b',
    'heading:a',
    'task:new',
  ])
})
