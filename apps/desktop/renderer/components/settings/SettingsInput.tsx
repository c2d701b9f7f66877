/*
 * Offers text fields for settings in two layouts: with the title above, or in a row with the title
 * at the left. All are controlled: the value comes from the caller, and each change goes back as
 * plain text instead of an event. One generated id ties title, field and error together. Passwords
 * and secrets share a masked input, whose only state is whether the value is revealed.
 */
import { Input } from '@lumet/ui/controls/Input'
import { cn } from '@lumet/ui/lib/cn'
import { Eye, EyeOff } from 'lucide-react'
import { useId, useState, type ComponentProps, type KeyboardEvent, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { errorProps, FieldError, SETTINGS_INPUT, SettingsField } from './SettingsField'
import { SettingsRowLabel, settingsRowClass } from './SettingsRow'

type InputType = 'text' | 'password' | 'email' | 'url'

export interface SettingsInputProps {
  label?: string
  description?: string
  value: string
  onChange: (value: string) => void
  placeholder?: string
  /** A password can be revealed. */
  type?: InputType
  disabled?: boolean
  /**
   * An empty string counts as no error: neither the message nor the invalid mark is drawn.
   */
  error?: string
  /** To the right of the field. */
  action?: ReactNode
  /**
   * Left out, it means false for the fields with a title above, but true for SettingsInputRow.
   */
  inCard?: boolean
  onBlur?: () => void
  onKeyDown?: (event: KeyboardEvent<HTMLInputElement>) => void
  className?: string
}

export function SettingsInput({
  label,
  description,
  value,
  onChange,
  placeholder,
  type = 'text',
  disabled,
  error,
  action,
  inCard,
  onBlur,
  onKeyDown,
  className,
}: SettingsInputProps) {
  // Used three times: the title points to the field by it, the field carries it, and the error's
  // own id is made from it with "-error" at the end, to which aria-describedby refers.
  const id = useId()
  // Shared by both kinds of input below, so that a password field behaves like the others apart
  // from its masking.
  const field = {
    id,
    value,
    placeholder,
    disabled,
    onBlur,
    onKeyDown,
    onChange: (event: { target: { value: string } }) => onChange(event.target.value),
    ...errorProps(id, error),
  }
  return (
    <SettingsField {...{ id, label, description, error, inCard, className }}>
      <div className="flex items-center gap-2">
        {type === 'password' ? (
          <MaskedInput {...field} showKey="common.showPassword" hideKey="common.hidePassword" />
        ) : (
          <Input {...field} type={type} className={SETTINGS_INPUT} />
        )}
        {action}
      </div>
    </SettingsField>
  )
}

/**
 * Without a type, since the field is always masked, and without the extras that this field does
 * not pass on.
 */
export type SettingsSecretInputProps = Omit<SettingsInputProps, 'type' | 'action' | 'onKeyDown'>

/** A field for a key or a token, masked until it is revealed. */
export function SettingsSecretInput({
  label,
  description,
  value,
  onChange,
  placeholder,
  disabled,
  error,
  inCard,
  onBlur,
  className,
}: SettingsSecretInputProps) {
  // Also gives the general placeholder, which stands in only when none was passed; an empty string
  // is kept.
  const { t } = useTranslation()
  const id = useId()
  return (
    <SettingsField {...{ id, label, description, error, inCard, className }}>
      <MaskedInput
        id={id}
        value={value}
        placeholder={placeholder ?? t('common.enterValue')}
        disabled={disabled}
        onBlur={onBlur}
        onChange={(event) => onChange(event.target.value)}
        showKey="common.showValue"
        hideKey="common.hideValue"
        {...errorProps(id, error)}
      />
    </SettingsField>
  )
}

/**
 * The caller's props are spread first, so the type, autoComplete and className set here win over
 * any passed in. The button is kept out of the tab order, so Tab goes from the field straight to
 * the next control.
 */
function MaskedInput({
  showKey,
  hideKey,
  ...props
}: ComponentProps<'input'> & { showKey: string; hideKey: string }) {
  const { t } = useTranslation()
  // Kept per mounted field: each starts masked, and is masked again when it is mounted anew.
  const [isRevealed, setRevealed] = useState(false)
  return (
    <div className="relative w-full min-w-0">
      <Input
        {...props}
        type={isRevealed ? 'text' : 'password'}
        autoComplete="off"
        className={cn(SETTINGS_INPUT, 'pr-9')}
      />
      <button
        type="button"
        tabIndex={-1}
        disabled={props.disabled}
        aria-label={t(isRevealed ? hideKey : showKey)}
        onClick={() => setRevealed(!isRevealed)}
        className="absolute inset-y-0 right-0 grid w-9 place-items-center text-muted-foreground hover:text-foreground disabled:opacity-50"
      >
        {isRevealed ? <EyeOff className="size-4" /> : <Eye className="size-4" />}
      </button>
    </div>
  )
}

/**
 * Picks only what a row can honour. Blur and key handlers and an action beside the field are not
 * among them.
 */
export interface SettingsInputRowProps extends Pick<
  SettingsInputProps,
  | 'description'
  | 'value'
  | 'onChange'
  | 'placeholder'
  | 'type'
  | 'disabled'
  | 'error'
  | 'inCard'
  | 'className'
> {
  /**
   * Required here, though optional above: the title takes up the left side of the row.
   */
  label: string
}

/** A short field at the right of its title. */
export function SettingsInputRow({
  label,
  description,
  value,
  onChange,
  placeholder,
  type = 'text',
  disabled,
  error,
  inCard = true,
  className,
}: SettingsInputRowProps) {
  // Joins title, field and error as above. The error stands under the title here, not under the
  // field, so aria-describedby is what links the two. A password type is masked but gets no button
  // to reveal it, because the row draws the plain input.
  const id = useId()
  return (
    <div data-layout="settings-row" className={cn(settingsRowClass(inCard), className)}>
      <div className="min-w-0 flex-1">
        <SettingsRowLabel htmlFor={id} label={label} description={description} />
        {error && <FieldError id={id}>{error}</FieldError>}
      </div>
      <div data-layout="settings-control" className="flex shrink-0 items-center">
        <Input
          id={id}
          type={type}
          value={value}
          placeholder={placeholder}
          disabled={disabled}
          onChange={(event) => onChange(event.target.value)}
          className={cn(SETTINGS_INPUT, 'w-[200px]')}
          {...errorProps(id, error)}
        />
      </div>
    </div>
  )
}
