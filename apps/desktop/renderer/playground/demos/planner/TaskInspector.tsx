/*
 * Shows one task with its title, badges, notes, linked sessions and activity. Title and notes are
 * edited in place and go up through onChange as partial fields; the owner merges them and passes
 * the new task down. Both take their text only when they mount, so the owner has to give each task
 * its own key, as PlannerBoard does. Sessions and events come from the sample constants, joined to
 * the task by id.
 */
import { MetadataBadge } from '@/components/ui/MetadataBadge'
import { Spinner } from '@lumet/ui/controls/Spinner'
import { CalendarDays, History, Link2, Rows3 } from 'lucide-react'
import { lazy, Suspense } from 'react'
import type { PlannerTask } from './plan-types'
import { EVENTS, LINKS, SNAPSHOTS } from './sample-plan'
import { SyncBadge } from './SyncBadge'
import { TASK_STATES } from './task-states'

/**
 * Loads the editor when a task is first inspected; the spinner stands in its place until then. It
 * belongs at module level, as a lazy component made during rendering would be a new type each time
 * and lose its state.
 */
const RichMarkdownEditor = lazy(() => import('./RichMarkdownEditor'))

interface TaskInspectorProps {
  task: PlannerTask
  section?: string
  onChange: (fields: Partial<PlannerTask>) => void
}

export function TaskInspector({ task, section, onChange }: TaskInspectorProps) {
  const { icon: StateIcon, label, tone } = TASK_STATES[task.state]
  // For t1 this gives two links, for t3 none. The Sessions badge counts links, even one whose
  // snapshot isn't found below.
  const links = LINKS.filter(({ taskId }) => taskId === task.id)
  return (
    <div className="mx-auto flex max-w-[720px] flex-col gap-5 p-6 text-sm">
      <input
        aria-label="Title"
        defaultValue={task.title}
        className="w-full bg-transparent text-xl font-bold outline-none"
        onBlur={({ currentTarget }) => {
          // Saved on leaving the field, not at each key. A blank title is never saved: React
          // doesn't control this input, so the old title is written back by hand.
          const title = currentTarget.value.trim()
          if (title) onChange({ title })
          else currentTarget.value = task.title
        }}
      />
      <div className="flex flex-wrap gap-1.5">
        <MetadataBadge icon={<StateIcon className={`size-3.5 ${tone}`} />} label={label} />
        <MetadataBadge icon={<CalendarDays className="size-3.5" />} label="Due" value={task.due} />
        {section && <MetadataBadge icon={<Rows3 className="size-3.5" />} label="Section" value={section} />}
        <MetadataBadge icon={<Link2 className="size-3.5" />} label="Sessions" value={`${links.length}`} />
      </div>
      <Suspense fallback={<Spinner className="text-muted-foreground" />}>
        <RichMarkdownEditor
          content={task.notes}
          placeholder="Add notes..."
          onUpdate={(notes) => onChange({ notes })}
        />
      </Suspense>
      <section className="flex flex-col gap-2 border-t pt-5">
        <h4 className="font-medium">Attached Sessions</h4>
        {links.length === 0 && <p className="text-muted-foreground">No sessions linked.</p>}
        {links.map(({ snapshotId, syncState }) => {
          // A link whose snapshot doesn't exist yields undefined, which React draws as nothing.
          const snapshot = SNAPSHOTS.find(({ id }) => id === snapshotId)
          return (
            snapshot && (
              <article key={snapshotId} className="flex flex-col gap-1 rounded-lg p-3 shadow-minimal">
                <h5 className="flex items-center gap-2">
                  <Link2 className="size-3.5 shrink-0" />
                  <span className="min-w-0 flex-1 truncate">{snapshot.title}</span>
                  <SyncBadge state={syncState} />
                </h5>
                <p className="text-muted-foreground">{snapshot.summary}</p>
                <p className="text-xs text-muted-foreground">Updated {snapshot.lastUpdated}</p>
              </article>
            )
          )
        })}
      </section>
      <section className="flex flex-col gap-3 border-t pt-5">
        <h4 className="font-medium">Activity</h4>
        {EVENTS.filter(({ taskId }) => taskId === task.id).map(({ at, actor, payloadSummary }) => (
          <div key={at} className="flex items-center gap-3">
            <span className="grid size-6 place-items-center rounded-full bg-foreground/5">
              <History className="size-3.5" />
            </span>
            <p>
              {payloadSummary}
              <span className="block text-xs text-muted-foreground">
                {actor} · {at}
              </span>
            </p>
          </div>
        ))}
      </section>
    </div>
  )
}
