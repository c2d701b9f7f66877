/*
 * Greets the user and offers a single button to go on. It holds no state: the parent says who the
 * user is and whether a check is under way, and hears of the click.
 */
import { Button } from '@lumet/ui/controls/Button'
import { Spinner } from '@lumet/ui/controls/Spinner'
import { useTranslation } from 'react-i18next'
import { RozavUvorarSymbol } from '@/components/icons/RozavUvorarSymbol'
import { StepFormLayout } from './StepFormLayout'

export interface WelcomeStepProps {
  onContinue: () => void
  /** Somebody who knows an earlier version. */
  isExistingUser?: boolean
  /**
   * While true, the button is disabled and shows the checking text, so a second click cannot call
   * onContinue.
   */
  isLoading?: boolean
}

export function WelcomeStep({ onContinue, isExistingUser = false, isLoading = false }: WelcomeStepProps) {
  const { t } = useTranslation()
  // Taken apart by position, so both lists must keep the order title, description, button label.
  const [title, description, go] = isExistingUser
    ? [
        'onboarding.welcome.updateTitle',
        'onboarding.welcome.updateDescription',
        'onboarding.welcome.continue',
      ]
    : ['onboarding.welcome.title', 'onboarding.welcome.description', 'onboarding.welcome.getStarted']
  return (
    <StepFormLayout
      icon={<RozavUvorarSymbol />}
      title={t(title)}
      description={t(description)}
      actions={
        <Button size="lg" className="w-full" disabled={isLoading} onClick={onContinue}>
          {isLoading && <Spinner />}
          {t(isLoading ? 'common.checking' : go)}
        </Button>
      }
    />
  )
}
