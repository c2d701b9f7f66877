import { DEEP_LINK_SCHEME } from '../utils/external-url'

/** Where an address of the app's own scheme leads. */
export interface DeepLinkTarget {
  /** Without it, the window that is active now. */
  workspaceId?: string
  view?: string
  action?: string
  actionParams?: Record<string, string>
  /** Asks for a new window: a small one or a usual one. */
  windowMode?: 'focused' | 'full'
}

/** The first segments of the addresses of views. */
export const VIEW_PREFIXES = [
  'allSessions',
  'flagged',
  'archived',
  'state',
  'label',
  'view',
  'sources',
  'skills',
  'skillMarketplace',
  'automations',
  'dataSources',
  'dbaDiagnostics',
  'ontology',
  'monitoring',
  'knowledgeBase',
  'settings',
] as const

/** Their ids may hold a slash, so that views know them in this form only. */
const ENCODED_FILTERS = ['label', 'view']

/** These say how to open, not what. */
const WINDOW_PARAMETERS = ['window', 'sidebar']

/** Null for whatever leads nowhere in the app. */
export function parseDeepLink(link: string): DeepLinkTarget | null {
  if (!URL.canParse(link)) return null
  const url = new URL(link)
  if (url.protocol !== `${DEEP_LINK_SCHEME}:`) return null
  const path = [url.hostname, ...url.pathname.split('/').filter(Boolean)]
  const windowMode = url.searchParams.get('window')
  const mode: DeepLinkTarget = windowMode === 'focused' || windowMode === 'full' ? { windowMode } : {}

  try {
    if (path[0] !== 'workspace') {
      const route = parseRoute(path, url.searchParams)
      return route && { ...route, ...mode }
    }
    const [, workspaceId, ...rest] = path
    return workspaceId ? { workspaceId, ...parseRoute(rest, url.searchParams), ...mode } : null
  } catch {
    // A percent sign that begins no letter.
    return null
  }
}

function parseRoute([first, ...rest]: string[], query: URLSearchParams): DeepLinkTarget | null {
  if (VIEW_PREFIXES.some((prefix) => prefix === first)) {
    const isEncoded = (i: number) => i === 0 && ENCODED_FILTERS.includes(first!)
    const segments = rest.map((segment, i) => (isEncoded(i) ? segment : decodeURIComponent(segment)))
    return { view: [first, ...segments].join('/') }
  }
  if (first !== 'action') return null
  const [action, id] = rest.map(decodeURIComponent)
  const given = [...query].filter(([name]) => !WINDOW_PARAMETERS.includes(name))
  const actionParams = Object.fromEntries([...(id ? [['id', id]] : []), ...given]) as Record<string, string>
  return { ...(action && { action }), actionParams }
}
