/*
 * Gathers the facts about the page that decide whether a shortcut counts, and evaluates conditions
 * against them. followFocus keeps the current zone up to date in a module variable, which
 * focusZone in focus-zones.ts also sets; getKeybindingContext combines it with the target of the
 * key press and the open overlays. evaluateWhen then looks up the names of a condition in that
 * result.
 */
import { hasOpenOverlay } from '@/lib/focus/open-overlays'

export type FocusZoneId = 'sidebar' | 'navigator' | 'chat'

/** What the page is like at the moment of a key press. */
export interface KeybindingContext {
  inputFocus: boolean
  hasSelection: boolean
  chatFocus: boolean
  navigatorFocus: boolean
  sidebarFocus: boolean
  menuOpen: boolean
}

/** Follows the focus without drawing anything. */
let currentZone: FocusZoneId = 'chat'

export const getCurrentZone = (): FocusZoneId => currentZone

export function setCurrentZone(zone: FocusZoneId): void {
  currentZone = zone
}

/** Gives back its undo. */
export function followFocus(): () => void {
  const follow = ({ target }: FocusEvent) => {
    // useFocusZone puts this attribute on a zone's container. Focus that lands outside all zones
    // leaves the last one current.
    const zone = (target as Element).closest<HTMLElement>('[data-focus-zone]')?.dataset.focusZone
    if (zone) setCurrentZone(zone as FocusZoneId)
  }
  document.addEventListener('focusin', follow)
  return () => document.removeEventListener('focusin', follow)
}

export function getKeybindingContext({ target }: Pick<KeyboardEvent, 'target'>): KeybindingContext {
  // Inputs without a text selection, such as checkboxes, give null for both ends, which compare as
  // equal and so count as no selection.
  const isText = target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement
  const isEditable = target instanceof HTMLElement && target.isContentEditable
  return {
    inputFocus: isText || isEditable,
    hasSelection: isText
      ? target.selectionStart !== target.selectionEnd
      : isEditable && String(window.getSelection()) !== '',
    chatFocus: currentZone === 'chat',
    navigatorFocus: currentZone === 'navigator',
    sidebarFocus: currentZone === 'sidebar',
    menuOpen: hasOpenOverlay(),
  }
}

export function evaluateWhen(when: string | undefined, context: KeybindingContext): boolean {
  if (when === undefined) return true
  const holds = (term: string) =>
    term.startsWith('!') ? !isTrue(term.slice(1), context) : isTrue(term, context)
  // "&&" binds tighter than "||", and there are no parentheses: 'a && !b || c' holds if c does,
  // whatever a and b are.
  return when.split('||').some((group) => group.split('&&').every((term) => holds(term.trim())))
}

function isTrue(name: string, context: KeybindingContext): boolean {
  return (context as unknown as Record<string, boolean | undefined>)[name] === true
}
