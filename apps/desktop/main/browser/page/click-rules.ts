/** For functions that run in a page with an element as `this`: whether a click on what was found there is one on it. */
export const CLICK_RULES = `
  // As it is drawn: what a page puts into a component's slot stands within the component's own elements.
  const isWithin = (inner, outer) => {
    for (let node = inner; node; node = node.assignedSlot ?? node.parentNode ?? node.host) if (node === outer) return true
    return false
  }
  const CONTROLS = 'a, button, input, select, textarea, [tabindex]'
  const isAloneIn = (frame) => {
    const controls = [...(frame?.querySelectorAll(CONTROLS) ?? [])].filter((each) => each.getClientRects().length > 0)
    return controls.includes(this) && controls.every((each) => each === this || each.tabIndex < 0)
  }
  // Lists that a page draws itself show what is chosen over the field, within a frame that takes the click.
  const showsItsChoice = (found) => {
    let frame = this.parentElement
    while (frame && !frame.contains(found)) frame = frame.parentElement
    return isAloneIn(frame) && !found.closest('a, button')
  }
  // A picture in a button leaves the click to it, and so does a box in its row. Other controls would get none there.
  const leavesItTo = (outer) =>
    outer.contains(this) ? !this.matches(CONTROLS) || isAloneIn(outer) : isWithin(this, outer)
  // A label passes its click on to the field, and many pages draw a box of their own over the browser's.
  const standsForIt = (found) =>
    found.closest('label')?.control === this ||
    (/^(checkbox|radio)$/.test(this.type) && this.nextElementSibling?.contains(found)) ||
    (this.matches('input[role=combobox]') && showsItsChoice(found)) ||
    (this.getRootNode().mode === 'closed' && isWithin(found, this.getRootNode().host))
`
