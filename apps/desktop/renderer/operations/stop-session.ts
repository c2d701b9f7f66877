import { sessionAtomFamily } from '@/atoms/sessions'
import { dispatchPageEvent } from '@/lib/page-events'
import { callOverCuts } from '../../transport/call-over-cuts'
import { requireShownServer, watchServer } from './leave-server'
import type { Store } from './root'
import { orSayWhyNot } from './say-why-not'

/** Also while the line is cut: the agent works on at the other end of it. */
export function stopSession(store: Store, sessionId: string, api = window.desktopApi): Promise<void> {
  dispatchPageEvent('lumet:session-stopped', { sessionId })
  const asked = Date.now()
  const said = store.get(sessionAtomFamily(sessionId))?.messages.filter(({ role }) => role === 'user') ?? []
  const waiting = said.filter(({ isQueued }) => isQueued)
  // On a slow line, somebody else's turn may have begun by the time the stop arrives.
  const seen = [...said.filter(({ isQueued }) => !isQueued).slice(-1), ...waiting].map(({ id }) => id)
  const isHere = watchServer({ store })
  const stop = async () => {
    requireShownServer({ store }, isHere)
    await api.cancelProcessing(sessionId, false, Date.now() - asked, seen)
  }
  return orSayWhyNot(callOverCuts(api, stop), 'toast.failedToStopTask')
}
