/*
 * Groups content in a rounded card under a heading, with an optional description and actions
 * beside it. The heading's id names the group for assistive technology, which tells apart equal
 * controls in different sections.
 */
import { useId, type ReactNode } from 'react'

export interface Info_SectionProps {
  title: string
  description?: string
  /** At the end of the title's row. */
  actions?: ReactNode
  children: ReactNode
}

export function Info_Section({ title, description, actions, children }: Info_SectionProps) {
  // Unique for each mounted section, so two with the same title don't share an id.
  const id = useId()
  return (
    // Several have a button of the same name.
    <section role="group" aria-labelledby={id} className="flex flex-col gap-2.5">
      <header className="flex items-end justify-between gap-4 px-1">
        <div className="min-w-0">
          <h3 id={id} className="text-base font-semibold">
            {title}
          </h3>
          {description && <p className="text-sm text-muted-foreground">{description}</p>}
        </div>
        {actions && <div className="flex shrink-0 items-center gap-2">{actions}</div>}
      </header>
      <div className="overflow-hidden rounded-lg bg-background-elevated shadow-minimal">{children}</div>
    </section>
  )
}
