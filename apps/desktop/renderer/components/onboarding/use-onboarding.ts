import { ORVAN_CODE_CONNECTION_SLUG } from '@lumet/shared/config/connections/connection-choice'
import { useEffect, useState } from 'react'

export type OnboardingStep = 'provider-select' | 'credentials' | 'complete'

export interface OnboardingState {
  step: OnboardingStep
  isValidating: boolean
  errorMessage?: string
}

/** Leads a newcomer to a connected model. It never sees a key: the form that asks for it sends it to the server. */
export function useOnboarding({ onComplete }: { onComplete: () => void }) {
  const [state, setState] = useState<OnboardingState>({ step: 'provider-select', isValidating: false })

  useEffect(() => {
    // On Windows the server looks for the agent's shell, and keeps what it finds.
    window.desktopApi.checkGitBash().catch(() => {})
  }, [])

  return {
    state,
    handleSelectProvider: () => setState({ step: 'credentials', isValidating: false }),
    handleBack: () => setState({ step: 'provider-select', isValidating: false }),
    /** The engine has a provider; now the app must be able to work with the engine. */
    handleSubmitCredential: async () => {
      setState({ step: 'credentials', isValidating: true })
      const errorMessage = await setUpEngineConnection()
      setState({ step: errorMessage ? 'credentials' : 'complete', isValidating: false, errorMessage })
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
