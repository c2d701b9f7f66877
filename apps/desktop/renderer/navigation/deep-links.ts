import { i18n } from '@lumet/shared/i18n/setup'
import type { DeepLinkTarget } from '@lumet/shared/protocol/deep-link'
import { toast } from 'sonner'
import { navigate, type Route } from './navigate'
import { parseRouteToNavigationState } from './navigation-state'

/** Anybody can make a link: it opens views and prefills a first message, and asks before it does more. */
export function openDeepLink(target: DeepLinkTarget): void {
  const route = target.view ?? buildActionRoute(target)
  if (!route) return
  if (parseRouteToNavigationState(route)) return navigate(route as Route)
  if (!route.startsWith('action/')) {
    toast.error(i18n.t('toast.invalidLink'), { description: i18n.t('toast.invalidLinkDesc') })
    return
  }
  const harmless = withoutDecisions(route)
  if (harmless) return navigate(harmless)
  toast(i18n.t('toast.linkAsks'), {
    description: decodeURIComponent(route.slice('action/'.length)),
    duration: Infinity,
    closeButton: true,
    action: { label: i18n.t('common.confirm'), onClick: () => navigate(route as Route) },
  })
}

function buildActionRoute({ action, actionParams = {} }: DeepLinkTarget): string | null {
  if (!action) return null
  const { id, ...others } = actionParams
  const query = String(new URLSearchParams(others))
  return `action/${action}${id ? `/${id}` : ''}${query && `?${query}`}`
}

/** A new chat with the given text, which the user sends. Null for actions that leave the user nothing to decide. */
function withoutDecisions(route: string): Route | null {
  const [path, query] = route.split('?')
  if (path !== 'action/new-session') return null
  const params = new URLSearchParams(query)
  params.delete('send')
  params.delete('mode')
  return `action/new-session?${params}`
}
