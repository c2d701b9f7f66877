import type { SessionTarget } from '../envelope'

/** A prompt that runs by itself on a schedule, and whose answer goes to a chat. */
export interface ChannelLoop {
  id: string
  channelName: string
  target: SessionTarget
  cwd: string
  /** Five fields, in local time. */
  cron: string
  prompt: string
  label?: string
  /** Otherwise it is disabled after its first run. */
  recurring: boolean
  enabled: boolean
  createdBy: string
  createdAt: string
  lastFiredAt?: string
  lastFinishedAt?: string
  lastResultPreview?: string
  lastStatus?: 'ok' | 'error'
  lastError?: string
  consecutiveFailures: number
  /** Only while it runs. */
  runningSince?: string
  runCount: number
}

export type ChannelLoopInput = Pick<
  ChannelLoop,
  'channelName' | 'target' | 'cwd' | 'cron' | 'prompt' | 'label' | 'recurring' | 'createdBy'
>

/** What a channel does with its loops. */
export interface ChannelLoopController {
  /** Throws for an expression that never fires. */
  validateCron(expression: string): void
  /** When the loop runs next; none for one that doesn't. */
  nextFireTime(loop: ChannelLoop): Date | undefined
  listForTarget(channelName: string, target: SessionTarget): Promise<ChannelLoop[]>
  /** Gives none when the chat has so many enabled loops already. */
  createForTarget(input: ChannelLoopInput, maxEnabledLoops: number): Promise<ChannelLoop | undefined>
  /** False when there is no such loop. */
  disable(loopId: string): Promise<boolean>
}

/** Whether two targets are one chat to one person. */
export function isSameTarget(a: SessionTarget, b: SessionTarget): boolean {
  return (
    a.channelName === b.channelName &&
    a.senderId === b.senderId &&
    a.chatId === b.chatId &&
    (a.threadId || undefined) === (b.threadId || undefined)
  )
}
