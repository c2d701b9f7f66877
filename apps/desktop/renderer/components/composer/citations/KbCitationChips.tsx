/*
 * Draws a chip for each passage pinned to the current chat, and nothing at all without pins. The
 * list comes from an atom kept per session; loadKbCitations is run for it on mount and again when
 * the desktop API reports a change to the same session. Removing one chip and clearing them all
 * both go through setKbCitations, which is handed the whole list that is to remain.
 */
import type { KbCitationSummary } from '@lumet/shared/protocol/contracts/knowledge-base'
import { useAtomValue, useStore } from 'jotai'
import { BookOpen, X } from 'lucide-react'
import { useEffect } from 'react'
import { useTranslation } from 'react-i18next'
import { nameWith } from '@lumet/ui/lib/name-with'
import { kbCitationKey, kbCitationsAtomFamily } from '@/atoms/kb-citations'
import { useChat } from '@/contexts/chat-context'
import { dispatchFocusInputEvent } from '@/lib/focus/focus-input-events'
import { loadKbCitations, setKbCitations } from '@/operations/kb-citations'

/** The pinned passages, above the text field: the messages themselves show nothing of them. */
export function KbCitationChips() {
  const { t } = useTranslation()
  const store = useStore()
  const { sessionId } = useChat()
  const citations = useAtomValue(kbCitationsAtomFamily(sessionId))
  useEffect(() => {
    void loadKbCitations(store, sessionId)
    // React runs what the subscription returns as the effect's cleanup, on unmount and before the
    // effect runs for another session.
    return window.desktopApi.onTavrelKbSessionCitationsChanged((changedId) => {
      if (changedId === sessionId) void loadKbCitations(store, sessionId)
    })
  }, [store, sessionId])
  // Stands after the hooks, since React needs the same ones in the same order at each render.
  if (citations.length === 0) return null

  // With pins A, B and C, removing B passes [A, C] and clearing passes [].
  const change = (next: KbCitationSummary[]) => {
    void setKbCitations(store, sessionId, next)
    // The click took the focus from the text field, so it is asked for again without waiting for
    // the change to be stored.
    dispatchFocusInputEvent({ sessionId })
  }
  return (
    <div className="flex flex-wrap items-center gap-1.5 px-3 pt-3 text-xs">
      <span className="text-muted-foreground">{t('kbCitations.pinned')}</span>
      {citations.map((citation) => (
        <span
          key={kbCitationKey(citation)}
          title={[citation.base, citation.doc, citation.chunk].join(' / ')}
          className="flex h-6 max-w-60 items-center gap-1 rounded-md bg-foreground/5 pr-0.5 pl-1.5"
        >
          <BookOpen className="size-3 shrink-0 text-muted-foreground" />
          <span className="truncate">{citation.chunk}</span>
          <button
            type="button"
            title={t('kbCitations.remove')}
            aria-label={nameWith(t('kbCitations.remove'), citation.chunk)}
            onClick={() => change(citations.filter((each) => each !== citation))}
            className="rounded-sm p-1 text-muted-foreground hover:bg-foreground/8 hover:text-foreground"
          >
            <X className="size-3" />
          </button>
        </span>
      ))}
      {citations.length > 1 && (
        <button
          type="button"
          onClick={() => change([])}
          className="rounded-md px-1.5 py-1 text-muted-foreground hover:bg-foreground/6 hover:text-foreground"
        >
          {t('kbCitations.clear')}
        </button>
      )}
    </div>
  )
}
