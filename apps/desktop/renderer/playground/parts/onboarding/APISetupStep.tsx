/*
 * Draws an onboarding step with a single choice that must be selected before the user can go on.
 * The component has no state of its own: a click on the card calls `onSelect`, and the caller
 * answers with `isSelected`. That one flag sets the pressed state, the ring, the check mark and
 * whether the continue button works.
 */
import { Button } from '@lumet/ui/controls/Button'
import { cn } from '@lumet/ui/lib/cn'
import { CircleCheck, Terminal } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { StepFormLayout } from '@/components/onboarding/StepFormLayout'

export interface APISetupStepProps {
  isSelected: boolean
  /**
   * Called on each click, even if the card is already selected; the caller decides whether that
   * clears the choice.
   */
  onSelect: () => void
  /**
   * Its button is disabled while `isSelected` is false, so it is not called before a choice.
   */
  onContinue: () => void
  onBack: () => void
}

/** The one way there is to reach models: through the agent's engine. */
export function APISetupStep({ isSelected, onSelect, onContinue, onBack }: APISetupStepProps) {
  const { t } = useTranslation()
  return (
    <StepFormLayout
      title={t('onboarding.apiSetup.title')}
      description={t('onboarding.apiSetup.orvanCodeDescription')}
      actions={
        <div className="flex w-full justify-center gap-2 *:max-w-80 *:flex-1">
          <Button variant="ghost" onClick={onBack}>
            {t('common.back')}
          </Button>
          <Button disabled={!isSelected} onClick={onContinue}>
            {t('onboarding.welcome.continue')}
          </Button>
        </div>
      }
    >
      <button
        type="button"
        aria-pressed={isSelected}
        onClick={onSelect}
        className={cn(
          'flex w-full items-center gap-3.5 rounded-xl bg-background-elevated p-4 text-left shadow-minimal hover:bg-muted',
          isSelected && 'ring-2 ring-accent/50',
        )}
      >
        <Terminal className="size-5 shrink-0" />
        <span className="min-w-0 flex-1">
          <span className="block font-medium">{t('onboarding.apiSetup.orvanCodeName')}</span>
          <span className="block text-sm text-muted-foreground">
            {t('onboarding.apiSetup.orvanCodeDetail')}
          </span>
        </span>
        {isSelected && <CircleCheck className="size-5 shrink-0 text-accent-text" />}
      </button>
    </StepFormLayout>
  )
}
