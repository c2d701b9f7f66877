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

const findConversation = (field: Element) =>
  field.closest('[data-focus-zone]')?.querySelector<HTMLElement>('[data-transcript]')
