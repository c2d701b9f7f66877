import { isMac } from '@/lib/platform'

/** Known by their place on the keyboard: with Shift, or on another layout, they give other characters. */
const CODES: Record<string, string> = {
  '[': 'BracketLeft',
  ']': 'BracketRight',
  ',': 'Comma',
  '.': 'Period',
  left: 'ArrowLeft',
  right: 'ArrowRight',
  up: 'ArrowUp',
  down: 'ArrowDown',
  escape: 'Escape',
  tab: 'Tab',
}

type KeyPress = Pick<KeyboardEvent, 'key' | 'code' | 'metaKey' | 'ctrlKey' | 'shiftKey' | 'altKey'>

export function matchesHotkey(event: KeyPress, hotkey: string, onMac = isMac): boolean {
  const parts = hotkey.toLowerCase().split('+')
  const key = parts.pop()!
  const hasMod = onMac ? event.metaKey : event.ctrlKey
  if (hasMod !== parts.includes('mod')) return false
  if (event.shiftKey !== parts.includes('shift') || event.altKey !== parts.includes('alt')) return false
  return CODES[key] ? event.code === CODES[key] : event.key.toLowerCase() === key
}

const SYMBOLS: Record<string, string> = { escape: 'Esc', tab: 'Tab', enter: 'Enter', left: '←', right: '→' }
const MAC_SYMBOLS: Record<string, string> = { mod: '⌘', shift: '⇧', alt: '⌥' }
const OTHER_SYMBOLS: Record<string, string> = { mod: 'Ctrl', shift: 'Shift', alt: 'Alt' }

/** The keys to press, as they are written on them. */
export function splitHotkey(hotkey: string, onMac = isMac): string[] {
  const symbols = { ...SYMBOLS, ...(onMac ? MAC_SYMBOLS : OTHER_SYMBOLS) }
  return hotkey
    .toLowerCase()
    .split('+')
    .map((part) => symbols[part] ?? part.toUpperCase())
}

/** As menus and tooltips show it. */
export function formatHotkey(hotkey: string, onMac = isMac): string {
  return splitHotkey(hotkey, onMac).join(onMac ? '' : '+')
}
