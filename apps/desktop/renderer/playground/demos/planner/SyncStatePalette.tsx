/*
 * Lists each entry of SYNC_STATES as a card, so a state added to that table appears here without a
 * change. The small print is the same on each card.
 */
import { CalendarDays } from 'lucide-react'
import { SYNC_STATES } from './task-states'

/** How far the link between a task and a session has got. */
export function PlannerSyncStatePalette() {
  // Labels serve as keys, so two states must not share one. The tint that SyncBadge adds is left
  // out here.
  return (
    <section className="w-full max-w-[820px] rounded-lg p-5 text-sm shadow-minimal">
      <h3 className="mb-4 flex items-center gap-2 font-medium">
        <CalendarDays className="size-4" /> Sync States (task_session_links_local)
      </h3>
      <ul className="grid grid-cols-2 gap-3">
        {Object.values(SYNC_STATES).map(({ label, icon: Icon, tone }) => (
          <li key={label} className="rounded-md border p-3">
            <p className="flex items-center gap-2">
              <Icon className={`size-4 ${tone}`} /> {label}
            </p>
            <p className="mt-1 text-xs text-muted-foreground">
              Snapshot card always visible; live session resolution is optional enhancement.
            </p>
          </li>
        ))}
      </ul>
    </section>
  )
}
