import { cn } from '@lumet/ui/lib/cn'
import { createContext, use, useId, type ReactNode } from 'react'

/** A section's heading stands below that of its group. */
const InGroupContext = createContext(false)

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
  const Heading = use(InGroupContext) ? 'h3' : 'h2'
  const id = useId()
  return (
    // Several have a button of the same name.
    <section role="group" aria-labelledby={id} className={cn('flex flex-col gap-3', className)}>
      <header className="flex items-start justify-between gap-4 px-1">
        <div className="min-w-0">
          <Heading
            id={id}
            className={cn('text-base font-semibold', variant === 'danger' && 'text-destructive-text')}
          >
            {title}
          </Heading>
          {description && <p className="text-sm text-muted-foreground">{description}</p>}
        </div>
        {action && <div className="shrink-0">{action}</div>}
      </header>
      {children}
    </section>
  )
}

/** A heading over several sections. */
export function SettingsGroup({
  title,
  children,
  className,
}: {
  title: string
  children: ReactNode
  className?: string
}) {
  return (
    <div className={cn('flex flex-col gap-6', className)}>
      <h2 className="border-b px-1 pb-2 text-xs font-medium tracking-wide text-muted-foreground uppercase">
        {title}
      </h2>
      <InGroupContext value>{children}</InGroupContext>
    </div>
  )
}

export function SettingsDivider({ className }: { className?: string }) {
  return <div className={cn('h-px w-full bg-border', className)} />
}
