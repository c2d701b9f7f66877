/*
 * Shows one example request, with the things it involves set apart as small badges. The hint is
 * chosen by number, given or drawn, from the parsed templates.
 */
import { cn } from '@lumet/ui/lib/cn'
import { useMemo, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { getHintCount, parseAllHints } from './hint-templates'

export interface EmptyStateHintProps {
  /** Any one without it, which then stays. */
  hintIndex?: number
  className?: string
}

/** An example of what one can ask for. */
export function EmptyStateHint({ hintIndex, className }: EmptyStateHintProps) {
  const { t } = useTranslation()
  // Drawn in the initialiser, which runs at mount; drawn in the body, the hint would change with
  // every render.
  const [drawn] = useState(() => Math.floor(Math.random() * getHintCount()))
  const hints = useMemo(() => parseAllHints(t), [t])
  // `??` lets an index of 0 count as given. Numbers wrap: of 15 hints, 16 shows the second.
  const { segments } = hints[(hintIndex ?? drawn) % getHintCount()]!
  return (
    <p
      className={cn(
        'mx-auto max-w-md text-center text-[20px] leading-relaxed font-bold tracking-tight text-balance select-none',
        className,
      )}
    >
      {segments.map((segment, index) =>
        segment.type === 'text' ? (
          segment.content
        ) : (
          <span key={index} className="mx-0.5 rounded-md bg-foreground/5 px-1.5 py-0.5 text-muted-foreground">
            {segment.label}
          </span>
        ),
      )}
    </p>
  )
}
