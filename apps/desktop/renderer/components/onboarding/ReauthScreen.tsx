/*
 * Asks a user whose login has expired to log in again, or to reset the app. `logIn` follows the
 * attempt through two states: one disables both buttons while it runs, the other holds the message
 * of a failure. Logging in and resetting themselves are left to the caller.
 */
import { Button } from '@lumet/ui/controls/Button'
import { Spinner } from '@lumet/ui/controls/Spinner'
import { CircleAlert, RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { ErrorBox } from '@/components/provider-connect/ErrorBox'
import { FirstScreen } from './FirstScreen'
import { StepFormLayout } from './StepFormLayout'

export interface ReauthScreenProps {
  /** Whoever shows the screen replaces it once this is done. */
  onLogin: () => Promise<void>
  /** Asks before it resets anything. */
  onReset: () => void
}

export function ReauthScreen({ onLogin, onReset }: ReauthScreenProps) {
  const { t } = useTranslation()
  const [isLoggingIn, setIsLoggingIn] = useState(false)
  const [error, setError] = useState<string | null>(null)

  async function logIn(): Promise<void> {
    setIsLoggingIn(true)
    // Takes away the message of the former attempt, which would otherwise stand beside the
    // spinner.
    setError(null)
    try {
      await onLogin()
    } catch (error) {
      // An error with an empty message gets a text of its own, since an empty string would show no
      // box. Within this block `error` is the caught one, not the state.
      setError((error as Error).message || 'Login failed')
      // Stands only in the failure branch: after a success the buttons stay disabled until the
      // screen is replaced, so that no second login or reset begins meanwhile.
      setIsLoggingIn(false)
    }
  }

  return (
    <FirstScreen>
      <StepFormLayout
        icon={
          <span className="grid size-16 place-items-center rounded-full bg-info/10 text-info-text">
            <CircleAlert className="size-8" />
          </span>
        }
        title={t('onboarding.reauth.title')}
        description={
          <>
            <p>{t('onboarding.reauth.expired')}</p>
            <p>{t('onboarding.reauth.loginAgain')}</p>
            <p className="mt-2 text-xs">{t('onboarding.reauth.preserved')}</p>
          </>
        }
        actions={
          <div className="flex flex-col items-center gap-2">
            <Button size="lg" disabled={isLoggingIn} onClick={() => void logIn()}>
              {isLoggingIn ? <Spinner /> : <RefreshCw />}
              {t(isLoggingIn ? 'onboarding.reauth.loggingIn' : 'onboarding.reauth.loginWithLumet')}
            </Button>
            <Button variant="ghost" size="sm" disabled={isLoggingIn} onClick={onReset}>
              {t('onboarding.reauth.resetApp')}
            </Button>
          </div>
        }
      >
        {error && <ErrorBox text={error} />}
      </StepFormLayout>
    </FirstScreen>
  )
}
