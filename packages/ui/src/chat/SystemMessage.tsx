/*
 * Draws a short notice with an icon and a color chosen by its type.
 */
import { CircleAlert, CircleCheck, Info, TriangleAlert } from 'lucide-react'
import { cn } from '../lib/cn'

/**
 * The keys are also the values that `type` accepts, through `keyof typeof LOOKS`, so a new kind
 * needs just an entry here. `system` and `info` share an icon and differ in color alone.
 */
const LOOKS = {
  system: { icon: Info, color: 'text-faint-foreground' },
  info: { icon: Info, color: 'text-muted-foreground' },
  warning: { icon: TriangleAlert, color: 'text-info-text' },
  error: { icon: CircleAlert, color: 'text-destructive-text' },
  success: { icon: CircleCheck, color: 'text-success-text' },
}

export interface SystemMessageProps {
  content: string
  type?: keyof typeof LOOKS
}

/** One line between the turns, said by the app. */
export function SystemMessage({ content, type = 'system' }: SystemMessageProps) {
  const { icon: Icon, color } = LOOKS[type]
  return (
    <p className={cn('flex gap-2 px-2 py-1 text-sm select-none', color)}>
      <Icon className="mt-[3px] size-3.5 shrink-0" />
      <span className="min-w-0 wrap-anywhere">{content}</span>
    </p>
  )
}
