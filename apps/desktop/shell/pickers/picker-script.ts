import { offerCalendar } from './calendar'
import { offerColours } from './colours'
import { createPicker } from './picker'
import { drawSelects } from './selects'
import { offerSuggestions } from './suggestions'

/** Their source runs in the pages: each function uses nothing from outside itself. */
export const DRAW_PICKERS = `{
  const picker = (${String(createPicker)})()
  for (const offer of [${[drawSelects, offerSuggestions, offerColours, offerCalendar].map(String).join()}]) offer(picker)
}`

/** In the page's own world, whose scripts may ask for a picker, too. */
export const PASS_ON_PICKERS = `for (const { prototype } of [HTMLInputElement, HTMLSelectElement]) {
  prototype.showPicker = new Proxy(prototype.showPicker, {
    apply(show, field, values) {
      const isDrawn = field.type !== 'file' && navigator.userActivation.isActive
      if (isDrawn) field.dispatchEvent(new Event('pane-picker', { bubbles: true, composed: true }))
      if (!isDrawn || field instanceof HTMLSelectElement) return Reflect.apply(show, field, values)
    }
  })
}`
