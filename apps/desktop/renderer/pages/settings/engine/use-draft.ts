import { useStableCallbacks } from '@lumet/ui/lib/use-stable-callbacks'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'

/** A form whose errors stand beside their fields once the user has tried to save. */
export function useDraft<Draft extends object>(
  start: Draft,
  validate: (draft: Draft) => Partial<Record<keyof Draft, string>>,
  onChange: (draft: Draft) => void,
) {
  const { t } = useTranslation()
  const [draft, setDraft] = useState(start)
  const [isChecked, setChecked] = useState(false)
  const { tell } = useStableCallbacks({ tell: onChange })
  useEffect(() => tell(draft), [tell, draft])
  const errors = validate(draft)
  return {
    draft,
    set: (fields: Partial<Draft>) => setDraft((draft) => ({ ...draft, ...fields })),
    /** For a text field: its value, its error, and what takes its changes. */
    field: <Key extends keyof Draft>(key: Key) => {
      const error: string | undefined = errors[key]
      return {
        value: draft[key] as string,
        onChange: (text: string) => setDraft((draft) => ({ ...draft, [key]: text })),
        error: isChecked && error ? t(error) : undefined,
      }
    },
    /** Whether it may be sent. */
    check(this: void): boolean {
      setChecked(true)
      return !Object.values(errors).some(Boolean)
    },
  }
}
