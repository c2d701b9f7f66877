import { cn } from '@lumet/ui/lib/cn'
import type { ReactNode } from 'react'
import './settings-row.css'
import { settingsUI } from './SettingsUIConstants'

export interface SettingsRowProps {
  label: ReactNode
  /** Under the title, on a few lines at most. */
  description?: string
  children?: ReactNode
  /** Stands behind the children. */
  action?: ReactNode
  /** Makes the whole row a button. */
  onClick?: () => void
  inCard?: boolean
  className?: string
}

/** How every row lays out its title and its control. */
export function settingsRowClass(inCard: boolean): string {
  return cn('flex w-full items-center gap-4 text-left', inCard ? 'px-4 py-3.5' : 'py-3.5')
}

/** A title and its description, and at the right whatever the page puts there. */
export function SettingsRow({
  label,
  description,
  children,
  action,
  onClick,
  inCard = true,
  className,
}: SettingsRowProps) {
  const Element = onClick ? 'button' : 'div'
  return (
    <Element
      type={onClick ? 'button' : undefined}
      onClick={onClick}
      data-layout="settings-row"
      className={cn(
        settingsRowClass(inCard),
        onClick && 'cursor-pointer transition-colors hover:bg-foreground/3',
        className,
      )}
    >
      <div className={cn('min-w-0 flex-1', settingsUI.labelGroup)}>
        <div className={settingsUI.label}>{label}</div>
        {description && (
          <div
            title={description}
            className={cn('line-clamp-3', settingsUI.description, settingsUI.labelDescriptionGap)}
          >
            {description}
          </div>
        )}
      </div>
      {(children || action) && (
        <div data-layout="settings-control" className="flex shrink-0 items-center gap-2">
          {children}
          {action}
        </div>
      )}
    </Element>
  )
}

export interface SettingsRowLabelProps {
  label: ReactNode
  description?: ReactNode
  /** Of the field that a click on the title goes to. */
  htmlFor?: string
  className?: string
}

/** A title and its description, without a row around them. */
export function SettingsRowLabel({ label, description, htmlFor, className }: SettingsRowLabelProps) {
  const Title = htmlFor ? 'label' : 'div'
  return (
    <div className={cn('min-w-0', settingsUI.labelGroup, className)}>
      <Title htmlFor={htmlFor} className={cn('block', settingsUI.label)}>
        {label}
      </Title>
      {description && (
        <div
          id={htmlFor && `${htmlFor}-description`}
          className={cn(settingsUI.description, settingsUI.labelDescriptionGap)}
        >
          {description}
        </div>
      )}
    </div>
  )
}
