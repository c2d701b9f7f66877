import { showHidden } from '@lumet/core/show-hidden'
import { i18n } from '@lumet/shared/i18n/setup'
import type { DeepLinkTarget } from '@lumet/shared/protocol/deep-link'
import { toast } from 'sonner'
import { sessionMetaMapAtom } from '@/atoms/sessions'
import { getSessionTitle } from '@/lib/sessions/session-title'
import { dismissWhenLeaving } from '@/operations/leave-server'
import type { Root } from '@/operations/root'
import { createSessionActions } from '@/operations/session-actions'
import { navigate, type Route } from './navigate'
import { parseRouteToNavigationState } from './navigation-state'
import { parseRoute } from './parse-route'

/** Anybody can make a link: it opens views and prefills a first message, and asks before it does more. */
export function openDeepLink(root: Root, target: DeepLinkTarget): void {
  const route = target.view ?? buildActionRoute(target)
  if (!route) return
  if (parseRouteToNavigationState(route)) return navigate(route as Route)
  if (!route.startsWith('action/')) {
    toast.error(i18n.t('toast.invalidLink'), { description: i18n.t('toast.invalidLinkDesc') })
    return
  }
  const harmless = withoutDecisions(route)
  if (harmless) return navigate(harmless)
  const { name, id = '', params } = parseRoute(route) ?? { name: '', params: {} }
  const session = root.store.get(sessionMetaMapAtom).get(id)
  const title = session && getSessionTitle(session)
  if (name === 'delete-session') {
    if (session) void createSessionActions(root).onDeleteSession(id, false, title)
    return
  }
  const subject = title === undefined ? id : `“${title}”`
  const question = toast(i18n.t('toast.linkAsks'), {
    description: showHidden([name, subject, ...Object.values(params)].filter(Boolean).join(' ')),
    duration: Infinity,
    closeButton: true,
    action: { label: i18n.t('common.confirm'), onClick: () => navigate(route as Route) },
  })
  dismissWhenLeaving(question)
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
  // They could show another text than the message has.
  params.delete('badges')
  return `action/new-session?${params}`
}
