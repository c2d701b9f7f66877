/*
 * Shows a notice in a form without visible fields, which a button elsewhere can send by naming
 * `formId`. The caller does the work in `onSubmit` and passes the outcome back as `status`.
 */
import { Terminal } from 'lucide-react'
import { useTranslation } from 'react-i18next'

export type ApiKeyStatus = 'idle' | 'validating' | 'success' | 'error'

export interface ApiKeyInputProps {
  status: ApiKeyStatus
  /**
   * Shown only while `status` is 'error'.
   */
  errorMessage?: string
  /** The key is always empty: the engine keeps its own. */
  onSubmit: (data: { apiKey: string }) => void
  /** Lets a button elsewhere send the form. */
  formId?: string
  /**
   * Affects the hidden button alone; a button elsewhere has to be disabled by its owner.
   */
  disabled?: boolean
}

export function ApiKeyInput({
  status,
  errorMessage,
  onSubmit,
  formId = 'api-key-form',
  disabled,
}: ApiKeyInputProps) {
  const { t } = useTranslation()
  return (
    <form
      id={formId}
      onSubmit={(event) => {
        // Otherwise the browser would send the form itself and load a page.
        event.preventDefault()
        onSubmit({ apiKey: '' })
      }}
    >
      <p className="flex items-center gap-2.5 rounded-lg bg-muted px-3.5 py-3 text-sm">
        <Terminal className="size-4 shrink-0 text-muted-foreground" />
        {t('apiSetup.localAuthNotice')}
      </p>
      {status === 'error' && errorMessage && (
        <p role="alert" className="mt-2 text-sm text-destructive-text">
          {errorMessage}
        </p>
      )}
      <button type="submit" hidden disabled={disabled || status === 'validating'} />
    </form>
  )
}
