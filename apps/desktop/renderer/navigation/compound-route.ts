/*
 * Translates between the text of a view route and its parts. `parseCompoundRoute` chooses by the
 * first segment, then reads an optional filter and an optional item, written as a keyword and an
 * id. `buildCompoundRoute` goes the other way with the same keywords, so a change to one needs the
 * same change to the other. The many session prefixes, such as `flagged` or `label`, all become
 * the one navigator `sessions` with a different filter.
 */
import { DEFAULT_SETTINGS_SUBPAGE, isValidSettingsSubpage } from '@lumet/shared/config/menus/settings-pages'
import { VIEW_PREFIXES } from '@lumet/shared/protocol/deep-link'
import {
  AUTOMATION_TYPES,
  SOURCE_TYPES,
  type AutomationFilter,
  type NavigatorType,
  type SessionFilter,
  type SourceFilter,
} from './navigation-types'

/** The parts of a view route. */
export interface ParsedCompoundRoute {
  navigator: NavigatorType
  /** Of sessions, always. */
  sessionFilter?: SessionFilter
  /**
   * Left out when the route names no type, which means sources of all types.
   */
  sourceFilter?: SourceFilter
  automationFilter?: AutomationFilter
  /** Of settings always: both are the page's id. */
  details: { type: string; id: string } | null
}

type Prefix = (typeof VIEW_PREFIXES)[number]
export type ViewRoute = Prefix | `${Prefix}/${string}`

/**
 * Looks at the first segment only. `state` alone passes here, yet `parseCompoundRoute` returns
 * null for it, as its id is missing.
 */
export function isCompoundRoute(route: string): route is ViewRoute {
  return isPrefix(route.split('/', 1)[0]!)
}

function isPrefix(segment: string): segment is Prefix {
  return (VIEW_PREFIXES as readonly string[]).includes(segment)
}

/** Null for what is no view route. */
export function parseCompoundRoute(route: string): ParsedCompoundRoute | null {
  // Empty segments are dropped, so doubled slashes and one at the end do no harm.
  const [first = '', ...rest] = route.split('/').filter(Boolean)
  if (!isPrefix(first)) return null
  // Without a default, the compiler asks for the parts of a new view.
  switch (first) {
    case 'settings': {
      const page = rest[0] ?? DEFAULT_SETTINGS_SUBPAGE
      // `settings` alone means the default page, but an unknown page makes the whole route
      // invalid.
      return isValidSettingsSubpage(page) ? { navigator: first, details: { type: page, id: page } } : null
    }
    case 'sources': {
      const list = parseList(rest, 'source', SOURCE_TYPES)
      if (!list) return null
      const { type: sourceType, details } = list
      return { navigator: first, ...(sourceType && { sourceFilter: { kind: 'type', sourceType } }), details }
    }
    case 'automations': {
      const list = parseList(rest, 'automation', AUTOMATION_TYPES)
      if (!list) return null
      const { type: automationType, details } = list
      const filter = automationType && { automationFilter: { kind: 'type' as const, automationType } }
      return { navigator: first, ...filter, details }
    }
    case 'skills': {
      const list = parseList(rest, 'skill')
      // A null list stays null here, while a list without an item gives details that are null.
      return list && { navigator: first, details: list.details }
    }
    case 'skillMarketplace': {
      const list = parseList(rest, 'skill')
      if (!list) return null
      // The route says `skill` in both places. The type is changed so that a marketplace skill is
      // not taken for one from the `skills` list.
      return { navigator: first, details: list.details && { ...list.details, type: 'marketplaceSkill' } }
    }
    case 'dataSources':
    case 'dbaDiagnostics':
    case 'ontology':
    case 'monitoring':
    case 'knowledgeBase':
      return { navigator: first, details: null }
    case 'allSessions':
    case 'flagged':
    case 'archived':
      return parseSessions({ kind: first }, rest)
    case 'state':
      // The state's id is required and taken as it stands, just as `buildSessionFilter` writes it.
      return rest[0] ? parseSessions({ kind: first, stateId: rest[0] }, rest.slice(1)) : null
    case 'label':
    case 'view': {
      // Decoded only after the split, so a label 'a/b', written as 'label/a%2Fb', stays one
      // segment. A missing id or a broken escape makes the route invalid.
      const id = rest[0] && decode(rest[0])
      if (!id) return null
      return parseSessions(
        first === 'label' ? { kind: first, labelId: id } : { kind: first, viewId: id },
        rest.slice(1),
      )
    }
  }
}

