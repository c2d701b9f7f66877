import { useEffect, useInsertionEffect, useLayoutEffect, useRef, useState } from 'react'
import { coerceInputText } from '@/lib/input-text'

const REPORT_DELAY_MS = 250

export interface InputText {
  text: string
  /** Newer than what is drawn. */
  readonly latest: string
  change(text: string): void
  /** Tells the owner at once. */
  changeNow(text: string): void
}

/** The composer's own copy of its text: the owner hears of changes once typing pauses, and may hand in another text. */
export function useInputText(
  ownersValue: string | undefined,
  onReport: ((text: string) => void) | undefined,
): InputText {
  const [text, setText] = useState(() => coerceInputText(ownersValue))
  const latestText = useRef(text)
  /** What the owner was told last, or has said. */
  const agreed = useRef(text)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const latestReport = useRef(onReport)
  useInsertionEffect(() => {
    latestReport.current = onReport
  })

  const set = (next: string) => {
    clearTimeout(timer.current)
    timer.current = undefined
    latestText.current = next
    setText(next)
  }
  const report = () => {
    clearTimeout(timer.current)
    timer.current = undefined
    agreed.current = latestText.current
    latestReport.current?.(latestText.current)
  }

  useLayoutEffect(() => {
    const given = coerceInputText(ownersValue)
    if (ownersValue === undefined || given === agreed.current) return
    agreed.current = given
    set(given)
  }, [ownersValue])

  // What was typed right before the composer or its window goes must not be lost.
  useEffect(() => {
    const reportRest = () => void (timer.current && report())
    window.addEventListener('pagehide', reportRest)
    return () => {
      window.removeEventListener('pagehide', reportRest)
      reportRest()
    }
  }, [])

  return {
    text,
    get latest() {
      return latestText.current
    },
    change(next) {
      set(next)
      timer.current = setTimeout(report, REPORT_DELAY_MS)
    },
    changeNow(next) {
      set(next)
      report()
    },
  }
}
