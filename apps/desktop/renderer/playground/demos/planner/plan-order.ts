import type { PlannerHeading, PlannerTask } from './plan-types'

/** A section or a task in the one list in which both are dragged. */
export type RowKey = `heading:${string}` | `task:${string}`

export interface Plan {
  headings: PlannerHeading[]
  tasks: PlannerTask[]
}

export const headingKey = ({ id }: { id: string }): RowKey => `heading:${id}`
export const taskKey = ({ id }: { id: string }): RowKey => `task:${id}`

export const getProjectHeadings = ({ headings }: Plan, projectId: string) =>
  headings.filter((heading) => heading.projectId === projectId).sort((a, b) => a.sortOrder - b.sortOrder)

/** Each section with its tasks below it. */
export function buildFlatOrder(headings: PlannerHeading[], tasks: PlannerTask[]): RowKey[] {
  return headings.flatMap((heading) => [
    headingKey(heading),
    ...tasks.filter(({ headingId }) => headingId === heading.id).map(taskKey),
  ])
}

/** Rows stay where they were dropped; what is new comes last. */
export function reconcileOrder(shown: RowKey[], all: RowKey[]): RowKey[] {
  return [...new Set([...shown.filter((key) => all.includes(key)), ...all])]
}

/** A dropped task belongs to the section above it, or to the first one if there is none above. */
export function applyFlatOrder(plan: Plan, order: RowKey[]): Plan {
  const sections = order.flatMap((key) => plan.headings.filter((heading) => headingKey(heading) === key))
  let [current] = sections
  if (!current) return plan
  const moved: PlannerTask[] = []
  for (const key of order) {
    current = sections.find((heading) => headingKey(heading) === key) ?? current
    const task = plan.tasks.find((each) => taskKey(each) === key)
    if (task) moved.push({ ...task, headingId: current.id })
  }
  return {
    headings: plan.headings.map((heading) => {
      const index = sections.indexOf(heading)
      return index < 0 ? heading : { ...heading, sortOrder: index + 1 }
    }),
    tasks: [...moved, ...plan.tasks.filter((task) => !order.includes(taskKey(task)))],
  }
}
