/*
 * Keeps the panels of the window as an ordered list with shares of the width, and the focus as the
 * id of one of them. Index, route and session of the focused panel are derived from these two, so
 * they can't disagree. The write atoms replace the list instead of changing it in place, and carry
 * ids over wherever a panel lives on. Those that open something or move the focus by key also
 * raise the arrival count; closing, resizing and renaming leave it alone.
 */
import { atom } from 'jotai'
import type { ViewRoute } from './compound-route'
import { parseRouteToNavigationState } from './navigation-state'
import type { NavigatorType } from './navigation-types'

export interface PanelStackEntry {
  /** Whatever keeps its id keeps its page, with its place and all that streams into it. */
  id: string
  route: ViewRoute
  /** Its share of the width. All together make 1. */
  proportion: number
}

export type PanelType = 'session' | 'source' | 'settings' | 'skills' | 'skillMarketplace' | 'other'

/**
 * Navigators that are missing here count as 'other', as do routes that can't be parsed.
 */
const PANEL_TYPES: Partial<Record<NavigatorType, PanelType>> = {
  sessions: 'session',
  sources: 'source',
  settings: 'settings',
  skills: 'skills',
  skillMarketplace: 'skillMarketplace',
}

export function getPanelTypeFromRoute(route: string): PanelType {
  const state = parseRouteToNavigationState(route)
  return (state && PANEL_TYPES[state.navigator]) ?? 'other'
}

/**
 * Null for other navigators, but also for a sessions route without a chosen chat. findNewChatPanel
 * relies on the latter and checks the panel type as well.
 */
export function parseSessionIdFromRoute(route: string): string | null {
  const state = parseRouteToNavigationState(route)
  return state?.navigator === 'sessions' ? (state.details?.sessionId ?? null) : null
}

/**
 * Keeps ids apart that are made within the same millisecond.
 */
let panelCount = 0

function createEntry(
  route: ViewRoute,
  proportion: number,
  id = `panel-${++panelCount}-${Date.now()}`,
): PanelStackEntry {
  return { id, route, proportion }
}

/**
 * Scales the shares to a sum of 1 and keeps their ratio. When all are 0, as for the first panel
 * pushed, the width is split evenly.
 */
function normalizeProportions(entries: PanelStackEntry[]): PanelStackEntry[] {
  const sum = entries.reduce((sum, { proportion }) => sum + proportion, 0)
  return entries.map((entry) => ({
    ...entry,
    proportion: sum > 0 ? entry.proportion / sum : 1 / entries.length,
  }))
}

/** The content panels, from left to right. */
export const panelStackAtom = atom<PanelStackEntry[]>([])
/**
 * An id stays right when panels are inserted or closed to the left, where an index would shift.
 */
export const focusedPanelIdAtom = atom<string | null>(null)
/** Counts whenever somebody opens something, or goes to another panel by key: it shall come into view. */
export const panelArrivalsAtom = atom(0)
const countArrival = (arrivals: number) => arrivals + 1

/**
 * A null or unknown id falls back to index 0. That holds for an empty stack too, so readers must
 * expect no entry there.
 */
export const focusedPanelIndexAtom = atom((get) => {
  const focused = get(focusedPanelIdAtom)
  return Math.max(
    get(panelStackAtom).findIndex(({ id }) => id === focused),
    0,
  )
})

export const focusedPanelRouteAtom = atom(
  (get) => get(panelStackAtom)[get(focusedPanelIndexAtom)]?.route ?? null,
)

export const focusedSessionIdAtom = atom((get) => {
  const route = get(focusedPanelRouteAtom)
  return route && parseSessionIdFromRoute(route)
})

export interface NewPanel {
  route: ViewRoute
  /** Opens right of that panel instead of at the end. */
  afterIndex?: number
}

export const pushPanelAtom = atom(null, (get, set, { route, afterIndex = -1 }: NewPanel) => {
  const stack = get(panelStackAtom)
  // A share of 0 leaves the others as they are: a single panel with 1 becomes 1 and 0.
  const entry = createEntry(route, 0)
  // The default of -1, like any index without a panel, finds no entry and appends.
  const position = stack[afterIndex] ? afterIndex + 1 : stack.length
  set(panelStackAtom, normalizeProportions(stack.toSpliced(position, 0, entry)))
  set(focusedPanelIdAtom, entry.id)
  set(panelArrivalsAtom, countArrival)
})

export const closePanelAtom = atom(null, (get, set, id: string) => {
  const stack = get(panelStackAtom)
  const position = stack.findIndex((entry) => entry.id === id)
  if (position < 0) return
  const rest = normalizeProportions(stack.toSpliced(position, 1))
  set(panelStackAtom, rest)
  // After the removal, `position` holds the former right neighbour. If the last panel was closed,
  // the new last one gets the focus; with none left it is null.
  if (get(focusedPanelIdAtom) === id) set(focusedPanelIdAtom, (rest[position] ?? rest.at(-1))?.id ?? null)
})

