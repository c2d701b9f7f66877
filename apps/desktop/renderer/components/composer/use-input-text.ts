import { useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { useChat } from '@/contexts/chat-context'
import { usePageEvent } from '@/hooks/use-page-event'

export interface InputText {
  text: string
  /** Newer than what is drawn. */
  readonly latest: string
  change: (text: string) => void
}

/** What is typed in a chat's composer: its draft, which others change too. */
export function useInputText(): InputText {
  const { sessionId, draft } = useChat()
  const [text, setText] = useState(draft.getText)
  const latest = useRef(text)
  const show = (next: string) => {
    latest.current = next
    setText(next)
  }
  usePageEvent('lumet:restore-input', (restored) => {
    if (restored.sessionId !== sessionId || restored.text === latest.current) return
    // At once: a key that came before it is drawn would put the old text in its place.
    flushSync(() => show(restored.text))
  })
  return {
    text,
    get latest() {
      return latest.current
    },
    change(next) {
      show(next)
      draft.setText(next)
    },
  }
}
