import { sessionAtomFamily } from '@/atoms/sessions'
import { dispatchPageEvent } from '@/lib/page-events'
import { callOverCuts } from '../../transport/call-over-cuts'
import type { Store } from './root'
import { orSayWhyNot } from './say-why-not'

/** Also while the line is cut: the agent works on at the other end of it. */
export function stopSession(store: Store, sessionId: string, api = window.desktopApi): Promise<void> {
  dispatchPageEvent('lumet:session-stopped', { sessionId })
  const asked = Date.now()
  // On a slow line, somebody else's turn may have begun by the time the stop arrives.
  const seen = store
    .get(sessionAtomFamily(sessionId))
    ?.messages.findLast(({ role, isQueued }) => role === 'user' && !isQueued)
  return orSayWhyNot(
    callOverCuts(api, () => api.cancelProcessing(sessionId, false, Date.now() - asked, seen?.id)),
    'toast.failedToStopTask',
  )
}
