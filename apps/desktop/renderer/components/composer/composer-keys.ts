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
  /** It lists something to pick, or soon will, and so wants the keys that do it. */
  hasItems: boolean
  close: () => void
}

export interface ComposerKeyContext {
  /** The one that is open at the caret. */
  menu?: Pick<InlineMenuState, 'hasItems'>
  sendKey: SendMessageKey
  hasOpenOverlay: () => boolean
}

export type ComposerKeyAction = 'send' | 'next-mode' | 'blur' | 'close-menu'

const MENU_KEYS = ['Enter', 'Tab', 'ArrowUp', 'ArrowDown']

/** What a key does in the text field, if not what it does in any. */
export function findKeyAction(
  press: ComposerKeyPress,
  { menu, sendKey, hasOpenOverlay }: ComposerKeyContext,
): ComposerKeyAction | undefined {
  const { key, shiftKey, altKey } = press
  const withCommand = press.metaKey || press.ctrlKey
  if (press.isComposing) return undefined

  if (MENU_KEYS.includes(key) && menu?.hasItems) return undefined
  if (key === 'Escape') {
    if (menu) return 'close-menu'
    return hasOpenOverlay() ? undefined : 'blur'
  }
  if (key === 'Tab' && shiftKey && !withCommand && !altKey) return 'next-mode'
  if (key !== 'Enter') return undefined
  return withCommand || (sendKey === 'enter' && !shiftKey) ? 'send' : undefined
}
