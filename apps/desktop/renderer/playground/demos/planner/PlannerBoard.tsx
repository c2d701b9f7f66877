/*
 * Keeps the planner's state and lays it out in three panes: projects, the sortable rows of one
 * project, and the inspector. Rows and the selected task are worked out at each render from plan,
 * projectId, selectedId and dropped, so handlers set only those. A drop passes from SortableList
 * to reorder, an edit from TaskInspector to change, and a new title from the form to add. The
 * inspector is keyed by task, because its title input and notes editor read their text only when
 * they mount.
 */
import { Button } from '@lumet/ui/controls/Button'
import { Input } from '@lumet/ui/controls/Input'
import { cn } from '@lumet/ui/lib/cn'
import { ListTodo } from 'lucide-react'
import { useState, type ReactNode } from 'react'
import { SlotSash } from '@/app/panels/SlotSash'
import { PANEL_GAP } from '@/components/ui/panel-layout'
import { SortableList } from '@/components/ui/SortableList'
import {
  applyFlatOrder,
  buildFlatOrder,
  getProjectHeadings,
  headingKey,
  reconcileOrder,
  taskKey,
  type Plan,
  type RowKey,
} from './plan-order'
import type { PlannerTask } from './plan-types'
import { HeadingRow, TaskRow } from './PlanRow'
import { HEADINGS, PROJECTS, TASKS } from './sample-plan'
import { TaskInspector } from './TaskInspector'

