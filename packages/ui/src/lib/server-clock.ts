let ahead = 0
let zone: string | undefined

export function setServerClock(aheadMs: number, timeZone?: string): void {
  ahead = aheadMs
  zone = timeZone
}

/** The time by the clock that dated the chats: that of a server on another machine may differ from this one's. */
export const serverNow = (): number => Date.now() + ahead

/** By which it counts the hours of schedules that name none. */
export const serverTimeZone = (): string => zone ?? Intl.DateTimeFormat().resolvedOptions().timeZone
