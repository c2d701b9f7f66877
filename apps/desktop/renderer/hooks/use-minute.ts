import { useSyncExternalStore } from 'react'
import { serverNow } from '@lumet/ui/lib/server-clock'

const readers = new Set<() => void>()
let timer: ReturnType<typeof setInterval> | undefined
let now = serverNow()

function subscribe(reader: () => void): () => void {
  readers.add(reader)
  // Nobody kept it while there was no reader.
  if (!timer) now = serverNow()
  timer ??= setInterval(() => {
    now = serverNow()
    readers.forEach((read) => read())
  }, 60_000)
  return () => {
    readers.delete(reader)
    if (readers.size > 0) return
    clearInterval(timer)
    timer = undefined
  }
}

/** The time, which changes once a minute for all who show how long ago something was. */
export function useMinute(): number {
  return useSyncExternalStore(subscribe, () => now)
}

/** The day, for those who show "today": it changes for them at midnight alone. */
export function useDay(): string {
  return useSyncExternalStore(subscribe, () => new Date(now).toDateString())
}
