import type { ChannelLoopController } from './channel-loop'
import { nextFireTime, validateCron } from './cron-times'
import { anchorOf } from './loop-scheduler'
import type { ChannelLoopStore } from './loop-store'

/** What channels do with the loops of the store. */
export function createLoopController(store: ChannelLoopStore): ChannelLoopController {
  return {
    validateCron,
    nextFireTime: (loop) => (loop.enabled ? nextFireTime(loop.cron, anchorOf(loop)) : undefined),
    listForTarget: (channelName, target) => store.listForTarget(channelName, target),
    createForTarget: (input, maxEnabledLoops) => store.createForTarget(input, maxEnabledLoops),
    disable: (loopId) => store.disable(loopId),
  }
}
