/*
 * Shows a sync state as a small label by looking up its text, icon and classes in SYNC_STATES, the
 * table that the palette lists, too.
 */
import { cn } from '@lumet/ui/lib/cn'
import type { SyncState } from './plan-types'
import { SYNC_STATES } from './task-states'

export function SyncBadge({ state }: { state: SyncState }) {
  const { label, icon: Icon, tone, tint } = SYNC_STATES[state]
  return (
    <span className={cn('flex shrink-0 items-center gap-1 rounded-md px-1.5 py-0.5 text-xs', tone, tint)}>
      <Icon className="size-3.5" />
      {label}
    </span>
  )
}
