/*
 * Wraps CredentialForm for a request made within a session, adding a heading with the source's
 * name and, if there is one, its description. An answer from the form passes through useAnswer,
 * which is given `onResponse`.
 */
import type { CredentialRequest } from '@lumet/shared/protocol/session-events'
import type { CredentialResponse } from '@lumet/shared/protocol/session-requests'
import { KeyRound } from 'lucide-react'
import { useId } from 'react'
import { useTranslation } from 'react-i18next'
import { CredentialForm } from './CredentialForm'
import { useAnswer } from './use-answer'

export interface CredentialRequestCardProps {
  request: CredentialRequest
  /**
   * The answer's `type` is fixed here, which is why the card sets it once more on what the form
   * hands over.
   */
  onResponse: (response: CredentialResponse & { type: 'credential' }) => unknown
}

/** Takes the credentials of a source in the composer's place. */
export function CredentialRequestCard({ request, onResponse }: CredentialRequestCardProps) {
  const { t } = useTranslation()
  // `isSending` goes down to the form, which locks its fields and buttons for as long as it is
  // true.
  const { isSending, answer } = useAnswer(onResponse)
  const { sourceName, description } = request
  return (
    <CredentialForm
      // The card that is measured has fields of its own.
      requestId={useId()}
      prompt={request}
      isSending={isSending}
      sessionId={request.sessionId}
      onAnswer={(response) => void answer({ ...response, type: 'credential' })}
      className="flex-1 text-sm"
    >
      <h2 className="flex items-center gap-2 font-medium">
        <KeyRound className="size-4 shrink-0 text-muted-foreground" />
        <span className="min-w-0 wrap-anywhere">
          {t('credentials.required')}
          <span className="font-normal text-muted-foreground"> ({sourceName})</span>
        </span>
      </h2>
      {description && <p className="mt-1 wrap-anywhere text-muted-foreground">{description}</p>}
    </CredentialForm>
  )
}
