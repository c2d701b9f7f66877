import type { ViewRoute } from './compound-route'
import { buildRouteFromNavigationState, parseRouteToNavigationState } from './navigation-state'
import type { PanelTarget } from './panel-stack'

/** What the page's address says about the window. */
export interface ShownPanels {
  panels: PanelTarget[]
  focusedIndex: number
  /** As the address writes it. */
  sidebar?: string
  workspaceSlug?: string
}

const PLACE = ['ws', 'route', 'panels', 'fi', 'sidebar']

/** Takes the place from another address. What else stands in the query stays there. */
export function replacePlace(query: string, other: string): string {
  const params = new URLSearchParams(query)
  const place = new URLSearchParams(other)
  for (const name of PLACE) {
    params.delete(name)
    if (place.has(name)) params.set(name, place.get(name)!)
  }
  return `?${params}`
}

export function writeAddress(query: string, shown: ShownPanels): string {
  const params = new URLSearchParams(query)
  const { panels, focusedIndex, sidebar, workspaceSlug } = shown
  const put = (name: string, value: string | undefined) =>
    value === undefined ? params.delete(name) : params.set(name, value)
  const several = panels.length > 1
  if (workspaceSlug) params.set('ws', workspaceSlug)
  put('route', panels[focusedIndex]?.route)
  const entries = panels.map(({ route, proportion }) => `${route}:${proportion.toFixed(4)}`)
  put('panels', several ? entries.join() : undefined)
  put('fi', several ? String(focusedIndex) : undefined)
  put('sidebar', sidebar)
  return `?${params}`
}

/** No panels when the address names none that can be shown. */
export function readAddress(query: string): Pick<ShownPanels, 'panels' | 'focusedIndex'> {
  const params = new URLSearchParams(query)
  const entries = params.get('panels')?.split(',').filter(Boolean) ?? []
  if (entries.length === 0) {
    const route = params.get('route')
    if (!route || !parseRouteToNavigationState(route)) return { panels: [], focusedIndex: 0 }
    return { panels: [{ route: normalizePanelRouteForReconcile(route), proportion: 1 }], focusedIndex: 0 }
  }
  const panels = entries.map((entry) => {
    const { route, proportion } = splitEntry(entry)
    return { route: normalizePanelRouteForReconcile(route), proportion: Number(proportion ?? 0) }
  })
  return { panels, focusedIndex: readFocusedIndex(params, entries.length) }
}

/** As it was written: a list without an item is a new chat, not the last one. */
function normalizePanelRouteForReconcile(route: string): ViewRoute {
  const state = parseRouteToNavigationState(route)
  const isComplete = !state || ('details' in state && state.details)
  return isComplete ? (route as ViewRoute) : buildRouteFromNavigationState(state)
}

/** Shows the route where the address has its focused panel. */
export function applyFocusedRouteToSearchParams(query: string, route: string): string {
  const params = new URLSearchParams(query)
  params.set('route', route)
  const entries = params.get('panels')?.split(',').filter(Boolean) ?? []
  if (entries.length > 0) {
    const index = readFocusedIndex(params, entries.length)
    const { proportion } = splitEntry(entries[index]!)
    entries[index] = proportion === undefined ? route : `${route}:${proportion}`
    params.set('panels', entries.join())
    params.set('fi', String(index))
  }
  return `?${params}`
}

function splitEntry(entry: string): { route: string; proportion?: string } {
  const [, route, proportion] = /^(.+):(0(?:\.\d+)?|1(?:\.0+)?)$/.exec(entry) ?? []
  return route ? { route, proportion } : { route: entry }
}

function readFocusedIndex(params: URLSearchParams, count: number): number {
  const index = parseInt(params.get('fi') ?? '', 10) || 0
  return Math.min(Math.max(index, 0), count - 1)
}

/** Two places with the same key are one step for Back and Forward. Widths are no part of it. */
export function buildSemanticHistoryKey(shown: ShownPanels): string {
  const { panels, focusedIndex, sidebar, workspaceSlug } = shown
  return [workspaceSlug ?? '', panels.map(({ route }) => route).join('|'), focusedIndex, sidebar ?? ''].join(
    '::',
  )
}
