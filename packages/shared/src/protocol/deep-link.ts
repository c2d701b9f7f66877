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

const VIEW_PREFIXES = ['allSessions', 'flagged', 'state', 'sources', 'settings', 'skills', 'skillMarketplace']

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

  if (path[0] !== 'workspace') {
    const route = parseRoute(path, url.searchParams)
    return route && { ...route, ...mode }
  }
  const [, workspaceId, ...rest] = path
  return workspaceId ? { workspaceId, ...parseRoute(rest, url.searchParams), ...mode } : null
}

function parseRoute([first, ...rest]: string[], query: URLSearchParams): DeepLinkTarget | null {
  if (first !== undefined && VIEW_PREFIXES.includes(first)) return { view: [first, ...rest].join('/') }
  if (first !== 'action') return null
  const [action, id] = rest
  const given = [...query].filter(([name]) => !WINDOW_PARAMETERS.includes(name))
  const actionParams = Object.fromEntries([...(id ? [['id', id]] : []), ...given]) as Record<string, string>
  return { ...(action && { action }), actionParams }
}
