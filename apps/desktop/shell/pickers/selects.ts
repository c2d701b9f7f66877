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
}
