import { callOverCuts } from '../../transport/call-over-cuts'
import { dispatchPageEvent } from '@/lib/page-events'
import { orSayWhyNot } from './say-why-not'

/** Also while the line is cut: the agent works on at the other end of it. */
export function stopSession(sessionId: string, api = window.desktopApi): Promise<void> {
  dispatchPageEvent('lumet:session-stopped', { sessionId })
  const asked = Date.now()
  return orSayWhyNot(
    callOverCuts(api, () => api.cancelProcessing(sessionId, false, Date.now() - asked)),
    'toast.failedToStopTask',
  )
}
