/** A turn that nobody waits for was left out; nothing went wrong. */
export class ChannelLoopSkippedError extends Error {
  constructor(
    message: string,
    readonly reason: 'dropped' | 'cancel_command' = 'dropped',
  ) {
    super(message)
    this.name = 'ChannelLoopSkippedError'
  }
}

const LOOP_TIMED_OUT_MESSAGE = 'loop timed out'

/** The engine took longer over a turn than it may when nobody waits. */
export class LoopTimedOutError extends Error {
  constructor() {
    super(LOOP_TIMED_OUT_MESSAGE)
    this.name = 'LoopTimedOutError'
  }
}
