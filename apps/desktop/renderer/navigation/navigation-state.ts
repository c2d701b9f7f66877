/*
 * Turns route strings into navigation states and back, and does the same for the right sidebar,
 * which travels as a parameter of its own. Parsing goes through the compound route, whose id and
 * filters are sorted into the fields that the navigator's state has. Building a route reverses
 * this but ignores the sidebar, so whoever needs both must also call buildRightSidebarParam.
 */
import type { SettingsSubpage } from '@lumet/shared/config/menus/settings-pages'
import {
  buildCompoundRoute,
  isCompoundRoute,
  parseCompoundRoute,
  type ParsedCompoundRoute,
  type ViewRoute,
} from './compound-route'
import type { NavigationState, RightSidebarPanel } from './navigation-types'

export const DEFAULT_NAVIGATION_STATE: NavigationState = {
  navigator: 'sessions',
  filter: { kind: 'allSessions' },
  details: null,
}

/** Null for actions and for what is no route. The right sidebar stands beside the route in the page's address. */
export function parseRouteToNavigationState(route: string, sidebar?: string | null): NavigationState | null {
  const parsed = isCompoundRoute(route) ? parseCompoundRoute(route) : null
  if (!parsed) return null
  const rightSidebar = parseRightSidebarParam(sidebar)
  // Without a sidebar the key is left out, not set to undefined.
  return { ...toState(parsed), ...(rightSidebar && { rightSidebar }) }
}

function toState(parsed: ParsedCompoundRoute): NavigationState {
  const { navigator, details, sessionFilter, sourceFilter, automationFilter } = parsed
  // One id serves for sessions, sources, skills and the rest; the navigator decides under which
  // name it is kept.
  const id = details?.id
  switch (navigator) {
    // A sessions state must have a filter, so a route without one means all sessions. For sources
    // and automations the key is left out instead.
    case 'sessions':
      return {
        navigator,
        filter: sessionFilter ?? { kind: 'allSessions' },
        details: id ? { type: 'session', sessionId: id } : null,
      }
    case 'sources':
      return {
        navigator,
        ...(sourceFilter && { filter: sourceFilter }),
        details: id ? { type: 'source', sourceSlug: id } : null,
      }
    case 'automations':
      return {
        navigator,
        ...(automationFilter && { filter: automationFilter }),
        details: id ? { type: 'automation', automationId: id } : null,
      }
    case 'settings':
      return { navigator, subpage: id as SettingsSubpage }
    case 'skills':
      return { navigator, details: id ? { type: 'skill', skillSlug: id } : null }
    case 'skillMarketplace':
      return { navigator, details: id ? { type: 'marketplaceSkill', skillId: id } : null }
    case 'monitoring':
    case 'knowledgeBase':
      return { navigator, details: null }
    default:
      return { navigator }
  }
}

export function buildRouteFromNavigationState(state: NavigationState): ViewRoute {
  // Without an id the details are null and the type goes unused, which gives the route of the list
  // alone.
  const build = (type: string, id?: string, filters: Partial<ParsedCompoundRoute> = {}) =>
    buildCompoundRoute({ navigator: state.navigator, ...filters, details: id ? { type, id } : null })
  switch (state.navigator) {
    case 'sessions':
      return build('session', state.details?.sessionId, { sessionFilter: state.filter })
    case 'sources':
      return build('source', state.details?.sourceSlug, { sourceFilter: state.filter })
    case 'automations':
      return build('automation', state.details?.automationId, { automationFilter: state.filter })
    case 'settings':
      // Settings have no details of their own: the subpage goes in as the id, where toState reads
      // it again.
      return build(state.subpage, state.subpage)
    case 'skills':
      return build('skill', state.details?.skillSlug)
    case 'skillMarketplace':
      return build('marketplaceSkill', state.details?.skillId)
    default:
      return state.navigator
  }
}

export function parseRightSidebarParam(value?: string | null): RightSidebarPanel | undefined {
  // An explicit 'none' becomes a panel, while a missing or unknown value gives undefined.
  if (value === 'history' || value === 'none') return { type: value }
  if (value !== 'files' && !value?.startsWith('files/')) return undefined
  // 'files/src/a.ts' gives 'src/a.ts'. Plain 'files' is shorter than the prefix and gives an empty
  // string, so the path is left out.
  const path = value.slice('files/'.length)
  return path ? { type: 'files', path } : { type: 'files' }
}

/** Undefined when the address has nothing to say. */
export function buildRightSidebarParam(panel?: RightSidebarPanel): string | undefined {
  // A panel of type 'none' is not written, so it comes back from the address as undefined.
  if (!panel || panel.type === 'none') return undefined
  return panel.type === 'files' && panel.path ? `files/${panel.path}` : panel.type
}
