/**
 * Shows one list at a time beside a field and turns a choice into that field's value. A caller
 * registers through `whenAsked`, builds its parts with `make` and hands them to `show`, which
 * places them; `take` closes the list, sets the value and tells the page. The listeners share the
 * record of the open list, and sit on the window in the capture phase to run before handlers
 * further down the page.
 */
export interface Picker {
  make: (tag: string, look: string, text?: string) => HTMLElement
  /** Elements with a `data-value` can be chosen; what is typed into a field among them, too. */
  show: (field: HTMLInputElement, columns: number, parts: HTMLElement[]) => void
  close: () => void
  /** By a click on a field, or by a script of the page. */
  whenAsked: (listener: (event: Event) => void) => void
}

/**
 * A list beside a field, drawn into the page: the browser shows its own in windows that no picture shows, and that keep the
 * keys. What is chosen becomes the field's value.
 */
export function createPicker(): Picker {
  let open: { field: HTMLInputElement; host: HTMLElement; columns: number; marked?: HTMLElement } | undefined

  const make: Picker['make'] = (tag, look, text = '') => {
    const element = document.createElement(tag)
    element.style.cssText = look
    element.textContent = text
    return element
  }
  const close = () => {
    open?.host.remove()
    open = undefined
  }
  const show: Picker['show'] = (field, columns, parts) => {
    close()
    if (parts.length === 0) return
    const host = make(
      'pane-picker',
      `all: initial; display: grid; grid-template-columns: repeat(${columns}, auto); position: fixed; inset: auto;
      box-sizing: border-box; max-height: 270px; overflow: auto; padding: 4px; border: 1px solid #999; border-radius: 6px;
      background: #fff; color: #000; font: 14px/1.6 system-ui; cursor: default; box-shadow: 0 4px 16px #0004`,
    )
    host.role = 'listbox'
    host.popover = 'manual'
    // An open root lets the window's listeners see the elements inside through `composedPath`, and
    // `mark` find the choices.
    host.attachShadow({ mode: 'open' }).append(...parts)
    // A dialog takes no clicks on what stands outside.
    field.parentNode!.append(host)
    host.showPopover()
    const { left, top, bottom, width } = field.getBoundingClientRect()
    host.style.minWidth = `${width}px`
    const own = host.getBoundingClientRect()
    // The list goes above only if it fits there and not below: in a window 800 high, a list of 200
    // for a field from 700 to 724 starts at 500.
    const isAbove = bottom + own.height > innerHeight && top > own.height
    host.style.left = `${Math.max(0, Math.min(left, innerWidth - own.width))}px`
    host.style.top = `${isAbove ? top - own.height : bottom}px`
    open = { field, host, columns }
  }

  const take = (value: string) => {
    // Read before `close` clears it. A value set by script fires no events, so the page is told of
    // it below.
    const { field } = open!
    close()
    field.value = value
    for (const type of ['input', 'change']) {
      field.dispatchEvent(new Event(type, { bubbles: true, composed: true }))
    }
  }
  // Moves the outline by `step`, from the marked choice or the one that equals the field's value;
  // without either it starts at the first or last. `at` counts negative indexes from the end, so
  // both ends wrap: of 30 choices, 28 plus 7 leads to 5, and 2 minus 7 to 25. Without choices
  // nothing happens.
  const mark = (step: number) => {
    const { field, host, marked } = open!
    const choices = [...host.shadowRoot!.querySelectorAll<HTMLElement>('[data-value]')]
    const start = marked ?? choices.find(({ dataset }) => dataset.value === field.value)
    const index = start ? choices.indexOf(start) + step : step > 0 ? 0 : -1
    const next = choices.at(index % choices.length)
    if (!next) return
    marked?.style.removeProperty('outline')
    next.style.outline = '2px solid #2f6fed'
    next.scrollIntoView({ block: 'nearest' })
    open!.marked = next
  }

  const listen = <Type extends keyof WindowEventMap>(
    type: Type,
    listener: (event: WindowEventMap[Type]) => void,
  ) => addEventListener(type, listener, true)
  const isInside = (event: Event) => open !== undefined && event.composedPath().includes(open.host)

  // The page hears nothing of them, or it would close its dialog.
  for (const type of ['pointerdown', 'mousedown', 'pointerup', 'mouseup', 'click'] as const) {
    listen(type, (event) => {
      if (!isInside(event)) return type === 'mousedown' ? close() : undefined
      event.stopImmediatePropagation()
      const [target] = event.composedPath() as [HTMLElement]
      // The field keeps the focus.
      if (target.localName !== 'input') event.preventDefault()
      const choice = target.closest<HTMLElement>('[data-value]')
      if (type === 'click' && choice) take(choice.dataset.value!)
    })
  }
  listen('keydown', (event) => {
    if (!open) return
    const { columns, marked } = open
    const aside = columns > 1 ? 1 : 0
    // In a single column, left and right give 0 and are left to the page.
    const step = { ArrowDown: columns, ArrowUp: -columns, ArrowRight: aside, ArrowLeft: -aside }[event.key]
    const [typed] = event.composedPath() as [HTMLInputElement]
    if (event.key === 'Escape') close()
    else if (isInside(event)) {
      if (event.key === 'Enter' && typed.checkValidity()) take(typed.value)
      // Without `preventDefault`, the key still types into the list's own field.
      return event.stopImmediatePropagation()
    } else if (step) mark(step)
    else if (event.key === 'Enter' && marked) take(marked.dataset.value!)
    else return
    event.preventDefault()
    event.stopImmediatePropagation()
  })
  listen('focusout', ({ relatedTarget }) => {
    // Focus that moves to a field within the list is reported here as moving to `host`.
    if (relatedTarget !== open?.host) close()
  })
  listen('scroll', (event) => {
    // The list is placed once and would not follow its field. Scrolling within the list itself
    // leaves it open.
    if (!isInside(event)) close()
  })
  listen('resize', close)
  const whenAsked: Picker['whenAsked'] = (listener) => {
    for (const type of ['click', 'pane-picker']) addEventListener(type, listener, true)
  }
  return { make, show, close, whenAsked }
}
