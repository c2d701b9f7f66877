import { atom, useAtomValue, useStore } from 'jotai'
import { useEffect, useMemo, useRef, type RefObject } from 'react'
import { goOnByKeys } from '@/lib/focus/go-on'
import type { Store } from '@/operations/root'
import { getCurrentZone, setCurrentZone, type FocusZoneId } from './keybinding-context'

/** Why the focus came into a zone. */
export type FocusIntent = 'keyboard' | 'click' | 'programmatic'

export interface FocusZoneOptions {
  intent?: FocusIntent
  /** Whether the input focus comes along. It does, except after a click. */
  moveFocus?: boolean
}

export interface FocusZone {
  id: FocusZoneId
  ref: RefObject<HTMLElement | null>
  focusFirst?: () => void
}

export interface FocusState {
  zone: FocusZoneId | null
  intent: FocusIntent | null
  /** True for a moment, in which lists put the focus on their current item. */
  shouldMoveDOMFocus: boolean
}

const ZONE_ORDER: readonly FocusZoneId[] = ['sidebar', 'navigator', 'chat']

/** Changes only when somebody sends the focus into a zone: following every focus would redraw every zone. */
const focusStateAtom = atom<FocusState>({ zone: null, intent: null, shouldMoveDOMFocus: false })

const zones = new Map<FocusZoneId, FocusZone>()

function registerZone(zone: FocusZone): () => void {
  zones.set(zone.id, zone)
  return () => {
    if (zones.get(zone.id) === zone) zones.delete(zone.id)
  }
}

function focusZone(store: Store, id: FocusZoneId, options: FocusZoneOptions = {}): void {
  const { intent = 'programmatic', moveFocus = intent !== 'click' } = options
  const zone = zones.get(id)
  if (!zone) return
  store.set(focusStateAtom, { zone: id, intent, shouldMoveDOMFocus: moveFocus })
  setCurrentZone(id)
  if (!moveFocus) return
  if (intent === 'keyboard') goOnByKeys()
  if (zone.focusFirst) zone.focusFirst()
  else zone.ref.current?.focus()
  setTimeout(() => store.set(focusStateAtom, (state) => ({ ...state, shouldMoveDOMFocus: false })))
}

/** Passes over zones that are not on the screen. */
function findZoneBeside(step: 1 | -1): FocusZoneId | undefined {
  const start = ZONE_ORDER.indexOf(getCurrentZone())
  const others = [1, 2].map((distance) => ZONE_ORDER[(start + step * distance + 3) % 3]!)
  return others.find((id) => isShown(zones.get(id)))
}

function focusZoneBeside(store: Store, step: 1 | -1): void {
  const next = findZoneBeside(step)
  if (next) focusZone(store, next, { intent: 'keyboard' })
}

function isShown(zone: FocusZone | undefined): boolean {
  const element = zone?.ref.current
  return !!element && element.checkVisibility() && !element.closest('[inert]')
}

function useFocusContext() {
  const focusState = useAtomValue(focusStateAtom)
  const operations = useFocusOperations()
  return {
    ...operations,
    focusState,
    currentZone: focusState.zone,
    isZoneFocused: (id: FocusZoneId) => focusState.zone === id,
  }
}

/** For those who only send the focus somewhere: it never redraws them. */
export function useFocusOperations() {
  const store = useStore()
  return useMemo(
    () => ({
      registerZone,
      focusZone: (id: FocusZoneId, options?: FocusZoneOptions) => focusZone(store, id, options),
      focusNextZone: () => focusZoneBeside(store, 1),
      focusPreviousZone: () => focusZoneBeside(store, -1),
      hasNextZone: () => findZoneBeside(1) !== undefined,
    }),
    [store],
  )
}

export interface UseFocusZoneOptions {
  zoneId: FocusZoneId
  focusFirst?: () => void
  enabled?: boolean
}

/** Makes a component one of the window's areas between which the keyboard moves. */
export function useFocusZone<Container extends HTMLElement = HTMLDivElement>(options: UseFocusZoneOptions) {
  const { zoneId, focusFirst, enabled = true } = options
  const { focusState, focusZone } = useFocusContext()
  const zoneRef = useRef<Container>(null)
  useEffect(() => {
    if (!enabled) return
    if (zoneRef.current) zoneRef.current.dataset.focusZone = zoneId
    return registerZone({ id: zoneId, ref: zoneRef, focusFirst })
  }, [zoneId, focusFirst, enabled])
  const isFocused = enabled && focusState.zone === zoneId
  return {
    zoneRef,
    isFocused,
    shouldMoveDOMFocus: isFocused && focusState.shouldMoveDOMFocus,
    intent: focusState.zone === zoneId ? focusState.intent : null,
    focus: (options?: FocusZoneOptions) => focusZone(zoneId, options),
  }
}
