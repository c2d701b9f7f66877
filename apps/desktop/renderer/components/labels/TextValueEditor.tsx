/*
 * Edits a number or string value in a text field. The typed text stays local until Enter, blur or
 * a click outside calls store, which passes it on trimmed if it fits the type.
 */
import { validateLabelValue } from '@lumet/shared/labels/label-entry'
import { Input } from '@lumet/ui/controls/Input'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { ValueEditorFrame, type ValueEditorProps } from './ValueEditorFrame'

interface TextValueEditorProps extends ValueEditorProps {
  valueType: 'number' | 'string'
}

/** What is no number is not stored, and leaves the value as it was. */
export function TextValueEditor({ valueType, ...editor }: TextValueEditorProps) {
  const { t } = useTranslation()
  const { value, onValueChange, close } = editor
  const [text, setText] = useState(value)
  const wanted = text.trim()
  // Blank text is valid for both types and clears the value.
  const isValid = !wanted || validateLabelValue(wanted, valueType)
  const store = () => {
    // Opening and leaving without typing changes nothing. " Spring sale " is stored as "Spring
    // sale".
    if (isValid && text !== value) onValueChange(wanted || undefined)
  }
  return (
    <ValueEditorFrame {...editor} onLeave={store}>
      <Input
        autoFocus
        value={text}
        inputMode={valueType === 'number' ? 'decimal' : undefined}
        placeholder={t(`labelValue.${valueType}`)}
        aria-label={t(`labelValue.${valueType}`)}
        aria-invalid={!isValid || undefined}
        onChange={(event) => setText(event.target.value)}
        onBlur={store}
        onKeyDown={(event) => {
          if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
          event.preventDefault()
          // The editor stays open, so that the text can be corrected.
          if (!isValid) return
          store()
          close()
        }}
      />
    </ValueEditorFrame>
  )
}
