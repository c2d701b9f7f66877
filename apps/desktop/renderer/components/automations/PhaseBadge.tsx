import { Info_Badge, type BadgeColor } from '@/components/info/Info_Badge'
import { getEventCategory, type EventCategory } from '@/lib/automations/automation-events'

const PHASES: Partial<Record<EventCategory, [label: string, color: BadgeColor]>> = {
  scheduled: ['Scheduled', 'success'],
  'dadud-pre': ['Before', 'warning'],
  'dadud-post': ['After', 'success'],
  'dadud-error': ['On Error', 'destructive'],
}

/** Whether an automation runs before or after what starts it. */
export function PhaseBadge({ event }: { event: string }) {
  const [label, color] = PHASES[getEventCategory(event)] ?? ['Event', 'default' as const]
  return <Info_Badge color={color}>{label}</Info_Badge>
}
