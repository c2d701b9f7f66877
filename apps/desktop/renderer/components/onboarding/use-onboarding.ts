import { ORVAN_CODE_CONNECTION_SLUG } from '@lumet/shared/config/connections/connection-choice'
import { useState } from 'react'
import { useGitBash } from './use-git-bash'

export type OnboardingStep = 'welcome' | 'git-bash' | 'provider-select' | 'credentials' | 'complete'

/** Whether the app is still storing what the user has set up. */
export type CompletionStatus = 'saving' | 'complete'

export interface OnboardingState {
  step: OnboardingStep
  completionStatus: CompletionStatus
  errorMessage?: string
}

export interface OnboardingOptions {
  onComplete: () => void
  initialStep?: OnboardingStep
  /** Somebody who knows an earlier version. */
  isExistingUser?: boolean
  /** Leaves the setup by its back button. */
  onDismiss?: () => void
}

/** Leads a newcomer to a connected model. It never sees a key: the form that asks for it sends it to the server. */
export function useOnboarding({ onComplete, initialStep = 'provider-select', onDismiss }: OnboardingOptions) {
  const [state, setState] = useState<OnboardingState>({ step: initialStep, completionStatus: 'complete' })
  const chooseProvider = () => setState({ step: 'provider-select', completionStatus: 'complete' })
  const gitBash = useGitBash({ onFound: chooseProvider })

  return {
    state,
    gitBash,
    handleContinue: chooseProvider,
    handleSelectProvider: () => setState({ step: 'credentials', completionStatus: 'complete' }),
    handleBack: () => {
      if (onDismiss && (state.step === initialStep || state.step !== 'credentials')) onDismiss()
      else if (state.step === 'credentials') chooseProvider()
    },
    /** The engine has a provider; now the app must be able to work with the engine. */
    handleSubmitCredential: async () => {
      setState({ step: 'credentials', completionStatus: 'saving' })
      const errorMessage = await setUpEngineConnection()
      setState({
        step: errorMessage ? 'credentials' : 'complete',
        completionStatus: 'complete',
        errorMessage,
      })
    },
    handleSkipSetup: async () => {
      await window.desktopApi.deferSetup().catch(() => {})
      onComplete()
    },
    handleFinish: onComplete,
  }
}

/** Gives what went wrong. */
async function setUpEngineConnection(): Promise<string | undefined> {
  const { desktopApi } = window
  try {
    const test = await desktopApi.testLlmConnectionSetup({ provider: 'orvan', apiKey: '' })
    if (!test.success) return test.error ?? 'Orvan Code connection test failed'
    const saved = await desktopApi.setupLlmConnection({ slug: ORVAN_CODE_CONNECTION_SLUG })
    return saved.success ? undefined : (saved.error ?? 'Failed to save Orvan Code configuration')
  } catch (error) {
    return (error as Error).message || 'Orvan Code validation failed'
  }
}
