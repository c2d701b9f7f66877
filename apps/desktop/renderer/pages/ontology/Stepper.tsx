/*
 * Draws the five steps as a list with arrows between them, and derives the look of each one from
 * the single number `current`.
 */
import { useTranslation } from 'react-i18next'
import { cn } from '@lumet/ui/lib/cn'
import { Fragment } from 'react'

/**
 * The order counts, since a step's place decides whether it is done. Each name also ends a
 * translation key.
 */
const STEPS = ['init', 'generate', 'sync', 'build', 'display']

/** Where the database stands on the way to its ontology. */
export function Stepper({ current }: { current: number }) {
  const { t } = useTranslation()
  return (
    <ol className="flex flex-wrap items-center gap-2 text-xs">
      {STEPS.map((name, place) => {
        // `place` starts at 0 and `current` at 1. With `current` 3, `sync` is the current step,
        // `init` and `generate` are done, and the other two are still ahead.
        const isCurrent = place + 1 === current
        const isDone = place + 1 < current
        return (
          <Fragment key={name}>
            {place > 0 && (
              <li aria-hidden className="text-muted-foreground">
                →
              </li>
            )}
            <li
              aria-current={isCurrent ? 'step' : undefined}
              className={cn('flex items-center gap-1.5', isCurrent ? 'font-medium' : 'text-muted-foreground')}
            >
              <span
                className={cn(
                  'size-2 rounded-full bg-foreground/20',
                  isDone && 'bg-success',
                  isCurrent && 'bg-accent',
                )}
              />
              {t(`ontology.step.${name}`)}
            </li>
          </Fragment>
        )
      })}
    </ol>
  )
}
