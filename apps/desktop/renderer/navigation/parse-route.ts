/*
 * Reads a route text into one flat shape: a name, an optional id and text parameters. The compound
 * parser has the first say, and what it yields is renamed by nameView; whatever it leaves must
 * begin with "action" or ends as null.
 */
import { DEFAULT_SETTINGS_SUBPAGE } from '@lumet/shared/config/menus/settings-pages'
import { isCompoundRoute, parseCompoundRoute, type ParsedCompoundRoute } from './compound-route'

export interface ParsedRoute {
  type: 'action' | 'view'
  name: string
  id?: string
  params: Record<string, string>
}

/** Null for what is no route. */
export function parseRoute(route: string): ParsedRoute | null {
  const compound = isCompoundRoute(route) ? parseCompoundRoute(route) : null
  return compound ? nameView(compound) : parseActionRoute(route)
}

function parseActionRoute(route: string): ParsedRoute | null {
  // Only the text between the first and second "?" is the query, so a literal "?" within a value
  // has to be encoded.
  const [path = '', query] = route.split('?')
  const [first, name, id] = path.split('/').filter(Boolean)
  if (first !== 'action' || !name) return null
  const params = Object.fromEntries(new URLSearchParams(query))
  return { type: 'action', name, ...(id && { id }), params }
}

/** Views in the words of actions: a name, and what it is about. */
function nameView({ navigator, sessionFilter, details }: ParsedCompoundRoute): ParsedRoute {
  const view = (name: string, id?: string, params: Record<string, string> = {}): ParsedRoute => ({
    type: 'view',
    name,
    ...(id && { id }),
    params,
  })
  switch (navigator) {
    case 'settings':
      return view(!details || details.type === DEFAULT_SETTINGS_SUBPAGE ? 'settings' : details.type)
    case 'sessions': {
      const { kind, ...ids } = sessionFilter ?? { kind: 'allSessions' }
      return details
        ? view('session', details.id, { filter: kind, ...ids })
        : view(kind, Object.values<string>(ids)[0])
    }
    case 'sources':
    case 'skills':
    case 'automations':
      return details ? view(`${details.type}-info`, details.id) : view(navigator)
    default:
      // Named after the navigator, not the item type, so a marketplace skill gives
      // "skillMarketplace-info".
      return details ? view(`${navigator}-info`, details.id) : view(navigator)
  }
}
