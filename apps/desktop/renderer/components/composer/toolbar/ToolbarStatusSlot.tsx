/*
 * Picks the Escape hint, the browser bar or nothing. The hint goes first, but needs a working
 * agent; when it ends, the bar returns if a browser still matches.
 */
import { useAtomValue } from 'jotai'
import { useEscapeInterrupt } from '@/actions/escape-interrupt'
import { browserInstancesAtom } from '@/atoms/browser-instances'
import { useOptionalAppShellContext } from '@/contexts/app-shell-context'
import { useChat } from '@/contexts/chat-context'
import { useSessionField } from '@/hooks/use-session-field'
import { BrowserStatusBar } from './BrowserStatusBar'
import { EscapeHint } from './EscapeHint'

/** What lies over the whole toolbar for a while, one thing at a time. The button that stops the agent stays free. */
export function ToolbarStatusSlot() {
  const { sessionId } = useChat()
  const isProcessing = useSessionField(sessionId, 'isProcessing')
  // A browser counts if it is bound to this chat, under control and visible; of several, the last
  // in the list is shown.
  const driven = useAtomValue(browserInstancesAtom).findLast(
    ({ boundSessionId, dadudControlActive, isVisible }) =>
      boundSessionId === sessionId && dadudControlActive && isVisible,
  )
  const { showEscapeOverlay } = useEscapeInterrupt()
  // Compared with false on purpose: without a shell context the value is undefined, and the hint
  // may show.
  const isElsewhere = useOptionalAppShellContext()?.isFocusedPanel === false
  const content =
    isProcessing && showEscapeOverlay && !isElsewhere ? (
      <EscapeHint />
    ) : (
      driven && (
        <BrowserStatusBar
          instance={driven}
          onClick={() => void window.desktopApi.browserPane.focus(driven.id)}
        />
      )
    )
  return (
    content && (
      <div className="absolute inset-y-0 right-12 left-0 flex animate-fade-in overflow-hidden rounded-bl-[inherit]">
        {content}
      </div>
    )
  )
}
