import { cn } from '@lumet/ui/lib/cn'

/** Gives a plain row of the navigator the look of an `EntityRow`. */
export const navigatorRowClass = (isSelected: boolean, className?: string): string =>
  cn(
    'relative flex w-full px-4 py-2.5 text-left -outline-offset-2',
    isSelected
      ? 'bg-foreground/5 before:absolute before:inset-y-0 before:left-0 before:w-0.5 before:bg-accent'
      : 'hover:bg-foreground/3',
    className,
  )
