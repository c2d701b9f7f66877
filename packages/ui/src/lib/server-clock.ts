let ahead = 0

export function setServerClock(aheadMs: number): void {
  ahead = aheadMs
}

/** The time by the clock that dated the chats: that of a server on another machine may differ from this one's. */
export const serverNow = (): number => Date.now() + ahead
