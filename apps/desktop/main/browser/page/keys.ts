/*
 * Turns a text or the name of a key combination into the key events that a pane takes. `typeText`
 * sends a short text character by character through `pressKey`, which splits off the modifiers,
 * has `describeKey` look up what is left, and sends a press and then a release. A name that the
 * tables don't know ends in an error before anything is sent for it.
 */
import type { Pane } from '../../../shell/shell-types'

/**
 * Each is a bit of its own, so that several join with `|`: Control+Shift gives 2 | 8 = 10.
 */
const MODIFIERS: Record<string, number> = {
  alt: 1,
  control: 2,
  ctrl: 2,
  meta: 4,
  cmd: 4,
  command: 4,
  shift: 8,
}

/** The code that pages and the browser's own shortcuts go by. */
const KEY_CODES: Record<string, number> = {
  Backspace: 8,
  Tab: 9,
  Enter: 13,
  Escape: 27,
  PageUp: 33,
  PageDown: 34,
  End: 35,
  Home: 36,
  ArrowLeft: 37,
  ArrowUp: 38,
  ArrowRight: 39,
  ArrowDown: 40,
  Insert: 45,
  Delete: 46,
  ...Object.fromEntries(Array.from({ length: 12 }, (_, i) => [`F${i + 1}`, 112 + i])),
}

const OTHER_NAMES: Record<string, string> = {
  esc: 'Escape',
  return: 'Enter',
  up: 'ArrowUp',
  down: 'ArrowDown',
  left: 'ArrowLeft',
  right: 'ArrowRight',
  del: 'Delete',
}

/** What editors do on these keys; pages get the keys as well. */
const COMMANDS: Record<string, string> = {
  a: 'selectAll',
  c: 'copy',
  v: 'paste',
  x: 'cut',
  z: 'undo',
}

const TEXTS: Record<string, string> = { Enter: '\r', ' ': ' ' }

/** Longer texts come at once, as if pasted. */
const MAX_BY_KEYS = 100

/** Key by key, as a person would: fields for a code and searches go by the keys. */
export async function typeText(pane: Pane, text: string): Promise<void> {
  // Line breaks and tabs also go in as text: pressed as keys they could send a form or leave the
  // field.
  if (text.length > MAX_BY_KEYS || /[\n\t]/.test(text)) return pane.input({ insert: text })
  for (const character of text) {
    await (/^[ -~]$/.test(character) ? pressKey(pane, character) : pane.input({ insert: character }))
  }
}

/** Takes "Enter", "a" or "Control+Shift+K". */
export async function pressKey(pane: Pane, combination: string): Promise<void> {
  // A plus at the end is a key, not a separator: "Control++" gives "Control" and "+".
  const names = combination === '+' ? ['+'] : combination.split(/\+(?!$)/)
  const wanted = names.pop() ?? ''
  let modifiers = 0
  for (const name of names) {
    const modifier = MODIFIERS[name.toLowerCase()]
    if (!modifier) throw new Error(`There is no key "${combination}".`)
    modifiers |= modifier
  }
  const { key, code, keyCode } = describeKey(wanted)
  // Shift alone still writes. With any other modifier no text goes along, so Control+V types no
  // "v".
  const isText = (modifiers & ~MODIFIERS.shift!) === 0
  const text = isText ? (TEXTS[key] ?? (key.length === 1 ? key : undefined)) : undefined
  const event = { key, code, windowsVirtualKeyCode: keyCode, modifiers }
  // Compared as a whole: Control+Shift+Z is 10, not 2, and gets no command.
  const isCommand = modifiers === MODIFIERS.control || modifiers === MODIFIERS.meta
  const command = isCommand ? COMMANDS[key.toLowerCase()] : undefined
  await pane.input({
    type: text ? 'keyDown' : 'rawKeyDown',
    text,
    ...event,
    ...(command && { commands: [command] }),
  })
  await pane.input({ type: 'keyUp', ...event })
}

/**
 * Letters take the number of their capital, so "a" and "A" both give 65.
 */
function describeKey(wanted: string): { key: string; code: string; keyCode: number } {
  if (/^(space| )$/i.test(wanted)) return { key: ' ', code: 'Space', keyCode: 32 }
  if (/^[a-z]$/i.test(wanted)) {
    return { key: wanted, code: `Key${wanted.toUpperCase()}`, keyCode: wanted.toUpperCase().charCodeAt(0) }
  }
  if (/^\d$/.test(wanted)) return { key: wanted, code: `Digit${wanted}`, keyCode: wanted.charCodeAt(0) }
  if (wanted.length === 1) return { key: wanted, code: '', keyCode: 0 }
  const lower = wanted.toLowerCase()
  const key = OTHER_NAMES[lower] ?? Object.keys(KEY_CODES).find((name) => name.toLowerCase() === lower)
  if (!key) throw new Error(`There is no key "${wanted}".`)
  return { key, code: key, keyCode: KEY_CODES[key]! }
}
