/*
 * Builds the form from the prompt: getCredentialFields says which inputs to draw, and
 * readCredentials turns their texts back into an answer. No text is kept in React state; the
 * inputs hold it, and state knows just whether the form is complete and whether secrets are shown.
 * Each input event reads the form to update completeness, and submitting reads it once more and
 * hands the result to `onAnswer`. Cancelling, by button or by Escape in a field, goes through the
 * same callback.
 */
import type { CredentialPrompt } from '@lumet/shared/protocol/session-events'
import type { CredentialResponse } from '@lumet/shared/protocol/session-requests'
import { Button } from '@lumet/ui/controls/Button'
import { Input } from '@lumet/ui/controls/Input'
import { Label } from '@lumet/ui/controls/Label'
import { Spinner } from '@lumet/ui/controls/Spinner'
import { cn } from '@lumet/ui/lib/cn'
import { Eye, EyeOff, KeyRound, Lock, User } from 'lucide-react'
import { useRef, useState, type KeyboardEvent, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { getCredentialFields, nameSites, readCredentials, type CredentialField } from './credential-input'
import { RequestActions } from './RequestActions'

export interface CredentialFormProps {
  /**
   * Becomes part of the inputs' ids, which the labels point to, so two forms on one page need
   * different values.
   */
  requestId: string
  prompt: CredentialPrompt
  /**
   * While true, both the fields and the buttons are disabled.
   */
  isSending: boolean
  /**
   * Gets the filled-in answer as well as the cancellation, told apart by `cancelled`.
   */
  onAnswer: (answer: CredentialResponse) => void
  /** Of a form that covers the composer. */
  sessionId?: string
  /** What stands above the fields. */
  children: ReactNode
  className?: string
}

/** Takes the credentials of a source. What is typed stays in the fields, and is read only to be sent. */
export function CredentialForm(props: CredentialFormProps) {
  const { requestId, prompt, isSending, onAnswer, sessionId, children, className } = props
  const { t } = useTranslation()
  const form = useRef<HTMLFormElement>(null)
  // The texts are matched to fields by position alone, in document order: with `basic` the first
  // is the user name and the second the password. An `input` placed in `children` would shift them
  // all. The ref is set by then, because only handlers of the mounted form call this.
  const readForm = () =>
    readCredentials(
      prompt,
      Array.from(form.current!.querySelectorAll('input'), ({ value }) => value),
    )
  const fields = getCredentialFields(prompt)
  // Empty when the prompt names no address, and then the line about it is left out.
  const site = nameSites(prompt)
  // A prompt with an empty list of header names has no fields, so no input event would ever enable
  // the save button.
  const [isComplete, setIsComplete] = useState(fields.length === 0)
  // Shared by all fields: revealing one secret reveals the others, too.
  const [isShown, setIsShown] = useState(false)
  const cancel = () => onAnswer({ type: 'credential', cancelled: true })
  const handleKeyDown = ({ key, nativeEvent }: KeyboardEvent) => {
    // Escape during composition belongs to the input method, which drops its suggestion; it must
    // not throw away the whole form.
    if (key === 'Escape' && !nativeEvent.isComposing) cancel()
  }
  return (
    <form
      ref={form}
      // Password managers find the source's entry by its address; nothing is ever sent there.
      action={prompt.sourceUrl}
      method="post"
      className={cn('flex min-h-0 flex-col', className)}
      onInput={() => setIsComplete(readForm() !== undefined)}
      onSubmit={(event) => {
        // Without this the browser would post the secrets to `action` and leave the page.
        event.preventDefault()
        // `isComplete` is as old as the last input event, so the texts are read again, and nothing
        // is sent if something is missing.
        const answer = readForm()
        if (answer) onAnswer(answer)
      }}
    >
      <div className="min-h-0 flex-1 overflow-y-auto px-4 pt-3.5 pb-4">
        {children}
        {site && (
          // Names and words are the agent's or the source's own: only the address says who gets the secret.
          <p className="mt-1 text-xs wrap-anywhere">{t('credentials.goesTo', { site })}</p>
        )}
        <fieldset disabled={isSending} className="mt-3 grid gap-3" onKeyDown={handleKeyDown}>
          {fields.map((field, i) => (
            <SecretField
              key={i}
              id={`auth-${field.kind}-${requestId}${field.kind === 'header' ? `-${i}` : ''}`}
              field={field}
              isFirst={i === 0}
              isShown={isShown}
              onShownChange={setIsShown}
            />
          ))}
        </fieldset>
        {prompt.hint && <p className="mt-2.5 text-xs wrap-anywhere text-muted-foreground">{prompt.hint}</p>}
      </div>
      <RequestActions sessionId={sessionId} disabled={isSending}>
        <Button size="sm" disabled={!isComplete}>
          {isSending && <Spinner />}
          {t(isSending ? 'common.saving' : 'common.save')}
        </Button>
        <Button type="button" size="sm" variant="ghost" onClick={cancel}>
          {t('common.cancel')}
        </Button>
        <p className="ml-auto text-xs text-muted-foreground">{t('credentials.encrypted')}</p>
      </RequestActions>
    </form>
  )
}

const ICONS = { username: User, password: Lock, header: KeyRound, value: KeyRound }

interface SecretFieldProps {
  id: string
  field: CredentialField
  isFirst: boolean
  isShown: boolean
  onShownChange: (isShown: boolean) => void
}

/**
 * Passes no value to its input, so what is typed survives when `type` switches between password
 * and text. The switch itself belongs to the form.
 */
function SecretField({ id, field, isFirst, isShown, onShownChange }: SecretFieldProps) {
  const { t } = useTranslation()
  const { kind, name, label, headerName, placeholder, autoComplete } = field
  const Icon = ICONS[kind]
  // The icon shows what a press will do, not the present state.
  const Eyes = isShown ? EyeOff : Eye
  // A user name is readable from the start and has no button to reveal it.
  const isSecret = kind !== 'username'
  return (
    <div>
      <Label htmlFor={id} className="text-xs">
        {label}
        {headerName && <span className="font-normal text-muted-foreground"> ({headerName})</span>}
      </Label>
      <div className="relative mt-1">
        <Icon className="pointer-events-none absolute top-2 left-2.5 size-4 text-faint-foreground" />
        <Input
          id={id}
          name={name}
          type={isSecret && !isShown ? 'password' : 'text'}
          placeholder={placeholder}
          autoComplete={autoComplete}
          autoFocus={isFirst}
          spellCheck={false}
          className={cn('pl-8.5', isSecret && 'pr-9')}
        />
        {isSecret && (
          <button
            type="button"
            tabIndex={-1}
            aria-label={t(isShown ? 'common.hideValue' : 'common.showValue')}
            onClick={() => onShownChange(!isShown)}
            className="absolute inset-y-0 right-0 grid w-9 place-items-center text-muted-foreground hover:text-foreground"
          >
            <Eyes className="size-4" />
          </button>
        )}
      </div>
    </div>
  )
}
