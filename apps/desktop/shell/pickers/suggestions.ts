/*
 * Shows the options of a field's list that contain its current text, built anew each time. The
 * picker's request, the down arrow and typed input all pass the same field check first. A flag
 * held between key down and key up tells typing from other input, which closes the list.
 */
import type { Picker } from './picker'

/** What a text field's `<datalist>` offers. */
export function offerSuggestions({ make, show, close, whenAsked }: Picker): void {
  const MAX_SHOWN = 200
  let isTyping = false

  const findField = (event: Event): HTMLInputElement | undefined => {
    const [field] = event.composedPath()
    const isOne = field instanceof HTMLInputElement && field.list && !field.disabled && !field.readOnly
    return isOne && /^(text|search|url|tel|email|number)$/.test(field.type) ? field : undefined
  }
  const suggest = (field: HTMLInputElement) => {
    const typed = field.value.toLowerCase()
    // The line break keeps a match from running across both texts: "bc" doesn't find value "ab"
    // with label "cd". An empty field fits every enabled option that has a value.
    const fitting = [...field.list!.options].filter(
      ({ value, label, disabled }) =>
        value && !disabled && `${value}\n${label}`.toLowerCase().includes(typed),
    )
    const rows = fitting.slice(0, MAX_SHOWN).map(({ value, label }) => {
      const row = make('div', 'padding: 0 8px; border-radius: 4px; white-space: nowrap', value)
      row.role = 'option'
      row.dataset.value = value
      if (label !== value) row.append(make('span', 'margin-left: 12px; color: #666', label))
      return row
    })
    show(field, 1, rows)
  }

  const answer = (event: Event) => {
    const field = findField(event)
    if (field) suggest(field)
  }
  whenAsked(answer)
  addEventListener(
    'keydown',
    (event) => {
      isTyping = true
      if (event.key === 'ArrowDown') answer(event)
    },
    true,
  )
  addEventListener('keyup', () => (isTyping = false), true)
  addEventListener(
    'input',
    (event) => {
      // Input events that a script dispatches are not trusted, and neither open nor close the
      // list.
      const field = event.isTrusted && findField(event)
      if (!field) return
      // What an agent writes comes whole, and then the list would only lie over the page.
      if (isTyping || event.isComposing) suggest(field)
      else close()
    },
    true,
  )
}