/** Projects, their tasks to drag into order, and all about one task. */
export function PlannerBoard() {
  const [plan, setPlan] = useState<Plan>({ headings: HEADINGS, tasks: TASKS })
  const [projectId, setProjectId] = useState('p2')
  const [selectedId, setSelectedId] = useState('t1')
  // The exact row order since the last drop, or empty for the plain order. The plan alone can't
  // hold it: buildFlatOrder puts each task below its heading, so a task dropped above the first
  // one would jump down.
  const [dropped, setDropped] = useState<RowKey[]>([])
  const [newTitle, setNewTitle] = useState('')

  const headings = getProjectHeadings(plan, projectId)
  const order = reconcileOrder(dropped, buildFlatOrder(headings, plan.tasks))
  const tasks = plan.tasks.filter(({ headingId }) => headings.some(({ id }) => id === headingId))
  // In p4 the starting t1 isn't found, so t6, the first task there, is shown; p1 has no tasks, so
  // selected is undefined. selectedId itself stays, which brings t1 back in p2 if nothing else was
  // picked.
  const selected = tasks.find(({ id }) => id === selectedId) ?? tasks[0]

  // Dragging t3 up over heading h2 gives h1, t1, t2, t3, h2, t4 and so on; applyFlatOrder then
  // sets the headingId of t3 to h1. Both states need the same next, or the rows and the sections
  // they belong to would disagree.
  const reorder = (next: RowKey[]) => {
    setDropped(next)
    setPlan(applyFlatOrder(plan, next))
  }
  // Works on held, the newest plan, and takes only the id from task: two edits in a row both
  // survive, and an older task object can't overwrite newer fields.
  const change = (task: PlannerTask, fields: Partial<PlannerTask>) =>
    setPlan((held) => ({
      ...held,
      tasks: held.tasks.map((each) => (each.id === task.id ? { ...each, ...fields } : each)),
    }))
  const add = () => {
    const [first] = headings
    const title = newTitle.trim()
    // A project without sections, such as p1, has nowhere to put a task, and a blank title adds
    // none. The input keeps its text then.
    if (!first || !title) return
    const task: PlannerTask = {
      id: `t-${Date.now()}`,
      headingId: first.id,
      title,
      notes: '',
      state: 'todo',
      due: 'Inbox',
    }
    // First in the array means first below its heading whenever the order is rebuilt from the
    // plan.
    setPlan({ ...plan, tasks: [task, ...plan.tasks] })
    // Puts the new row right below the first heading: with h1 at index 0 it lands at index 1.
    // Without this, reconcileOrder would append it last after an earlier drop.
    setDropped(order.toSpliced(order.indexOf(headingKey(first)) + 1, 0, taskKey(task)))
    setSelectedId(task.id)
    setNewTitle('')
  }

  return (
    <div className="h-full overflow-x-auto">
      <div className="flex h-full min-w-[1040px] p-1" style={{ gap: PANEL_GAP }}>
        <Column initialWidth={220} minWidth={160}>
          <h3 className="flex items-center gap-2 p-3 text-sm font-medium">
            <ListTodo className="size-4" /> Planner
          </h3>
          {PROJECTS.map(({ id, name, installationHint }) => (
            <button
              key={id}
              type="button"
              aria-current={id === projectId}
              onClick={() => {
                // A click on the current project must not clear the dropped order.
                if (id === projectId) return
                setProjectId(id)
                // Each task stands below its section again, wherever it was dropped.
                setDropped([])
              }}
              className={cn(
                'rounded-md px-3 py-1.5 text-left text-sm',
                id === projectId && 'bg-foreground/7',
              )}
            >
              {name}
              <span className="block truncate text-xs text-muted-foreground">{installationHint}</span>
            </button>
          ))}
        </Column>
        <Column initialWidth={420} minWidth={240} className="rounded-lg bg-background shadow-minimal">
          <form
            className="flex items-center gap-2 border-b p-3"
            onSubmit={(event) => {
              event.preventDefault()
              add()
            }}
          >
            <h3 className="shrink-0 text-sm font-medium">
              {PROJECTS.find(({ id }) => id === projectId)?.name}
            </h3>
            <Input
              value={newTitle}
              aria-label="New task"
              placeholder="Quick add task…"
              className="min-w-0 flex-1"
              onChange={({ currentTarget }) => setNewTitle(currentTarget.value)}
            />
            <Button type="submit" size="sm">
              Add
            </Button>
          </form>
          <div className="min-h-0 flex-1 overflow-y-auto p-2 pb-12">
            <SortableList
              key={projectId}
              items={order.map((id) => ({ id }))}
              getName={({ id }) =>
                headings.find((each) => headingKey(each) === id)?.title ??
                tasks.find((each) => taskKey(each) === id)?.title ??
                ''
              }
              onReorder={(items) => reorder(items.map(({ id }) => id))}
              showOverlay={false}
              renderItem={({ id }, isDragging) => {
                // The list's items carry only a key, so the heading or task is looked up here and
                // shows its current data.
                const heading = headings.find((each) => headingKey(each) === id)
                if (heading) return <HeadingRow heading={heading} />
                const task = tasks.find((each) => taskKey(each) === id)
                return (
                  task && (
                    <TaskRow
                      task={task}
                      isSelected={task === selected}
                      isDragging={isDragging}
                      onSelect={() => setSelectedId(task.id)}
                    />
                  )
                )
              }}
            />
          </div>
        </Column>
        <main className="min-w-0 flex-1 overflow-y-auto rounded-lg bg-foreground/2 shadow-minimal">
          {selected ? (
            <TaskInspector
              key={selected.id}
              task={selected}
              section={headings.find(({ id }) => id === selected.headingId)?.title}
              onChange={(fields) => change(selected, fields)}
            />
          ) : (
            <p className="p-6 text-sm text-muted-foreground">Select a task to inspect details.</p>
          )}
        </main>
      </div>
    </div>
  )
}

interface ColumnProps {
  initialWidth: number
  minWidth: number
  className?: string
  children: ReactNode
}

function Column({ initialWidth, minWidth, className, children }: ColumnProps) {
  // Starts at initialWidth and is raised to minWidth when dragged below it: 120 becomes 160 in the
  // project column. There is no upper limit.
  const [width, setWidth] = useState(initialWidth)
  return (
    <div className="relative flex shrink-0" style={{ width }}>
      <section className={cn('flex min-w-0 flex-1 flex-col', className)}>{children}</section>
      <SlotSash onResize={(next) => setWidth(Math.max(minWidth, next))} onActive={() => {}} />
    </div>
  )
}
