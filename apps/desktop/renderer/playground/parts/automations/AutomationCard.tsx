/*
 * Shows an automation as a card with a header that is always there and a body that a click on the
 * header opens. Being open is the card's own state, but being enabled isn't: the switch shows
 * `automation.enabled` and reports to the host, which has to pass a changed automation before the
 * card looks different. The body tells the event, with matcher and cron where they exist, then the
 * actions.
 */
import { Button } from '@lumet/ui/controls/Button'
import { Switch } from '@lumet/ui/controls/Switch'
import { cn } from '@lumet/ui/lib/cn'
import { ChevronRight, Play } from 'lucide-react'
import { useState, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { getEventDisplayName } from '@/lib/automations/automation-events'
import type { AutomationListItem } from '@/lib/automations/automation-item'
import { summariseAutomation } from '@/lib/automations/summarise-automation'
import { AutomationActionPreview } from './AutomationActionPreview'
import { AutomationAvatar } from '@/components/automations/AutomationAvatar'

export interface AutomationCardProps {
  automation: AutomationListItem
  /**
   * Read at mount alone; a later change neither opens nor closes the card.
   */
  defaultExpanded?: boolean
  onToggleEnabled?: (isEnabled: boolean) => void
  /**
   * Without it there is no test button. With it, the button still shows just while the card is
   * open.
   */
  onTest?: () => void
}

/** An automation in one line, which opens to tell when it runs and what it does. */
export function AutomationCard(props: AutomationCardProps) {
  const { automation, defaultExpanded = false, onToggleEnabled, onTest } = props
  // `matcher` and `cron` are independent: the body can show both, one or neither.
  const { event, name, enabled, matcher, cron, actions } = automation
  const { t } = useTranslation()
  const [isOpen, setOpen] = useState(defaultExpanded)
  // The opening button and the switch are siblings, since a control mustn't sit inside a button;
  // so using the switch doesn't open or close the card. A disabled automation fades the whole
  // card, yet both controls still work.
  return (
    <article className={cn('rounded-lg bg-background text-sm shadow-minimal', !enabled && 'opacity-50')}>
      <div className="flex items-center gap-3 pr-3">
        <button
          type="button"
          aria-expanded={isOpen}
          className="flex min-w-0 flex-1 items-center gap-2.5 py-3 pl-3 text-left"
          onClick={() => setOpen(!isOpen)}
        >
          <ChevronRight className={cn('size-4 shrink-0 transition-transform', isOpen && 'rotate-90')} />
          <AutomationAvatar event={event} size="sm" />
          <span className="min-w-0">
            <span className="block truncate font-medium">{name}</span>
            <span className="block truncate text-xs text-muted-foreground">
              {summariseAutomation(automation)}
            </span>
          </span>
        </button>
        <Switch aria-label={name} checked={enabled} onCheckedChange={onToggleEnabled} />
      </div>
      {isOpen && (
        <div className="flex flex-col items-start gap-3 border-t px-4 py-3">
          <Part title={t('automations.sectionWhen')}>
            {getEventDisplayName(event)}
            {matcher && (
              <>
                {' '}
                {t('automations.matching')} <code className="font-mono text-xs">{matcher}</code>
              </>
            )}
            {cron && (
              <>
                {' '}
                {t('automations.at')} <code className="font-mono text-xs">{cron}</code>
              </>
            )}
          </Part>
          <Part title={t('automations.sectionThen')}>
            <AutomationActionPreview actions={actions} />
          </Part>
          {onTest && (
            <Button type="button" size="sm" variant="secondary" onClick={onTest}>
              <Play /> {t('automations.runTest')}
            </Button>
          )}
        </div>
      )}
    </article>
  )
}

/**
 * A heading with its content, used for both halves of the body.
 */
function Part({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section>
      <h4 className="mb-1 text-xs font-medium text-muted-foreground">{title}</h4>
      {children}
    </section>
  )
}