/** Always in the one form that the builders write too. */
export function buildCompoundRoute(parsed: ParsedCompoundRoute): ViewRoute {
  const { navigator, details } = parsed
  // Without details the route ends at the list: `sources`, against `sources/source/x` with them.
  const withItem = (list: ViewRoute, keyword: string): ViewRoute =>
    details ? `${list}/${keyword}/${details.id}` : list
  switch (navigator) {
    case 'settings':
      return `settings/${details?.type ?? DEFAULT_SETTINGS_SUBPAGE}`
    case 'sources': {
      const type = parsed.sourceFilter?.sourceType
      return withItem(type ? `sources/${type}` : 'sources', 'source')
    }
    case 'automations': {
      const type = parsed.automationFilter?.automationType
      return withItem(type ? `automations/${type}` : 'automations', 'automation')
    }
    case 'skills':
    case 'skillMarketplace':
      // The keyword is fixed rather than taken from `details.type`, which is `marketplaceSkill`
      // for one of the two.
      return withItem(navigator, 'skill')
    case 'sessions':
      return withItem(buildSessionFilter(parsed.sessionFilter), 'session')
    case 'dataSources':
    case 'dbaDiagnostics':
    case 'ontology':
    case 'monitoring':
    case 'knowledgeBase':
      return navigator
  }
}

/**
 * Ids of labels and views are encoded because they may hold slashes. The kinds without an id are
 * prefixes themselves and are returned as they are.
 */
function buildSessionFilter(filter: SessionFilter = { kind: 'allSessions' }): ViewRoute {
  switch (filter.kind) {
    case 'state':
      return `state/${filter.stateId}`
    case 'label':
      return `label/${encodeURIComponent(filter.labelId)}`
    case 'view':
      return `view/${encodeURIComponent(filter.viewId)}`
    default:
      return filter.kind
  }
}

/** What does not name a session after the filter is passed over. */
function parseSessions(sessionFilter: SessionFilter, rest: string[]): ParsedCompoundRoute {
  return { navigator: 'sessions', sessionFilter, details: parseItem(rest, 'session') }
}

interface ParsedList<Type> {
  type?: Type
  details: ParsedCompoundRoute['details']
}

/**
 * Stricter than `parseSessions`: if the first segment is neither a known type nor the start of an
 * item, the result is null and the route is refused. After a known type, what is no item is passed
 * over.
 */
function parseList<Type extends string = never>(
  segments: string[],
  keyword: string,
  types: readonly Type[] = [],
): ParsedList<Type> | null {
  if (segments.length === 0) return { details: null }
  // Lists without types pass none, so nothing is found and the segments must be an item.
  const type = types.find((type) => type === segments[0])
  if (type) return { type, details: parseItem(segments.slice(1), keyword) }
  const details = parseItem(segments, keyword)
  return details && { details }
}

/**
 * Segments after the id are ignored: 'session/a/b' gives the session 'a'. A keyword without an id
 * gives null.
 */
function parseItem([word, id]: string[], keyword: string): ParsedCompoundRoute['details'] {
  return word === keyword && id ? { type: keyword, id } : null
}

/**
 * `decodeURIComponent` throws on a broken escape such as '%E0%'; null lets the caller refuse the
 * route instead.
 */
function decode(segment: string): string | null {
  try {
    return decodeURIComponent(segment)
  } catch {
    return null
  }
}
