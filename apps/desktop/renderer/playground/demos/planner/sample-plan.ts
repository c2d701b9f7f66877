/*
 * Supplies the planner's fixed data, tied together by ids: tasks point to headings, headings to
 * projects, and links and events to tasks. The board starts from PROJECTS, HEADINGS and TASKS, and
 * the inspector reads the rest. The tests of order and markdown run on the same data, so a changed
 * id, order or note can change their outcome. The small builder functions must stand above the
 * lists that call them, as a const can't be used before it is set.
 */
import type {
  PlannerHeading,
  PlannerProject,
  PlannerTask,
  PlannerTaskEvent,
  SessionSnapshot,
  TaskSessionLink,
} from './plan-types'

export const PROJECTS: PlannerProject[] = [
  { id: 'p1', name: 'Personal', installationHint: 'MacBook · my-workspace' },
  { id: 'p2', name: 'Planner V2', installationHint: 'MacBook · my-workspace' },
  { id: 'p3', name: 'Lumet App', installationHint: 'Import mounted locally' },
  { id: 'p4', name: 'Markdown Samples', installationHint: 'Editor test fixtures' },
]

const heading = (id: string, projectId: string, sortOrder: number, title: string): PlannerHeading => ({
  id,
  projectId,
  sortOrder,
  title,
})

/**
 * sortOrder counts from 1 within each project, as applyFlatOrder writes it. p1 and p3 have no
 * headings and so show no rows.
 */
export const HEADINGS: PlannerHeading[] = [
  heading('h1', 'p2', 1, 'Today'),
  heading('h2', 'p2', 2, 'Upcoming'),
  heading('h3', 'p2', 3, 'Later'),
  heading('h4', 'p4', 1, 'Diagrams & Visuals'),
  heading('h5', 'p4', 2, 'Code & Math'),
  heading('h6', 'p4', 3, 'Long-form & Mixed'),
]

export const SNAPSHOTS: SessionSnapshot[] = [
  {
    id: 's1',
    title: 'Planner architecture review',
    summary: 'Validated portable core + local integration split; queued DB schema migration checklist.',
    lastUpdated: '5 min ago',
  },
  {
    id: 's2',
    title: 'Drag interaction tuning',
    summary: 'Tasks are dragged in the same way as the items of any other list.',
    lastUpdated: '1 hour ago',
  },
]

/**
 * t1 has two links and s1 serves two tasks, so neither id is unique alone. Within one task a
 * snapshotId must not repeat, since it is the key in the inspector.
 */
export const LINKS: TaskSessionLink[] = [
  { taskId: 't1', snapshotId: 's1', syncState: 'uploaded' },
  { taskId: 't1', snapshotId: 's2', syncState: 'pending_upload' },
  { taskId: 't2', snapshotId: 's1', syncState: 'unavailable' },
]

/**
 * Fixed to t1. The inspector uses the resulting time text as its React key, so no two events may
 * share one.
 */
const event = (at: string, actor: string, payloadSummary: string): PlannerTaskEvent => ({
  taskId: 't1',
  at: `Today · ${at}`,
  actor,
  payloadSummary,
})

export const EVENTS: PlannerTaskEvent[] = [
  event('18:12', 'Ada', 'Task created in Today heading'),
  event('18:20', 'Ada', 'Linked session snapshot s1'),
  event('18:27', 'Ada', 'Updated notes and due date'),
  event('18:42', 'Orvan Code', 'Refreshed snapshot summary'),
]

/**
 * btoa throws on characters above U+00FF, so the drawing has to keep below those.
 */
const PICTURE = `data:image/svg+xml;base64,${btoa(
  '<svg xmlns="http://www.w3.org/2000/svg" width="320" height="80"><rect width="320" height="80" rx="8" fill="steelblue"/></svg>',
)}`

const task = (
  id: string,
  headingId: string,
  title: string,
  due: string,
  notes = '',
  state: PlannerTask['state'] = 'todo',
): PlannerTask => ({ id, headingId, title, due, notes, state })

/**
 * Array order is the order within a section: t1 before t2 under h1. The notes of t6 to t8 bring
 * code, a picture, formulas, prices and a table to the markdown test; backslashes in the formulas
 * are doubled so that one reaches the markdown.
 */
export const TASKS: PlannerTask[] = [
  task(
    't1',
    'h1',
    'Split the planner’s core from the app',
    'Today',
    'What is left:\n\n- [x] Tables\n- [ ] Links to **sessions**\n- [ ] Events',
    'in_progress',
  ),
  task('t2', 'h1', 'Review the drag interaction', 'Today', 'Compare it with the *other* lists.'),
  task('t3', 'h2', 'Write the migration', 'Monday'),
  task('t4', 'h2', 'Name the sections', 'Last week', '', 'done'),
  task('t5', 'h3', 'Share a project with others', 'Someday', '', 'cancelled'),
  task(
    't6',
    'h4',
    'A diagram and a picture',
    'Today',
    `\`\`\`mermaid\nflowchart LR\n  Draft --> Review --> Done\n\`\`\`\n\n![Lake](${PICTURE})`,
  ),
  task(
    't7',
    'h5',
    'Formulas between prices',
    'Today',
    'The sum is $$\\sum_{i=1}^n x_i$$, and that costs $5 to $10.\n\n$$\n\\sigma = \\sqrt{\\frac{1}{N}\\sum (x_i - \\mu)^2}\n$$\n\n```sql\nselect sum(amount) from orders\n```',
  ),
  task(
    't8',
    'h6',
    'A report with a table',
    'Today',
    '## Revenue\n\n| Region | Revenue |\n| --- | --- |\n| North | 1.9 m |\n| South | 0.8 m |\n\n> The last days may still change.\n\n1. Check the regions\n2. Compare with the plan',
  ),
]
