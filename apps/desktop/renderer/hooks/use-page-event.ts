import { useEffect, useInsertionEffect, useRef } from 'react'
import { onPageEvent, type PageEvents } from '@/lib/page-events'

/** Hears an event for as long as the component is shown, always with its newest callback. */
export function usePageEvent<Name extends keyof PageEvents>(
  name: Name,
  callback: (detail: PageEvents[Name]) => void,
): void {
  const latest = useRef(callback)
  useInsertionEffect(() => {
    latest.current = callback
  })
  useEffect(() => onPageEvent(name, (detail) => latest.current(detail)), [name])
}
