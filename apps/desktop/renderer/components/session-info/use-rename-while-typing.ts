import { useStableCallbacks } from '@lumet/ui/lib/use-stable-callbacks'
import { useEffect, useRef, useState } from 'react'

const RENAME_DELAY_MS = 500

/** The text of a name field that renames when the typing pauses, or ends. */
export function useRenameWhileTyping(storedName: string, rename: (name: string) => void) {
  const [text, setText] = useState(storedName)
  const [known, setKnown] = useState(storedName)
  const [sentNames, setSentNames] = useState<string[]>([])
  const waiting = useRef<string>(undefined)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)

  if (storedName !== known) {
    setKnown(storedName)
    // What was typed here comes back without its outer blanks, while the next word is on its way.
    if (!sentNames.includes(storedName)) setText(storedName)
  }

  const { flush } = useStableCallbacks({
    flush: () => {
      clearTimeout(timer.current)
      const name = waiting.current?.trim()
      waiting.current = undefined
      if (!name) return
      setSentNames((names) => [...names, name])
      rename(name)
    },
  })
  useEffect(() => flush, [flush])

  return {
    text,
    change: (next: string) => {
      setText(next)
      waiting.current = next
      clearTimeout(timer.current)
      timer.current = setTimeout(flush, RENAME_DELAY_MS)
    },
  }
}
