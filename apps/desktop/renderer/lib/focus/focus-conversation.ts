/** From a chat's text field to its conversation, which the keys then scroll. */
export function focusConversation(field: Element): void {
  const panel = field.closest<HTMLElement>('[data-focus-zone]')
  const target = panel?.querySelector<HTMLElement>('[data-transcript]') ?? panel
  if (target) target.focus({ preventScroll: true })
  else if (field instanceof HTMLElement) field.blur()
}
