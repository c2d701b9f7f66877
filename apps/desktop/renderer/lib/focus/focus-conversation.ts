import type { KeyboardEvent } from 'react'

/** From a chat's text field to its conversation, which the keys then scroll. */
export function focusConversation(field: Element): void {
  const target = findConversation(field) ?? field.closest<HTMLElement>('[data-focus-zone]')
  if (target) target.focus({ preventScroll: true })
  else if (field instanceof HTMLElement) field.blur()
}

/** Page Up and Page Down in a text that is seen whole turn the pages of its conversation. Gives whether they did. */
export function turnConversationPage(event: KeyboardEvent<HTMLElement>): boolean {
  const { key, currentTarget: field } = event
  const step = { PageDown: 0.9, PageUp: -0.9 }[key]
  if (!step || event.shiftKey || event.ctrlKey || event.metaKey || event.altKey) return false
  const conversation = findConversation(field)
  if (!conversation || field.scrollHeight > field.clientHeight) return false
  conversation.scrollBy({ top: step * conversation.clientHeight })
  event.preventDefault()
  return true
}

/** Tab goes on from what one sees of the conversation, not from its first turn. Gives whether it did. */
export function focusShownControl({
  key,
  shiftKey,
  target,
  currentTarget,
}: KeyboardEvent<HTMLElement>): boolean {
  if (key !== 'Tab' || shiftKey || target !== currentTarget) return false
  const { top } = currentTarget.getBoundingClientRect()
  const controls = currentTarget.querySelectorAll<HTMLElement>(
    'a[href], button:not(:disabled), [tabindex="0"]',
  )
  const shown = [...controls].find(
    (each) => each.checkVisibility() && each.getBoundingClientRect().top >= top,
  )
  shown?.focus()
  return shown !== undefined
}

const findConversation = (field: Element) =>
  field.closest('[data-focus-zone]')?.querySelector<HTMLElement>('[data-transcript]')
