import { EVENT_BUFFER_MAX_SIZE, EVENT_BUFFER_TTL_MS } from '@lumet/shared/protocol/envelope'

/** A pushed event as it went out, or would have gone out, to one client. Buffers hold rising numbers. */
export interface BufferedEvent {
  seq: number
  data: string
  timestamp: number
}

/** Drops what is too old, and the oldest of what is too many. */
export function evictEvents(buffer: BufferedEvent[], now: number): void {
  const firstYoung = buffer.findIndex((event) => now - event.timestamp <= EVENT_BUFFER_TTL_MS)
  const old = firstYoung === -1 ? buffer.length : firstYoung
  const drop = Math.max(old, buffer.length - EVENT_BUFFER_MAX_SIZE)
  if (drop > 0) buffer.splice(0, drop)
}

export function dropAcknowledged(buffer: BufferedEvent[], lastSeq: number): void {
  const firstUnseen = buffer.findIndex((event) => event.seq > lastSeq)
  buffer.splice(0, firstUnseen === -1 ? buffer.length : firstUnseen)
}

/** The events after `lastSeq`, or undefined when some of them are gone. */
export function missedEvents(
  buffer: BufferedEvent[],
  lastSeq: number,
  lastSentSeq: number,
): BufferedEvent[] | undefined {
  if (lastSeq >= lastSentSeq) return []
  const first = buffer[0]
  if (!first || lastSeq < first.seq - 1) return undefined
  return buffer.filter((event) => event.seq > lastSeq)
}
