import type { Session } from '@lumet/shared/sessions/session-projection'
import { useEffect, useEffectEvent, useRef } from 'react'
import { useAppShellContext } from '@/contexts/app-shell-context'
import { speak } from '@/lib/speak'
import { readTurnEnd } from '@/operations/turn-end'

/** Lets those who listen hear how an answer begins as soon as it is there. Errors are read out where they stand. */
export function useSpokenAnswer({ messages, isProcessing }: Session): void {
  // Of several chats side by side, only the one that is used speaks.
  const isUsed = useAppShellContext().isFocusedPanel !== false
  const wasProcessing = useRef(isProcessing)
  const speakAnswer = useEffectEvent(() => {
    const { text, hasFailed } = readTurnEnd(messages)
    if (isUsed && text && !hasFailed) speak(text)
  })
  useEffect(() => {
    if (wasProcessing.current && !isProcessing) speakAnswer()
    wasProcessing.current = isProcessing
  }, [isProcessing])
}
