import type { FileAttachment } from '@lumet/shared/utils/file-attachments'
import { useEffect, useRef, useState } from 'react'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { usePageEvent } from '@/hooks/use-page-event'
import { dispatchPageEvent } from '@/lib/page-events'

const LATE_DRAFT_READS = 10
const LATE_DRAFT_INTERVAL_MS = 50

/** What is typed and attached in a session's composer. It is kept outside of what is drawn, so it is read, not watched. */
export function useSessionDraft(sessionId: string) {
  const shell = useAppShellContext()
  const { getDraft, hydrateDraftAttachments } = shell
  const [text, setText] = useState(() => getDraft(sessionId))
  const [attachments, setAttachments] = useState<FileAttachment[]>([])
  const latest = useRef(text)
  const show = (next: string) => {
    latest.current = next
    setText(next)
  }

  useEffect(() => {
    // Whoever opens a session may put a text into its composer right after.
    let reads = 0
    const timer = setInterval(() => {
      const stored = getDraft(sessionId)
      const isLate = stored !== '' && stored !== latest.current
      if (isLate) show(stored)
      if (isLate || ++reads === LATE_DRAFT_READS) clearInterval(timer)
    }, LATE_DRAFT_INTERVAL_MS)
    return () => clearInterval(timer)
  }, [sessionId, getDraft])

  useEffect(() => {
    let isCurrent = true
    void hydrateDraftAttachments(sessionId).then((stored) => {
      if (isCurrent && stored.length > 0) setAttachments(stored)
    })
    return () => {
      isCurrent = false
    }
    // Once: under a new id the session keeps what it shows.
  }, [])

  usePageEvent('lumet:restore-input', (restored) => {
    if (restored.sessionId === sessionId && restored.text !== latest.current) show(restored.text)
  })

  return {
    text,
    attachments,
    changeText: (next: string) => {
      show(next)
      shell.onInputChange(sessionId, next)
      // Another panel may show the same session: what was sent here must not wait there to be sent again.
      dispatchPageEvent('lumet:restore-input', { sessionId, text: next })
    },
    changeAttachments: (next: FileAttachment[]) => {
      setAttachments(next)
      shell.onAttachmentsChange(sessionId, next)
    },
  }
}
