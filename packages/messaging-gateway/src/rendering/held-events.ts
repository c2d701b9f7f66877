import type { MessagingPlatform } from '@lumet/shared/protocol/messaging-types'
import type { SessionEvent } from '@lumet/shared/protocol/session-events'
import type { StoredBinding } from '../bindings/binding-store'
import { isFresh, type UnsentAnswers } from './unsent-answers'

const MAX_HELD = 1000

interface HeldEvent {
  event: SessionEvent
  binding: StoredBinding
  timestamp: number
  /** Of an answer, which the disk keeps meanwhile. */
  forget?: () => void
}

/** What sessions say for the chats of a platform that can't be reached yet, or for a while. */
export class HeldEvents {
  private readonly held = new Map<MessagingPlatform, HeldEvent[]>()

  constructor(private readonly unsentAnswers: UnsentAnswers) {}

  /** Until then, and after `take`, the events of the platform are dropped. */
  start(platform: MessagingPlatform): void {
    if (!this.held.has(platform)) this.held.set(platform, [])
  }

  add(event: SessionEvent, binding: StoredBinding): void {
    const held = this.held.get(binding.platform)
    // What an agent is about at some moment is no news later.
    if (!held || ['text_delta', 'tool_start', 'tool_result'].includes(event.type)) return
    const isAnswer = event.type === 'text_complete' && !event.isIntermediate && event.text.trim() !== ''
    const forget = isAnswer ? this.unsentAnswers.add(binding, event.text) : undefined
    held.push({ event, binding, timestamp: Date.now(), forget })
    dropStale(held)
  }

  take(platform: MessagingPlatform): HeldEvent[] {
    const held = this.held.get(platform) ?? []
    this.held.delete(platform)
    dropStale(held)
    return held
  }
}

/** A bot may be taken back after weeks. */
function dropStale(held: HeldEvent[]): void {
  while (held[0] && (held.length > MAX_HELD || !isFresh(held[0]))) held.shift()?.forget?.()
}
