import { useAtomValue, useSetAtom, useStore } from 'jotai'
import { useEffect, useEffectEvent } from 'react'
import { callOverCuts } from '../../../transport/call-over-cuts'
import { diagnosisKey, diagnosisSessionsAtom, keepDiagnosisAtom } from '@/atoms/diagnosis-sessions'
import { diagnosisDatabaseAtom } from '@/atoms/draft-session'
import { DBA_DRAFT_ID } from '@/atoms/page-cells'
import { useAppShellContext } from '@/contexts/app-shell-context'
import type { SendMessage } from '@/contexts/chat-context'
import { useShownSession } from '@/hooks/use-shown-session'
import { navigationStateAtom } from '@/navigation/current-view'
import { useFirstSend } from '../chat/use-first-send'

/**
 * The session in which a data source is diagnosed. It begins with the first message, and stays while the window does. Its
 * agent asks the chosen database.
 */
export function useDiagnosisSession(workspaceId: string, dataSourceId: string, database: string | undefined) {
  const key = diagnosisKey(workspaceId, dataSourceId)
  const store = useStore()
  const { onSendMessage } = useAppShellContext()
  const kept = useAtomValue(diagnosisSessionsAtom).get(key)
  const keep = useSetAtom(keepDiagnosisAtom)
  // It may have been deleted elsewhere.
  const { isMissing } = useShownSession(kept ?? DBA_DRAFT_ID)
  const sessionId = isMissing ? undefined : kept

  const pointToSource = useEffectEvent(() => {
    if (!sessionId) return
    // Its chat may have been given another one in the list of sessions.
    const api = window.desktopApi
    void callOverCuts(api, () =>
      api.setSessionDataSource(workspaceId, sessionId, dataSourceId, database),
    ).catch(() => {})
  })
  const setDatabase = useSetAtom(diagnosisDatabaseAtom)
  useEffect(() => {
    setDatabase(database)
    pointToSource()
  }, [database, setDatabase])

  const begin = useFirstSend({
    draftId: DBA_DRAFT_ID,
    // Another one may have been selected meanwhile.
    show: (id, options) => keep(diagnosisKey(workspaceId, options.dataSourceId ?? dataSourceId), id),
    isShown: () => store.get(navigationStateAtom).navigator === 'dbaDiagnostics',
  })
  const send: SendMessage = (...message) =>
    sessionId ? onSendMessage(sessionId, ...message) : begin(...message)
  return { sessionId, send, forget: () => keep(key, undefined) }
}
