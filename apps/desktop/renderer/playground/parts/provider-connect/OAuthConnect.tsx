/*
 * Asks for an authorization code while the owner waits for one, and otherwise shows at most an
 * error. The owner keeps the state of the sign-in and passes it in; only the typed text lives
 * here.
 */
import { Input } from '@lumet/ui/controls/Input'
import { Label } from '@lumet/ui/controls/Label'
import { cn } from '@lumet/ui/lib/cn'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'

export interface OAuthConnectProps {
  status: 'idle' | 'validating' | 'success' | 'error'
  errorMessage?: string
  isWaitingForCode?: boolean
  onSubmitAuthCode?: (code: string) => void
  /**
   * The form draws no button of its own, so a button elsewhere can submit it by naming this id in
   * its `form` attribute.
   */
  formId?: string
}

/** Takes the code that a sign-in page in the browser shows. */
export function OAuthConnect({
  status,
  errorMessage,
  isWaitingForCode,
  onSubmitAuthCode,
  formId = 'auth-code-form',
}: OAuthConnectProps) {
  const { t } = useTranslation()
  const [code, setCode] = useState('')
  // An error status without a message shows nothing. The text is centred only where it stands
  // alone, without the form.
  const error = status === 'error' && errorMessage && (
    <p role="alert" className={cn('text-sm text-destructive-text', !isWaitingForCode && 'text-center')}>
      {errorMessage}
    </p>
  )
  if (!isWaitingForCode) return error || null
  return (
    <form
      id={formId}
      className="flex flex-col gap-1.5"
      onSubmit={(event) => {
        event.preventDefault()
        // Blank input is dropped without a message, and ` abc ` goes out as `abc`.
        if (code.trim()) onSubmitAuthCode?.(code.trim())
      }}
    >
      <Label htmlFor="auth-code">{t('apiSetup.authorizationCode')}</Label>
      <Input
        id="auth-code"
        autoFocus
        value={code}
        placeholder={t('apiSetup.pasteAuthCode')}
        disabled={status === 'validating'}
        onChange={({ target }) => setCode(target.value)}
        className="font-mono"
      />
      {error}
    </form>
  )
}
