/*
 * Sets the shared provider form into the onboarding layout, with a way back as its leading action
 * and the setup's error beneath it.
 */
import { Button } from '@lumet/ui/controls/Button'
import { useTranslation } from 'react-i18next'
import { ErrorBox } from '@/components/provider-connect/ErrorBox'
import { ProviderConnectForm } from '@/components/provider-connect/ProviderConnectForm'
import { StepFormLayout } from './StepFormLayout'

interface CredentialsStepProps {
  /**
   * Belongs to the setup that follows the form; without a text there is no box.
   */
  errorMessage?: string
  /**
   * Goes to the form as its `onConnected`, so this step has no submit button of its own.
   */
  onSubmit: () => Promise<void>
  onBack: () => void
}

export function CredentialsStep({ errorMessage, onSubmit, onBack }: CredentialsStepProps) {
  const { t } = useTranslation()
  return (
    <StepFormLayout>
      <h1 className="sr-only">{t('providerConnect.title')}</h1>
      <div className="flex flex-col gap-4">
        <ProviderConnectForm
          showHeader={false}
          onConnected={onSubmit}
          renderLeadingAction={() => (
            <Button type="button" variant="ghost" onClick={onBack}>
              {t('common.back')}
            </Button>
          )}
        />
        {errorMessage && <ErrorBox text={errorMessage} />}
      </div>
    </StepFormLayout>
  )
}
