import { cn } from '@lumet/ui/lib/cn'
import type { ReactNode } from 'react'

export interface SettingsSectionProps {
  title: string
  /** May hold links. */
  description?: ReactNode
  children: ReactNode
  variant?: 'default' | 'danger'
  /** At the right end of the header. */
  action?: ReactNode
  className?: string
}

/** A titled block of a page. */
export function SettingsSection({
  title,
  description,
  children,
  variant = 'default',
  action,
  className,
}: SettingsSectionProps) {
  return (
    <section className={cn('flex flex-col gap-3', className)}>
      <header className="flex items-start justify-between gap-4 px-1">
        <div className="min-w-0">
          <h3 className={cn('text-base font-semibold', variant === 'danger' && 'text-destructive-text')}>
            {title}
          </h3>
          {description && <p className="text-sm text-muted-foreground">{description}</p>}
        </div>
        {action && <div className="shrink-0">{action}</div>}
      </header>
      {children}
    </section>
  )
}
