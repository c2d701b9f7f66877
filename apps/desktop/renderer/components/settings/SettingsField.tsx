import { cn } from '@lumet/ui/lib/cn'
import type { ReactNode } from 'react'
import { SettingsRowLabel } from './SettingsRow'

/** The look that a field of the settings has beside that of every other field. */
export const SETTINGS_INPUT = 'bg-foreground/3 focus-visible:bg-background'

export interface SettingsFieldProps {
  id: string
  label?: string
  /** Only shown under a title. */
  description?: string
  /** What is wrong with the value. */
  error?: string
  inCard?: boolean
  children: ReactNode
  className?: string
}

/** A field with its title above and its error below. */
export function SettingsField({
  id,
  label,
  description,
  error,
  inCard = false,
  children,
  className,
}: SettingsFieldProps) {
  return (
    <div className={cn('flex min-w-0 flex-col gap-1.5', inCard && 'px-4 py-3.5', className)}>
      {label && <SettingsRowLabel htmlFor={id} label={label} description={description} />}
      {children}
      {error && <FieldError id={id}>{error}</FieldError>}
    </div>
  )
}

export function FieldError({ id, children }: { id: string; children: ReactNode }) {
  return (
    <p id={`${id}-error`} className="text-xs font-normal text-destructive-text">
      {children}
    </p>
  )
}

/** Says to whom cannot see it what the field's error is, and draws its ring. */
export function errorProps(id: string, error: string | undefined) {
  return error ? { 'aria-invalid': true, 'aria-describedby': `${id}-error` } : {}
}
