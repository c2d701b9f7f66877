import { Button, type ButtonProps } from '@lumet/ui/controls/Button'
import { cn } from '@lumet/ui/lib/cn'
import { X, type LucideIcon } from 'lucide-react'
import { useEffect, useId, useRef, useState, type ReactNode } from 'react'
import { scrollInside } from '@/lib/scroll-inside'
import { RequestActions } from './RequestActions'
import { useRequestFocus } from './use-request-focus'
import './request-card.css'

/** A press that comes sooner was meant for what stood here before. */
const SETTLE_MS = 500

export interface RequestCardProps {
  icon: LucideIcon
  title: string
  /** Small, beside the title. */
  aside?: ReactNode
  sessionId?: string
  /** An answer is on its way. */
  isSending: boolean
  actions: ReactNode
  children: ReactNode
}

/** What the agent asks, in the composer's place: the request scrolls, and the buttons stay in sight. */
export function RequestCard({
  icon: Icon,
  title,
  aside,
  sessionId,
  isSending,
  actions,
  children,
}: RequestCardProps) {
  const card = useRef<HTMLElement>(null)
  const bodyId = useId()
  const [isSettled, setIsSettled] = useState(false)
  const focusHandlers = useRequestFocus(card, sessionId)
  useEffect(() => {
    const timer = setTimeout(() => setIsSettled(true), SETTLE_MS)
    return () => clearTimeout(timer)
  }, [])
  return (
    <section
      ref={card}
      tabIndex={-1}
      data-request
      aria-label={title}
      // The card gets the focus: what it asks is then read out, too.
      aria-describedby={bodyId}
      {...focusHandlers}
      onKeyDown={scrollInside}
      className="flex min-h-0 flex-1 flex-col rounded-[16px] bg-info/5 text-sm -outline-offset-2 outline-ring focus-visible:outline-2"
    >
      <div id={bodyId} className="request-body min-h-0 flex-1 overflow-y-auto px-4 pt-3.5 pb-3">
        <header className="flex flex-wrap items-center justify-between gap-x-4">
          <h2 className="flex min-w-0 gap-2 font-medium wrap-anywhere">
            <Icon className="mt-0.5 size-4 shrink-0 text-info-text" />
            {title}
          </h2>
          {aside && <p className="min-w-0 text-xs wrap-anywhere text-muted-foreground">{aside}</p>}
        </header>
        {children}
      </div>
      <RequestActions
        sessionId={sessionId}
        disabled={isSending}
        // Not inert: a quick Tab would pass by all buttons and leave the card.
        onClickCapture={(event) => {
          if (isSettled) return
          event.preventDefault()
          event.stopPropagation()
        }}
        className={cn(!isSettled && 'pointer-events-none')}
      >
        {actions}
      </RequestActions>
    </section>
  )
}

export function RefuseButton({ className, children, ...props }: ButtonProps) {
  return (
    <Button
      type="button"
      size="sm"
      variant="outline"
      className={cn(
        'border-dashed border-destructive/50 bg-transparent text-destructive-text hover:bg-destructive/8 active:bg-destructive/14',
        className,
      )}
      {...props}
    >
      <X />
      {children}
    </Button>
  )
}

/** At the right end of the buttons, or below them where there is no room. */
export function ActionsHint({ children }: { children: ReactNode }) {
  return <p className="ml-auto min-w-0 py-1 text-xs text-muted-foreground">{children}</p>
}
