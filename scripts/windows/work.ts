import { setTimeout as sleep } from 'node:timers/promises'
import type { Random } from '../random'
import type { Line } from './line'
import type { OpenedPage } from './page'

/** Lets everybody work, and the lines go wrong, until it is told to end. */
export function beginWork(pages: OpenedPage[], lines: Line[], random: Random) {
  let isWorking = true
  const underWay = new Set<Promise<void>>()
  const work = async (page: OpenedPage) => {
    while (isWorking) {
      const step = page.takeStep().finally(() => underWay.delete(step))
      underWay.add(step)
      // Not all wait for the answer.
      if (random.chance(0.6)) await Promise.race([step, sleep(2000)])
      await sleep(random.between(0, random.chance(0.3) ? 1500 : 200))
    }
  }
  const disturb = async (line: Line) => {
    while (isWorking) {
      await sleep(random.between(500, 6000))
      await line.trouble(random)
    }
  }
  const all = [...pages.map(work), ...lines.map(disturb)]
  return {
    end: async () => {
      isWorking = false
      await Promise.all(all)
    },
    /** Nobody waits for an answer any more. */
    isDone: () =>
      underWay.size === 0 && pages.every(({ client }) => client.getConnectionState().status === 'connected'),
  }
}
