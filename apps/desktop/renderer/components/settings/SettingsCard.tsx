import { cn } from '@lumet/ui/lib/cn'
import { Children, Fragment, isValidElement, type ReactNode } from 'react'

export interface SettingsCardProps {
  children: ReactNode
  /** Draws lines between the children. */
  divided?: boolean
  className?: string
}

/** The container of rows. */
export function SettingsCard({ children, divided = true, className }: SettingsCardProps) {
  return (
    <div className={cn(SETTINGS_CARD, className)}>
      {divided ? <DividedChildren>{children}</DividedChildren> : children}
    </div>
  )
}

export const SETTINGS_CARD = 'overflow-hidden rounded-xl bg-background-elevated shadow-minimal'

/** Draws a line between those that show something. */
export function DividedChildren({ children }: { children: ReactNode }) {
  const shown = Children.toArray(children).filter((child) => child !== '')
  return shown.map((child, place) => (
    <Fragment key={isValidElement(child) ? child.key : place}>
      {place > 0 && <div className="mx-4 h-px bg-border [&:has(+[data-footer])]:hidden" />}
      {child}
    </Fragment>
  ))
}

/** Gives other content the inner spacing of a row. */
export function SettingsCardContent({ children, className }: { children: ReactNode; className?: string }) {
  return <div className={cn('px-4 py-3.5', className)}>{children}</div>
}

/** A strip for buttons at the foot of a card. */
export function SettingsCardFooter({ children, className }: { children: ReactNode; className?: string }) {
  return (
    <div
      data-footer
      className={cn(
        'flex flex-wrap items-center justify-end gap-2 border-t bg-foreground/2 px-4 py-3',
        className,
      )}
    >
      {children}
    </div>
  )
}
