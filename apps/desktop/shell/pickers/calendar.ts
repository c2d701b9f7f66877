/*
 * Draws one month as a grid of seven columns for date and datetime-local fields. A click, script
 * or key leads to `answer`, which holds back the browser's own calendar and passes the month of
 * the field's value, or the current one, to `showMonth`. Month, week and time fields are held back
 * too, but get no grid.
 */
import type { Picker } from './picker'

/** For fields of dates. What is typed goes on into the field. */
export function offerCalendar({ make, show, close, whenAsked }: Picker): void {
  const WEEK = 7
  const BUTTON = 'padding: 0 8px; border-radius: 4px; text-align: center'
  const language = navigator.language
  const toText = (date: Date) => date.toISOString().slice(0, 10)
  const write = (date: Date, options: Intl.DateTimeFormatOptions) =>
    date.toLocaleDateString(language, { ...options, timeZone: 'UTC' })

  const showMonth = (field: HTMLInputElement, year: number, month: number) => {
    const first = new Date(Date.UTC(year, month))
    // `Date.UTC` carries days over: the 31st of April becomes the first of May and is dropped
    // here.
    const days = Array.from({ length: 31 }, (_, i) => new Date(Date.UTC(year, month, i + 1))).filter(
      (day) => day.getUTCMonth() === first.getUTCMonth(),
    )
    const turn = (sign: string, months: number) => {
      const button = make('div', BUTTON, sign)
      button.role = 'button'
      button.onclick = () => showMonth(field, year, month + months)
      return button
    }
    const title = make(
      'div',
      'grid-column: span 5; text-align: center',
      write(first, { month: 'long', year: 'numeric' }),
    )
    // The first of January 2024 was a Monday.
    const weekdays = Array.from({ length: WEEK }, (_, i) =>
      make(
        'div',
        'color: #666; text-align: center',
        write(new Date(Date.UTC(2024, 0, i + 1)), { weekday: 'narrow' }),
      ),
    )
    // A chosen day keeps the time: `2024-05-17T09:30` gives `T09:30`, an empty field `T00:00`.
    const time = field.type === 'date' ? '' : `T${field.value.slice(11) || '00:00'}`
    const cells = days.map((day) => {
      const text = toText(day)
      // Dates in this form compare as text. An empty `min` sorts before every date, but an empty
      // `max` would rule them all out without the `9999`.
      const isOffered = text >= field.min.slice(0, 10) && text <= (field.max.slice(0, 10) || '9999')
      const cell = make('div', BUTTON, String(day.getUTCDate()))
      cell.role = 'option'
      if (isOffered) cell.dataset.value = text + time
      else cell.style.color = '#aaa'
      if (text === field.value.slice(0, 10)) cell.style.background = '#d6e4ff'
      return cell
    })
    // Weeks start on Monday: Sunday's 0 becomes column 7, Monday's 1 column 1.
    cells[0]!.style.gridColumnStart = String(((first.getUTCDay() + 6) % WEEK) + 1)
    show(field, WEEK, [turn('‹', -1), title, turn('›', 1), ...weekdays, ...cells])
  }

  const findField = (event: Event): HTMLInputElement | undefined => {
    const [field] = event.composedPath()
    return field instanceof HTMLInputElement && /^(date|datetime-local|month|week|time)$/.test(field.type)
      ? field
      : undefined
  }
  const answer = (event: Event) => {
    const field = findField(event)
    if (!field) return
    event.preventDefault()
    if (!field.type.startsWith('date') || field.disabled || field.readOnly) return
    const [year, month] = (field.value || toText(new Date())).split('-').map(Number)
    showMonth(field, year!, month! - 1)
  }
  whenAsked(answer)
  // The picker's key listener was added earlier and stops the keys it uses, such as the arrows in
  // an open list. A digit gets through to here and closes the list.
  addEventListener(
    'keydown',
    (event) => {
      const { key, altKey } = event
      // These open the browser's own.
      if (key === ' ' || key === 'F4' || (altKey && key === 'ArrowDown')) answer(event)
      else if (findField(event)) close()
    },
    true,
  )
}
