import type { SendMessageKey } from '@lumet/shared/config/config-types'

export interface ComposerKeyPress {
  key: string
  shiftKey: boolean
  metaKey: boolean
  ctrlKey: boolean
  altKey: boolean
  /** An input method is at work: its keys are not ours. */
  isComposing: boolean
}

/** A menu at the caret, as the composer's keys see it. */
export interface InlineMenuState {
  isOpen: boolean
  /** It lists something to pick, and so wants the keys that do it. */
  hasItems: boolean
  close: () => void
}

export interface ComposerKeyContext {
  /** In the order in which they take keys. */
  menus: InlineMenuState[]
  sendKey: SendMessageKey
  hasOpenOverlay: () => boolean
}

export type ComposerKeyAction = 'send' | 'next-mode' | 'blur' | { close: InlineMenuState }

const MENU_KEYS = ['Enter', 'Tab', 'ArrowUp', 'ArrowDown']

/** What a key does in the text field, if not what it does in any. */
export function findKeyAction(
  press: ComposerKeyPress,
  { menus, sendKey, hasOpenOverlay }: ComposerKeyContext,
): ComposerKeyAction | undefined {
  const { key, shiftKey, altKey } = press
  const withCommand = press.metaKey || press.ctrlKey
  if (press.isComposing) return undefined

  const open = menus.filter(({ isOpen }) => isOpen)
  if (MENU_KEYS.includes(key) && open.some(({ hasItems }) => hasItems)) return undefined
  if (key === 'Escape') {
    if (open[0]) return { close: open[0] }
    return hasOpenOverlay() ? undefined : 'blur'
  }
  if (key === 'Tab' && shiftKey && !withCommand && !altKey) return 'next-mode'
  if (key !== 'Enter') return undefined
  return withCommand || (sendKey === 'enter' && !shiftKey) ? 'send' : undefined
}
