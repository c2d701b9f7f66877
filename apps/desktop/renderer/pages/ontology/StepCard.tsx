/*
 * Draws a card with an icon, a title, a description and one button, and reports the click through
 * `onAction`. It decides nothing about when the action may run; the caller says so through its
 * flags.
 */
import { useTranslation } from 'react-i18next'
import { Button } from '@lumet/ui/controls/Button'
import { Spinner } from '@lumet/ui/controls/Spinner'
import type { LucideIcon } from 'lucide-react'

interface StepCardProps {
  icon: LucideIcon
  title: string
  description: string
  /** What else the button allows. */
  hint?: string
  action: string
  /** This very action runs. */
  isRunning: boolean
  /**
   * Independent of `isRunning`, which only swaps the label and adds the spinner. A caller that
   * wants no second click during the work has to set this too.
   */
  isDisabled: boolean
  onAction: () => void
}

/** A step that is done with one button. */
export function StepCard(props: StepCardProps) {
  const { t } = useTranslation()
  // The icon gets a capital letter because JSX takes a lowercase tag for an HTML element.
  const { icon: Icon, title, description, hint, action, isRunning, isDisabled, onAction } = props
  return (
    <section
      tabIndex={-1}
      data-step
      aria-label={title}
      className="flex items-center gap-4 rounded-lg border border-border p-4"
    >
      <span className="grid size-10 shrink-0 place-items-center rounded-lg bg-foreground/6 text-muted-foreground">
        <Icon className="size-5" />
      </span>
      <div className="min-w-0 flex-1">
        <h2 className="text-sm font-semibold">{title}</h2>
        <p className="text-sm text-muted-foreground">{description}</p>
      </div>
      {hint && <span className="text-right text-xs text-muted-foreground">{hint}</span>}
      <Button disabled={isDisabled} onClick={onAction}>
        {isRunning && <Spinner />}
        {isRunning ? t('ontology.working') : action}
      </Button>
    </section>
  )
}
