/*
 * Offers a few options as radio buttons, either in a compact strip or in a grid of cards. In both,
 * the checked option is the one equal to value; a click hands its value to onValueChange, and the
 * mark moves once the caller passes the new value back. Key presses in either group bubble to
 * pickByArrows.
 */
import { cn } from '@lumet/ui/lib/cn'
import type { ReactNode } from 'react'
import { pickByArrows } from '@/lib/focus/pick-by-arrows'
import { RadioCircle } from './SettingsRadioGroup'

export interface SettingsSegmentedOption<Value extends string> {
  /**
   * Also the React key, so it has to be unique among the options.
   */
  value: Value
  label: string
  icon?: ReactNode
}

export interface SettingsSegmentedControlProps<Value extends string> {
  value: Value
  /**
   * Called on a click on the checked option too, with the value it already has.
   */
  onValueChange: (value: Value) => void
  options: readonly SettingsSegmentedOption<Value>[]
  /**
   * Sets the size of the icons as well, through the svg selectors, so options need not size their
   * own.
   */
  size?: 'sm' | 'md'
  'aria-label': string
  className?: string
}

/** A few choices side by side. */
export function SettingsSegmentedControl<Value extends string>({
  value,
  onValueChange,
  options,
  size = 'md',
  'aria-label': name,
  className,
}: SettingsSegmentedControlProps<Value>) {
  // The checked look hangs on the aria-checked attribute, so what is announced and what is seen
  // cannot drift apart.
  return (
    <div
      role="radiogroup"
      aria-label={name}
      onKeyDown={pickByArrows}
      className={cn('inline-flex flex-wrap gap-0.5 rounded-lg bg-foreground/5 p-0.5', className)}
    >
      {options.map((option) => (
        <button
          key={option.value}
          type="button"
          role="radio"
          aria-checked={option.value === value}
          onClick={() => onValueChange(option.value)}
          className={cn(
            'inline-flex items-center rounded-md text-muted-foreground transition-colors hover:bg-foreground/4 [&_svg]:shrink-0',
            'aria-checked:bg-background aria-checked:text-foreground aria-checked:shadow-minimal',
            size === 'md'
              ? 'h-7 gap-1.5 px-2.5 text-sm [&_svg]:size-3.5'
              : 'h-6 gap-1 px-2 text-xs [&_svg]:size-3',
          )}
        >
          {option.icon}
          {option.label}
        </button>
      ))}
    </div>
  )
}

/**
 * The class names stand in full because Tailwind finds them by scanning the source text; one put
 * together from a number would get no CSS. The keys are also the type of columns, so another
 * column count starts with an entry here.
 */
const COLUMNS = { 2: 'grid-cols-2', 3: 'grid-cols-3', 4: 'grid-cols-4' }

export interface SettingsSegmentedControlCardProps<Value extends string> extends Omit<
  SettingsSegmentedControlProps<Value>,
  'size'
> {
  /**
   * With the default of 3, five options fill one row of three and one of two.
   */
  columns?: keyof typeof COLUMNS
}

/** The same choice as a grid of small cards. */
export function SettingsSegmentedControlCard<Value extends string>({
  value,
  onValueChange,
  options,
  columns = 3,
  'aria-label': name,
  className,
}: SettingsSegmentedControlCardProps<Value>) {
  return (
    <div
      role="radiogroup"
      aria-label={name}
      onKeyDown={pickByArrows}
      className={cn('grid gap-2', COLUMNS[columns], className)}
    >
      {options.map((option) => (
        <button
          key={option.value}
          type="button"
          role="radio"
          aria-checked={option.value === value}
          onClick={() => onValueChange(option.value)}
          className="flex items-center gap-2.5 rounded-lg bg-foreground/3 px-3 py-2.5 text-left text-sm transition-colors hover:bg-foreground/5 aria-checked:bg-foreground/8 [&_svg]:size-4 [&_svg]:shrink-0"
        >
          <RadioCircle isSelected={option.value === value} />
          <span className="min-w-0 flex-1 truncate">{option.label}</span>
          {option.icon}
        </button>
      ))}
    </div>
  )
}
