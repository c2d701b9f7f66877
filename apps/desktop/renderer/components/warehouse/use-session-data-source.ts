import { useAtom, useAtomValue } from 'jotai'
import { useEffect, useState } from 'react'
import { toast } from 'sonner'
import { dataSourceRefreshAtom, sessionDataSourceAtomFamily } from '@/atoms/data-sources'
import { isUnsentChat, NEW_SESSION_DRAFT_ID, unsentChatAtomFamily } from '@/atoms/page-cells'
import { useBoundDataSource } from '@/hooks/use-bound-data-source'

export interface SessionDataSourceOptions {
  workspaceId: string
  /** Without one, and with the draft's, the choice is for the session to come. */
  sessionId?: string
  /** What the session's record says. */
  sessionDataSourceId?: string
}

/** Bridges the time until the server has answered; a choice of another window is in its record only. */
const storageKey = (sessionId: string) => `tavrel-ds-${sessionId}`

/** The data source that a session's agent queries, and how to choose another one. */
export function useSessionDataSource({
  workspaceId,
  sessionId,
  sessionDataSourceId,
}: SessionDataSourceOptions) {
  const refresh = useAtomValue(dataSourceRefreshAtom)
  const [draft, setDraft] = useAtom(unsentChatAtomFamily(sessionId ?? NEW_SESSION_DRAFT_ID))
  const isDraft = !sessionId || isUnsentChat(sessionId)
  const bound = useBoundDataSource(workspaceId)
  const boundId = bound?.id
  const [recorded, setRecorded] = useAtom(sessionDataSourceAtomFamily(sessionId ?? NEW_SESSION_DRAFT_ID))
  const [asked, setAsked] = useState(0)

  useEffect(() => {
    if (isDraft) return
    let isCurrent = true
    window.desktopApi
      .getSessionDataSource(sessionId)
      .then((id) => {
        if (!isCurrent) return
        setRecorded({ id: id ?? undefined })
        if (id) sessionStorage.setItem(storageKey(sessionId), id)
      })
      .catch(() => {})
    return () => {
      isCurrent = false
    }
    // The record follows what other parts of this window choose for the session.
  }, [sessionId, isDraft, refresh, asked, sessionDataSourceId, setRecorded])

  const bridged = isDraft ? undefined : (sessionStorage.getItem(storageKey(sessionId)) ?? sessionDataSourceId)
  const chosenId = isDraft ? draft.createOptions.dataSourceId : recorded ? recorded.id : bridged
  const effectiveId = chosenId ?? boundId

  async function choose(id: string): Promise<void> {
    if (isDraft) {
      setDraft((old) => ({ ...old, createOptions: { ...old.createOptions, dataSourceId: id } }))
      return
    }
    sessionStorage.setItem(storageKey(sessionId), id)
    setRecorded({ id })
    try {
      await window.desktopApi.setSessionDataSource(workspaceId, sessionId, id)
    } catch (error) {
      // The engine may take it only with the next turn; the record tells whether it was chosen.
      const now = await window.desktopApi.getSessionDataSource(sessionId).catch(() => undefined)
      if (now !== id) toast.error((error as Error).message)
      setAsked((count) => count + 1)
    }
  }

  return {
    effectiveId,
    /** A distant server has not said yet which one it is. */
    isAwaited: !effectiveId && bound === undefined,
    /** The workspace's, when the session has another one. */
    usual: bound && effectiveId && bound.id !== effectiveId ? bound : undefined,
    choose,
  }
}
