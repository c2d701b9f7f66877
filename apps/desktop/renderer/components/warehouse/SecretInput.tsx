/*
 * Draws a text field for a secret, with a button that switches between hidden and readable text.
 * The value belongs to the caller; only whether it is shown is kept here.
 */
import { Input } from '@lumet/ui/controls/Input'
import { Eye, EyeOff } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'

interface SecretInputProps {
  id: string
  value: string
  onChange: (text: string) => void
  placeholder?: string
  /** Begins with the cursor here, where the next text takes the place of the old one. */
  isToReplace?: boolean
}

/** Hides what is typed, until its eye is pressed. */
export function SecretInput({ id, value, onChange, placeholder, isToReplace }: SecretInputProps) {
  const { t } = useTranslation()
  // Starts hidden at each mount, and is never stored.
  const [isShown, setIsShown] = useState(false)
  // The icon shows the present state, an open eye for readable text, while the button's label
  // names what a press will do.
  const Icon = isShown ? Eye : EyeOff
  // `new-password` asks the browser not to fill in a saved password. With `isToReplace` the text
  // is selected at every focus, not just the first, so a later return to the field also replaces
  // it all.
  return (
    <div className="relative">
      <Input
        id={id}
        type={isShown ? 'text' : 'password'}
        value={value}
        placeholder={placeholder}
        autoComplete="new-password"
        autoFocus={isToReplace}
        onFocus={isToReplace ? (event) => event.target.select() : undefined}
        className="pr-9 font-mono"
        onChange={(event) => onChange(event.target.value)}
      />
      <button
        type="button"
        aria-label={t(isShown ? 'common.hide' : 'common.show')}
        aria-pressed={isShown}
        onClick={() => setIsShown(!isShown)}
        className="absolute inset-y-0 right-0 grid w-8 place-items-center rounded-md text-muted-foreground hover:text-foreground"
      >
        <Icon className="size-4" />
      </button>
    </div>
  )
}
