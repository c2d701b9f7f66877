/*
 * Chooses the view for the current step of the setup. The state and the handlers come from
 * `useOnboarding`, and what the user does in a step goes back to them, so the steps don't know of
 * one another. The Git Bash step draws on `gitBash`, which has an error message of its own beside
 * that of the setup.
 */
import { CompletionStep } from './CompletionStep'
import { CredentialsStep } from './CredentialsStep'
import { FirstScreen } from './FirstScreen'
import { GitBashWarning } from './GitBashWarning'
import { ProviderSelectStep } from './ProviderSelectStep'
import { useOnboarding, type OnboardingOptions } from './use-onboarding'
import { WelcomeStep } from './WelcomeStep'

/** The first start: a newcomer connects a model, or leaves it for later. */
export function OnboardingWizard(options: OnboardingOptions) {
  const onboarding = useOnboarding(options)
  const { gitBash } = onboarding
  const { step, completionStatus, errorMessage } = onboarding.state
  // Saving is told by the status and not by the step, so the spinner can show while `credentials`
  // is still the current step. The form is then hidden by CSS and stays mounted, since unmounting
  // it would lose its state.
  const isSaving = completionStatus === 'saving'
  return (
    <FirstScreen>
      {step === 'welcome' && (
        <WelcomeStep
          isExistingUser={options.isExistingUser}
          isLoading={gitBash.isChecking}
          onContinue={onboarding.handleContinue}
        />
      )}
      {step === 'git-bash' && (
        <GitBashWarning
          path={gitBash.status?.path ?? undefined}
          isRechecking={gitBash.isRechecking}
          errorMessage={gitBash.errorMessage}
          onBrowse={gitBash.handleBrowseGitBash}
          onUsePath={(path) => void gitBash.handleUseGitBashPath(path)}
          onRecheck={() => void gitBash.handleRecheckGitBash()}
          onBack={onboarding.handleBack}
          onClearError={gitBash.handleClearError}
        />
      )}
      {step === 'provider-select' && (
        <ProviderSelectStep
          onSelect={onboarding.handleSelectProvider}
          onSkip={() => void onboarding.handleSkipSetup()}
        />
      )}
      {step === 'credentials' && (
        // It is there again, with what was typed, when the setup fails.
        <div className={isSaving ? 'hidden' : 'contents'}>
          <CredentialsStep
            errorMessage={errorMessage}
            onSubmit={onboarding.handleSubmitCredential}
            onBack={onboarding.handleBack}
          />
        </div>
      )}
      {(isSaving || step === 'complete') && (
        <CompletionStep status={completionStatus} onFinish={onboarding.handleFinish} />
      )}
    </FirstScreen>
  )
}
