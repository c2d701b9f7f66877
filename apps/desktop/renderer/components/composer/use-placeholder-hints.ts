import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { isMac } from '@/lib/platform'

const HINTS = ['workOn', 'shiftTab', 'newLine', 'sidebar', 'focusMode']
const KEYS_OF_HINTS: Record<string, string> = { sidebar: 'B', focusMode: '.' }

/** What the composer can do, one hint at a time and in an order that differs from time to time. */
export function usePlaceholderHints(): string[] {
  const { t } = useTranslation()
  const [order] = useState(() => shuffleArray(HINTS))
  return order.map((hint) => {
    const key = KEYS_OF_HINTS[hint] && (isMac ? `⌘${KEYS_OF_HINTS[hint]}` : `Ctrl+${KEYS_OF_HINTS[hint]}`)
    return t(`chatInput.placeholder.${hint}`, { key })
  })
}

function shuffleArray<Item>(items: readonly Item[]): Item[] {
  const shuffled = [...items]
  for (let last = shuffled.length - 1; last > 0; last--) {
    const other = Math.floor(Math.random() * (last + 1))
    ;[shuffled[last], shuffled[other]] = [shuffled[other]!, shuffled[last]!]
  }
  return shuffled
}
