import type { ChannelBase } from '../base/channel-base'

/** Runs the turns of one session one after the other. */
export function queueTurn<Result>(
  channel: ChannelBase,
  sessionId: string,
  run: () => Promise<Result>,
): Promise<Result> {
  const { sessionQueues } = channel
  const turn = (sessionQueues.get(sessionId) ?? Promise.resolve()).then(run)
  const tail = turn.then(
    () => {},
    () => {},
  )
  sessionQueues.set(sessionId, tail)
  void tail.then(() => {
    if (sessionQueues.get(sessionId) === tail) sessionQueues.delete(sessionId)
  })
  return turn
}

/** Grows whenever the session is cleared: what was queued before belongs to a conversation that is over. */
export function generationOf(channel: ChannelBase, sessionId: string): number {
  return channel.sessionGenerations.get(sessionId) ?? 0
}
