import { isInterruptionNote, lacksEnd } from '@lumet/shared/sessions/interruption-note'
import { useEffect, useEffectEvent } from 'react'
import { useLastWorkflow } from '@/components/ontology/use-running-workflow'

/** Tells when the agent that wrote a database's models last was stopped on the way, as by the end of the app: some are missing. */
export function useCutGeneration(
  place: { workspaceId: string; dataSourceId: string; database: string },
  onCut: () => void,
): void {
  const sessionId = useLastWorkflow('ontology-generate-yaml', place)
  const tell = useEffectEvent(onCut)
  useEffect(() => {
    if (!sessionId) return
    let isWanted = true
    window.desktopApi.getSessionMessages(sessionId).then(
      (session) => {
        const { messages = [] } = session ?? {}
        const last = messages.at(-1)
        const isCut = last && (lacksEnd(messages) || last.role === 'error' || isInterruptionNote(last))
        if (isWanted && isCut) tell()
      },
      (error: unknown) => console.warn('Failed to read how the semantic models were written:', error),
    )
    return () => {
      isWanted = false
    }
  }, [sessionId])
}
