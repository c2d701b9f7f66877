import { CompletionStep } from './CompletionStep'
import { CredentialsStep } from './CredentialsStep'
import { FirstScreen } from './FirstScreen'
import { ProviderSelectStep } from './ProviderSelectStep'
import { useOnboarding } from './use-onboarding'

/** The first start: a newcomer connects a model, or leaves it for later. */
export function OnboardingWizard({ onComplete }: { onComplete: () => void }) {
  const onboarding = useOnboarding({ onComplete })
  const { step, isValidating, errorMessage } = onboarding.state
  return (
    <FirstScreen>
      {step === 'provider-select' && (
        <ProviderSelectStep
          onSelect={onboarding.handleSelectProvider}
          onSkip={() => void onboarding.handleSkipSetup()}
        />
      )}
      {step === 'credentials' && (
        <CredentialsStep
          isValidating={isValidating}
          errorMessage={errorMessage}
          onSubmit={onboarding.handleSubmitCredential}
          onBack={onboarding.handleBack}
        />
      )}
      {step === 'complete' && <CompletionStep onFinish={onboarding.handleFinish} />}
    </FirstScreen>
  )
}
