import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'

export interface WarningStripProps {
  icon: LucideIcon
  children: ReactNode
  /** At its end. */
  action?: ReactNode
}

/** Says what the user should know about the settings above it. */
export function WarningStrip({ icon: Icon, children, action }: WarningStripProps) {
  return (
    <div className="flex items-center gap-2.5 rounded-lg border border-warning/25 bg-warning/8 px-3 py-2 text-sm text-warning-text">
      <Icon className="size-4 shrink-0" />
      <p className="min-w-0 flex-1">{children}</p>
      {action}
    </div>
  )
}
