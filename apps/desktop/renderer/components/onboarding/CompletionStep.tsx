/*
 * Shows the end of the setup: a spinner while it is being saved, and afterwards a closing message
 * whose button calls `onFinish`.
 */
import { Button } from '@lumet/ui/controls/Button'
import { Spinner } from '@lumet/ui/controls/Spinner'
import { useTranslation } from 'react-i18next'
import { RozavUvorarSymbol } from '@/components/icons/RozavUvorarSymbol'
import { StepFormLayout } from './StepFormLayout'
import type { CompletionStatus } from './use-onboarding'

export interface CompletionStepProps {
  status: CompletionStatus
  onFinish: () => void
}

export function CompletionStep({ status, onFinish }: CompletionStepProps) {
  const { t } = useTranslation()
  // This view has no actions, so nobody can finish before the saving is over. Any other status
  // falls through to the closing message, so the caller has to decide when the step is shown.
  if (status === 'saving') {
    return (
      <StepFormLayout
        icon={<Spinner className="size-6" />}
        title={t('onboarding.completion.settingUp')}
        description={t('onboarding.completion.savingConfig')}
      />
    )
  }
  return (
    <StepFormLayout
      icon={<RozavUvorarSymbol />}
      title={t('onboarding.completion.allSet')}
      description={t('onboarding.completion.startChat')}
      actions={
        <Button size="lg" autoFocus className="min-w-40" onClick={onFinish}>
          {t('onboarding.welcome.getStarted')}
        </Button>
      }
    />
  )
}
