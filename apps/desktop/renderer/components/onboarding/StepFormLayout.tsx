/*
 * Lays out one step of the setup as a centred column: icon, heading, body and, at the foot, the
 * buttons handed in. A part that is not given leaves no empty box behind. The description sits
 * inside the heading block, so it shows only together with a title.
 */
import type { ReactNode } from 'react'

interface StepFormLayoutProps {
  icon?: ReactNode
  title?: ReactNode
  description?: ReactNode
  children?: ReactNode
  /** Buttons at the foot. */
  actions?: ReactNode
}

/** The shape that all steps share. */
export function StepFormLayout({ icon, title, description, children, actions }: StepFormLayoutProps) {
  return (
    <div className="flex w-full max-w-md animate-rise-in flex-col items-center gap-7">
      {icon && <div className="grid size-16 place-items-center [&_img]:w-10">{icon}</div>}
      {title && (
        <header className="flex flex-col items-center gap-2 text-center">
          <h1 className="text-xl font-semibold tracking-tight text-balance">{title}</h1>
          {description && (
            <div className="max-w-96 text-sm text-balance text-muted-foreground">{description}</div>
          )}
        </header>
      )}
      {children && <div className="w-full">{children}</div>}
      {actions}
    </div>
  )
}
