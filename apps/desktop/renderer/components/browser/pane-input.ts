import type { KeyboardEvent, MouseEvent, WheelEvent } from 'react'
import type { PaneInput } from '../../../shell/shell-types'
import type { PaneView } from '../../../transport/pane-view'

type MouseInput = Extract<PaneInput, { x: number }>
type KeyInput = Extract<PaneInput, { key: string }>

const BUTTONS = ['left', 'middle', 'right'] as const

const SHIFT = 8
const modifiersOf = (event: MouseEvent | KeyboardEvent) =>
  (event.altKey ? 1 : 0) | (event.ctrlKey ? 2 : 0) | (event.metaKey ? 4 : 0) | (event.shiftKey ? SHIFT : 0)

/** Whether the key writes or begins a letter, which the hidden field takes with the help of the input method. */
const writesText = (event: KeyboardEvent) =>
  event.key === 'Dead' ||
  (event.key.length === 1 && (!(event.ctrlKey || event.metaKey) || event.getModifierState('AltGraph')))

/** Turns what happens over a picture into what happens in its page. */
export function createPaneInput(view: PaneView, paneId: string) {
  let move: MouseInput | undefined
  /** The key that the hidden field is about to take. */
  let typed: KeyInput | undefined
  /** The letters that the page got as keys, and whose release it waits for. */
  const held = new Set<string>()
  const send = (event: PaneInput) => {
    flush()
    view.sendInput(paneId, event)
  }
  const flush = () => {
    const last = move
    move = undefined
    if (last) view.sendInput(paneId, last)
  }
  /** One place a frame is enough. */
  const sendMove = (event: MouseInput) => {
    if (!move) requestAnimationFrame(flush)
    move = event
  }
  const place = (event: MouseEvent) => {
    const { x, y } = event.currentTarget.getBoundingClientRect()
    return {
      x: event.clientX - x,
      y: event.clientY - y,
      buttons: event.buttons,
      modifiers: modifiersOf(event),
    }
  }
  return {
    press: (event: MouseEvent) =>
      send({
        type: 'mousePressed',
        ...place(event),
        button: BUTTONS[event.button] ?? 'none',
        clickCount: event.detail || 1,
      }),
    release: (event: MouseEvent) =>
      send({
        type: 'mouseReleased',
        ...place(event),
        button: BUTTONS[event.button] ?? 'none',
        clickCount: event.detail || 1,
      }),
    move: (event: MouseEvent) => {
      const held =
        event.buttons & 1 ? 'left' : event.buttons & 4 ? 'middle' : event.buttons & 2 ? 'right' : 'none'
      sendMove({ type: 'mouseMoved', ...place(event), button: held })
    },
    wheel: (event: WheelEvent) =>
      send({ type: 'mouseWheel', ...place(event), deltaX: event.deltaX, deltaY: event.deltaY }),
    /** Gives whether the key went to the page. */
    key: (event: KeyboardEvent, type: 'keyDown' | 'keyUp'): boolean => {
      typed = undefined
      if (event.nativeEvent.isComposing || event.key === 'Process') return false
      const { key, code, keyCode: windowsVirtualKeyCode } = event.nativeEvent
      if (writesText(event)) {
        const letter = { type, key, code, windowsVirtualKeyCode, modifiers: modifiersOf(event) & SHIFT }
        if (type === 'keyDown') typed = { ...letter, text: key }
        else if (held.delete(code)) send(letter)
        return false
      }
      const text = type === 'keyDown' && event.key === 'Enter' ? '\r' : undefined
      const kind = type === 'keyDown' && !text ? 'rawKeyDown' : type
      send({ type: kind, key, code, text, windowsVirtualKeyCode, modifiers: modifiersOf(event) })
      return true
    },
    compose: (text: string) => send({ compose: text }),
    paste: (text: string) => {
      if (text) send({ paste: text })
    },
    insert: (text: string) => {
      // Date fields, games and shortcuts go by the keys.
      if (typed && typed.text === text) {
        held.add(typed.code)
        send(typed)
      } else if (text) send({ insert: text })
      typed = undefined
    },
  }
}
