/*
 * Centres an icon and a title, with an optional description and row of actions below them, in the
 * space its flex parent leaves free.
 */
import type { ReactNode } from 'react'

export interface EntityListEmptyScreenProps {
  /**
   * An svg in here gets its size from the box around it, so callers can pass an icon without one.
   */
  icon: ReactNode
  title: string
  description?: string
  /** What one can do about it. */
  children?: ReactNode
}

export function EntityListEmptyScreen({ icon, title, description, children }: EntityListEmptyScreenProps) {
  return (
    <div className="flex flex-1 flex-col items-center justify-center gap-1.5 px-6 pb-16 text-center text-sm text-balance">
      <div className="mb-1.5 grid size-10 place-items-center rounded-lg bg-foreground/5 text-muted-foreground [&_svg]:size-5">
        {icon}
      </div>
      <p className="font-medium">{title}</p>
      {description && <p className="text-muted-foreground">{description}</p>}
      {children && <div className="mt-2 flex flex-wrap justify-center gap-2">{children}</div>}
    </div>
  )
}
