import type { Picker } from './picker'

/** Makes the browser draw the list of a `<select>` into the page, also where the page gives the field a look of its own. */
export function drawSelects({ whenAsked }: Picker): void {
  const drawHere = (event: Event) => {
    const [field] = event.composedPath()
    if (!(field instanceof HTMLSelectElement)) return
    const { appearance, font, boxSizing, width, height } = getComputedStyle(field)
    if (appearance === 'base-select') return
    Object.assign(field.style, { font, boxSizing, width, height })
    field.style.setProperty('appearance', 'base-select', 'important')
  }
  whenAsked(drawHere)
  for (const type of ['mousedown', 'keydown']) addEventListener(type, drawHere, true)
  // These keys would open the list, which forgets what is marked when the user goes on to the next field.
  const step = (event: KeyboardEvent) => {
    const [field] = event.composedPath()
    const by = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    if (!by || event.altKey) return
    if (!(field instanceof HTMLSelectElement) || field.multiple || field.size > 1) return
    event.preventDefault()
    const choices = [...field.options].filter((option) => !option.matches(':disabled, [hidden]'))
    const next = choices[choices.indexOf(field.selectedOptions[0]!) + by]
    if (!next) return
    next.selected = true
    for (const type of ['input', 'change']) {
      field.dispatchEvent(new Event(type, { bubbles: true, composed: true }))
    }
  }
  addEventListener('keydown', step, true)
}