export interface PanelTarget {
  route: ViewRoute
  proportion: number
}

/** Makes the panels show these routes and keeps all that can stay. True when that changed anything. */
export const reconcilePanelStackAtom = atom(
  null,
  (get, set, targets: PanelTarget[], focusedIndex?: number): boolean => {
    // An empty list of targets leaves the panels open instead of closing them.
    if (targets.length === 0) return false
    const stack = get(panelStackAtom)
    // Shares are scaled before the comparison below, so targets of 1 and 1 equal a stack with 0.5
    // and 0.5.
    const next = normalizeProportions(reuseIds(stack, targets))
    // An index past the end means the last panel. A negative one finds nothing, and the first
    // target's route decides.
    const index = Math.min(focusedIndex ?? 0, next.length - 1)
    const focused = next[index] ?? next.find(({ route }) => route === targets[0]!.route)
    const isSame =
      stack.length === next.length &&
      next.every(({ id, route, proportion }, i) => {
        const old = stack[i]!
        return old.id === id && old.route === route && Math.abs(old.proportion - proportion) < 0.001
      })
    // An unchanged stack keeps its array, so its readers aren't notified. The focus is set either
    // way and may move even when the result is false.
    if (!isSame) set(panelStackAtom, next)
    set(focusedPanelIdAtom, focused?.id ?? null)
    if (!isSame) set(panelArrivalsAtom, countArrival)
    return !isSame
  },
)

/** A panel is known by its place and route, then by its route, then by its place. */
function reuseIds(stack: PanelStackEntry[], targets: PanelTarget[]): PanelStackEntry[] {
  // Each panel is reused at most once, so two targets with the same route get two different ids.
  const taken = new Set<string>()
  return targets.map(({ route, proportion }, i) => {
    const free = stack.filter(({ id }) => !taken.has(id))
    const inPlace = free.find((entry) => entry === stack[i])
    // With A and B open, the targets B and A swap the ids along with the routes. A route that no
    // free panel shows takes over the panel in its place, or gets a new id if that is taken or
    // absent.
    const reused = inPlace?.route === route ? inPlace : (free.find((old) => old.route === route) ?? inPlace)
    const entry = createEntry(route, proportion, reused?.id)
    taken.add(entry.id)
    return entry
  })
}

export const resizePanelsAtom = atom(
  null,
  (get, set, leftIndex: number, rightIndex: number, leftProportion: number, rightProportion: number) => {
    const stack = get(panelStackAtom)
    if (leftIndex < 0 || rightIndex >= stack.length) return
    const proportions = new Map([
      [leftIndex, leftProportion],
      [rightIndex, rightProportion],
    ])
    // The shares are stored as given, without scaling: the two must add up to what they were
    // before, as when 0.5 and 0.25 become 0.4 and 0.35.
    set(
      panelStackAtom,
      stack.map((entry, i) => ({ ...entry, proportion: proportions.get(i) ?? entry.proportion })),
    )
  },
)

export const updateFocusedPanelRouteAtom = atom(null, (get, set, route: ViewRoute) => {
  const stack = get(panelStackAtom)
  const index = get(focusedPanelIndexAtom)
  const old = stack[index]
  // Id and share pass to the new route, so the panel stays the same one. Without an old entry the
  // id is undefined, and createEntry makes a new one.
  const entry = createEntry(route, old?.proportion ?? 1, old?.id)
  set(panelStackAtom, old ? stack.with(index, entry) : [entry])
  // Needed also when a panel was there: the index may have fallen back to 0 while the focused id
  // was null or unknown.
  set(focusedPanelIdAtom, entry.id)
  set(panelArrivalsAtom, countArrival)
})

/** Panels keep their pages while what these show gets another name. */
export const replacePanelRoutesAtom = atom(null, (get, set, replace: (route: ViewRoute) => ViewRoute) => {
  const stack = get(panelStackAtom)
  // `replace` must return the very same route for panels that it doesn't concern: their entries
  // then stay the same objects, and the stack is written only if one differs.
  const next = stack.map((entry) => {
    const route = replace(entry.route)
    return route === entry.route ? entry : createEntry(route, entry.proportion, entry.id)
  })
  if (next.some((entry, i) => entry !== stack[i])) set(panelStackAtom, next)
})

const focusPanelBeside = (step: 1 | -1) =>
  atom(null, (get, set) => {
    const stack = get(panelStackAtom)
    if (stack.length < 2) return
    // Adding the length keeps the remainder from going negative: a step back from index 0 of 3
    // gives (0 - 1 + 3) % 3 = 2, the last panel.
    const next = (get(focusedPanelIndexAtom) + step + stack.length) % stack.length
    set(focusedPanelIdAtom, stack[next]!.id)
    set(panelArrivalsAtom, countArrival)
  })

export const focusNextPanelAtom = focusPanelBeside(1)
export const focusPrevPanelAtom = focusPanelBeside(-1)
