/*
 * Listens for pastes on the whole document and hands pasted files to the focused chat as a page
 * event. A paste without files, under an open overlay or into a text field is left to whoever else
 * handles it.
 */
import { useStore } from 'jotai'
import { useEffect } from 'react'
import { getPastedFiles } from '@/lib/composer/attachment-files'
import { hasOpenOverlay } from '@/lib/focus/open-overlays'
import { dispatchPageEvent } from '@/lib/page-events'
import { focusedSessionIdAtom } from '@/navigation/panel-stack'

/** Files pasted while nothing is being written go to the chat that has the focus. */
export function usePasteFiles(): void {
  // The session is read from the store at the moment of the paste, so a change of focus neither
  // redraws the caller nor renews the listener.
  const store = useStore()
  useEffect(() => {
    const onPaste = (event: ClipboardEvent) => {
      const files = event.clipboardData ? getPastedFiles(event.clipboardData) : []
      if (files.length === 0 || hasOpenOverlay() || isWriting(document.activeElement)) return
      event.preventDefault()
      const sessionId = store.get(focusedSessionIdAtom)
      if (sessionId) dispatchPageEvent('lumet:paste-files', { files, sessionId })
    }
    document.addEventListener('paste', onPaste)
    return () => document.removeEventListener('paste', onPaste)
  }, [store])
}

function isWriting(element: Element | null): boolean {
  return (
    element instanceof HTMLInputElement ||
    element instanceof HTMLTextAreaElement ||
    (element instanceof HTMLElement && element.isContentEditable)
  )
}
