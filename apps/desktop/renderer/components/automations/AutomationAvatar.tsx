/*
 * Draws a small tinted tile that stands for an event. The event is reduced to its category, and
 * the category picks both icon and colours.
 */
import { cn } from '@lumet/ui/lib/cn'
import {
  CircleCheck,
  Clock,
  Flag,
  ListTodo,
  MessageSquare,
  Shield,
  Tag,
  TriangleAlert,
  Webhook,
  Zap,
  type LucideIcon,
} from 'lucide-react'
import { getEventCategory, type EventCategory } from '@/lib/automations/automation-events'

/**
 * The Record type demands a look for each category, so a new one doesn't compile until it has an
 * entry here. Four categories share the info colours and differ by icon alone.
 */
const LOOKS: Record<EventCategory, [icon: LucideIcon, colors: string]> = {
  scheduled: [Clock, 'bg-success/10 text-success-text'],
  label: [Tag, 'bg-accent/10 text-accent-text'],
  permission: [Shield, 'bg-info/10 text-info-text'],
  flag: [Flag, 'bg-info/10 text-info-text'],
  todo: [ListTodo, 'bg-info/10 text-info-text'],
  'dadud-pre': [Zap, 'bg-info/10 text-info-text'],
  'dadud-post': [CircleCheck, 'bg-success/10 text-success-text'],
  'dadud-error': [TriangleAlert, 'bg-destructive/10 text-destructive-text'],
  session: [MessageSquare, 'bg-foreground/10 text-foreground/70'],
  other: [Webhook, 'bg-foreground/10 text-foreground/70'],
}

/**
 * Each entry sizes the tile and, through a child selector, the svg inside it, so the icon itself
 * needs no size.
 */
const SIZES = {
  xs: 'size-3.5 [&_svg]:size-2',
  sm: 'size-4 [&_svg]:size-2.5',
  md: 'size-5 [&_svg]:size-3',
  lg: 'size-6 [&_svg]:size-3.5',
}

export interface AutomationAvatarProps {
  event: string
  size?: keyof typeof SIZES
  /** Fills its parent in place of a size. */
  fluid?: boolean
  className?: string
}

/** Tells by which kind of event an automation starts. */
export function AutomationAvatar({ event, size = 'md', fluid, className }: AutomationAvatarProps) {
  const [Icon, colors] = LOOKS[getEventCategory(event)]
  // With `fluid`, `size` is ignored and the icon takes 60% of the tile: 24 pixels in a parent of
  // 40.
  return (
    <span
      className={cn(
        'grid shrink-0 place-items-center rounded-[4px] ring-1 ring-border/30',
        colors,
        fluid ? 'size-full [&_svg]:size-[60%]' : SIZES[size],
        className,
      )}
    >
      <Icon />
    </span>
  )
}
