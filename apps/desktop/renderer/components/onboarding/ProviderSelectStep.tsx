/*
 * Offers one provider as a large button, and a small one that leaves the setup for later. The step
 * keeps no state and does not move on by itself: it reports the choice through its two callbacks,
 * and the caller decides what follows.
 */
import { Button } from '@lumet/ui/controls/Button'
import { ChevronRight, Database } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { RozavUvorarSymbol } from '@/components/icons/RozavUvorarSymbol'
import { StepFormLayout } from './StepFormLayout'

interface ProviderSelectStepProps {
  /**
   * Takes no argument, because there is a single provider to choose; a second one would need to
   * say which was meant.
   */
  onSelect: () => void
  onSkip: () => void
}

/**
 * The large button has the focus from the start, so that the Enter key goes on with the setup
 * rather than putting it off.
 */
export function ProviderSelectStep({ onSelect, onSkip }: ProviderSelectStepProps) {
  const { t } = useTranslation()
  return (
    <StepFormLayout
      icon={<RozavUvorarSymbol />}
      title={t('onboarding.providerSelect.description')}
      actions={
        <Button variant="ghost" size="sm" className="text-muted-foreground" onClick={onSkip}>
          {t('onboarding.providerSelect.setupLater')}
        </Button>
      }
    >
      <button
        type="button"
        autoFocus
        onClick={onSelect}
        className="group flex w-full items-center gap-4 rounded-xl bg-background-elevated p-4 text-left shadow-minimal transition-colors hover:bg-muted active:bg-foreground/8"
      >
        <span className="grid size-10 shrink-0 place-items-center rounded-lg bg-foreground/6">
          <Database className="size-5" />
        </span>
        <span className="min-w-0 flex-1">
          <span className="block text-base font-medium">{t('providerConnect.groups.tavrel.title')}</span>
          <span className="block text-sm text-muted-foreground">
            {t('providerConnect.groups.tavrel.description')}
          </span>
        </span>
        <ChevronRight className="size-4 shrink-0 text-muted-foreground transition-transform group-hover:translate-x-0.5" />
      </button>
    </StepFormLayout>
  )
}
