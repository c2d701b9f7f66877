/*
 * Answers a colour field with swatches in rows of twelve and a text field beneath them; the picker
 * writes what is chosen into the colour field. The swatches are the options of the field's `list`
 * or, without any, a palette computed once.
 */
import type { Picker } from './picker'

/** For `<input type="color">`: a palette, or the colours that the page offers, and a field for any other one. */
export function offerColours({ make, show, whenAsked }: Picker): void {
  const HUES = Array.from({ length: 12 }, (_, i) => i * 30)
  const LIGHTNESSES = [0.9, 0.75, 0.6, 0.5, 0.4, 0.3, 0.2]

  // Hue is in degrees, the other two run from 0 to 1. Hue 0 with 0.85 and 0.5 has a range of
  // 0.425, so red is 0.925 or `ec`, green and blue 0.075 or `13`: `#ec1313`.
  const toCode = (hue: number, saturation: number, lightness: number) => {
    const channel = (offset: number) => {
      const place = (offset + hue / 30) % 12
      const range = saturation * Math.min(lightness, 1 - lightness)
      const share = lightness - range * Math.max(-1, Math.min(place - 3, 9 - place, 1))
      return Math.round(share * 255)
        .toString(16)
        .padStart(2, '0')
    }
    return `#${channel(0)}${channel(8)}${channel(4)}`
  }
  const palette = [
    ...HUES.map((_, i) => toCode(0, 0, 1 - i / (HUES.length - 1))),
    ...LIGHTNESSES.flatMap((lightness) => HUES.map((hue) => toCode(hue, 0.85, lightness))),
  ]

  whenAsked((event) => {
    const [field] = event.composedPath()
    if (!(field instanceof HTMLInputElement) || field.type !== 'color') return
    event.preventDefault()
    if (field.disabled) return
    const offered = [...(field.list?.options ?? [])].map(({ value }) => value)
    const swatches = (offered.length > 0 ? offered : palette).map((colour) => {
      const look =
        'width: 18px; height: 18px; margin: 1px; border-radius: 3px; box-shadow: inset 0 0 0 1px #0003'
      const swatch = make('div', `${look}; background: ${colour}`)
      swatch.role = 'option'
      swatch.ariaLabel = swatch.dataset.value = colour
      return swatch
    })
    const code = make('input', 'grid-column: 1 / -1; margin: 4px 1px 1px; font: inherit') as HTMLInputElement
    code.value = field.value
    // The picker checks this on Enter, so `#12345` is not taken.
    code.pattern = '#[0-9a-fA-F]{6}'
    code.ariaLabel = '#rrggbb'
    show(field, HUES.length, [...swatches, code])
  })
}
