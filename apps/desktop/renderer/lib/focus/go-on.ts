import { dispatchFocusInputEvent } from './focus-input-events'
import { hasOpenOverlay, holdsOverlay } from './open-overlays'

/** Letters would act there or be lost, and Enter would press it again. */
const PRESSED = 'body, [data-panel], button, a, summary, [role=button], [role=option]'

let isByMouse = false
let isPressing = false
/** Before the last press. A marked text whose menu was opened still has to be copied from there. */
let markedText = ''

/** For keys that lead from a text to a control, other than Tab. */
export function goOnByKeys(): void {
  isByMouse = false
}

/** The mouse has left the focus on something that takes no text. */
export function isLeftByMouse(): boolean {
  const { activeElement } = document
  if (!isByMouse || isPressing || !activeElement?.matches(PRESSED)) return false
  // Who has just marked a text is going to copy it.
  const marked = readMarkedText()
  if (marked && marked !== markedText) return false
  // What stands in the place of the text answers its own keys.
  if (activeElement.closest('[data-request], [data-dictation]') || isBesideChats(activeElement)) return false
  return !isCovered()
}

/**
 * Says where the keys go once something was pressed or has closed. Who works with the mouse writes on in the chat that is
 * shown; who works by keys goes on from the control. What was opened or clicked meanwhile keeps the focus.
 */
export function followHands(): void {
  /** Of the page, not of what lies over it. */
  let lastControl: HTMLElement | undefined

  const writeOn = () => {
    if (isLeftByMouse()) dispatchFocusInputEvent()
  }
  const press = ({ type, pointerType, button, target }: PointerEvent) => {
    isPressing = type === 'pointerdown'
    // What opens a menu does not take the focus from the control before, which would get it back. A text goes on.
    if (isPressing && isOnPage(target) && !isText(document.activeElement))
      lastControl = findOpener(target) ?? lastControl
    if (isPressing && !isInMenu(target)) markedText = button === 2 && isMarked(target) ? '' : readMarkedText()
    // On a touch screen, the text would raise the keyboard.
    isByMouse = pointerType === 'mouse' && !isBesideChats(target)
    // What the press opens comes first.
    if (!isPressing) setTimeout(writeOn)
  }
  for (const type of ['pointerdown', 'pointerup', 'pointercancel'] as const) {
    document.addEventListener(type, press, true)
  }
  document.addEventListener(
    'keydown',
    (event) => {
      const { key, target } = event
      if (isWriting(event) && isConversation(target)) dispatchFocusInputEvent()
      // It ends what was opened in either way.
      if (key === 'Escape') setTimeout(writeOn)
      else if (isByMouse && isOnPage(target) && (key === 'Tab' || !(isText(target) || isTyping(event))))
        isByMouse = false
    },
    true,
  )
  document.addEventListener('focusin', ({ target }) => {
    if (isOnPage(target)) lastControl = target as HTMLElement
  })
  // Whatever opens over the page stands beside it.
  new MutationObserver((changes) => {
    if (!changes.some(({ removedNodes }) => [...removedNodes].some(holdsOverlay))) return
    if (isByMouse) writeOn()
    // There may be no chat, but a text that was marked.
    const isFree = document.activeElement === document.body && !hasOpenOverlay()
    if (isFree && !(isByMouse && readMarkedText())) lastControl?.focus({ preventScroll: true })
  }).observe(document.body, { childList: true })
}

const isOnPage = (target: EventTarget | null) =>
  target === document.body || (target instanceof Element && target.closest('[data-focus-zone]') !== null)

/** One may be typing a password into a web page there, or reading a file. A sidebar over the chats is none of it. */
const isBesideChats = (target: EventTarget | null) =>
  target instanceof Element && target.closest('aside, [data-focus-zone]')?.localName === 'aside'

const isText = (target: EventTarget | null) =>
  target instanceof HTMLElement && (target.isContentEditable || target.matches('input, textarea'))

const findOpener = (target: EventTarget | null) =>
  target instanceof Element ? target.closest<HTMLElement>('[aria-haspopup], [role=combobox]') : null

const isCovered = () => hasOpenOverlay() || document.querySelector('[data-covers-chats]') !== null

/** Or the page, which has the focus once the menu of a marked text has closed. Only keys that scroll or copy act there. */
const isConversation = (target: EventTarget | null) =>
  target === document.body ? !isCovered() : target instanceof Element && target.matches('[data-transcript]')

/** Letters, or a text to paste. */
const isWriting = ({ key, ctrlKey, metaKey, altKey }: KeyboardEvent) =>
  ctrlKey === altKey && !metaKey ? key.length === 1 && key !== ' ' : key.toLowerCase() === 'v' && !altKey

/** Or about to. Who types where no text is wants to write, not to go on by keys. */
const isTyping = (event: KeyboardEvent) => isWriting(event) || /^(Shift|Control|Alt|Meta)$/.test(event.key)

const isInMenu = (target: EventTarget | null) =>
  target instanceof Element && target.closest('[role=menu]') !== null

const isMarked = (target: EventTarget | null) =>
  target instanceof Node && getSelection()?.containsNode(target, true) === true

const readMarkedText = () => String(getSelection() ?? '')
