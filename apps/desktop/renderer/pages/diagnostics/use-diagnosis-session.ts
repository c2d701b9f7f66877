import { useAtomValue, useSetAtom, useStore } from 'jotai'
import { useEffect, useEffectEvent } from 'react'
import { callOverCuts } from '../../../transport/call-over-cuts'
import { diagnosisKey, diagnosisSessionsAtom, keepDiagnosisAtom } from '@/atoms/diagnosis-sessions'
import { diagnosisDatabaseAtom } from '@/atoms/draft-session'
import { DBA_DRAFT_ID } from '@/atoms/page-cells'
import { sessionAtomFamily } from '@/atoms/sessions'
import { useAppShellContext } from '@/contexts/app-shell-context'
import type { SendMessage } from '@/contexts/chat-context'
import { useSessionField } from '@/hooks/use-session-field'
import { useShownSession } from '@/hooks/use-shown-session'
import { navigationStateAtom } from '@/navigation/current-view'
import { useFirstSend } from '../chat/use-first-send'

/** What the diagnosis that was begun is about. The page may have been left since the user chose it. */
export function useAskedDatabase(workspaceId: string, dataSourceId: string): string | undefined {
  const kept = useAtomValue(diagnosisSessionsAtom).get(diagnosisKey(workspaceId, dataSourceId)) ?? ''
  const database = useSessionField(kept, 'database')
  return useSessionField(kept, 'dataSourceId') === dataSourceId ? database : undefined
}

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

  /** Its chat may have been given another one in the list of sessions, or in another window. */
  const pointToSource = () => {
    if (!sessionId) return
    const asked = store.get(sessionAtomFamily(sessionId))
    if (asked?.dataSourceId === dataSourceId && (!database || asked.database === database)) return
    const api = window.desktopApi
    void callOverCuts(api, () =>
      api.setSessionDataSource(workspaceId, sessionId, dataSourceId, database),
    ).catch(() => {})
  }
  const pointToChosen = useEffectEvent(pointToSource)
  const setDatabase = useSetAtom(diagnosisDatabaseAtom)
  useEffect(() => {
    setDatabase(database)
    pointToChosen()
  }, [database, setDatabase])

  const begin = useFirstSend({
    draftId: DBA_DRAFT_ID,
    // Another one may have been selected meanwhile.
    show: (id, options) => keep(diagnosisKey(workspaceId, options.dataSourceId ?? dataSourceId), id),
    isShown: () => store.get(navigationStateAtom).navigator === 'dbaDiagnostics',
  })
  const send: SendMessage = (...message) => {
    if (!sessionId) return begin(...message)
    // The server takes them in this order.
    pointToSource()
    return onSendMessage(sessionId, ...message)
  }
  return { sessionId, send, forget: () => keep(key, undefined) }
}
