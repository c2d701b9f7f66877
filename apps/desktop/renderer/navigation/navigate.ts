import { routes, type Route } from './routes'

export { routes, type Route }

export interface NavigateOptions {
  /** Opens the route beside what is shown. */
  newPanel?: boolean
  /** Shows a list without choosing something in it. */
  skipAutoSelect?: boolean
}

const NAVIGATE_EVENT = 'lumet-agent-navigate'

/** Sends the window somewhere, from wherever in the page: `navigate(routes.view.allSessions(id))`. */
export function navigate(route: Route, options: NavigateOptions = {}): void {
  window.dispatchEvent(new CustomEvent(NAVIGATE_EVENT, { bubbles: true, detail: { route, ...options } }))
}

/** Gives back its undo. */
export function onNavigate(go: (request: NavigateOptions & { route: Route }) => void): () => void {
  const listener = (event: Event) => go((event as CustomEvent<NavigateOptions & { route: Route }>).detail)
  window.addEventListener(NAVIGATE_EVENT, listener)
  return () => window.removeEventListener(NAVIGATE_EVENT, listener)
}
