import { setTimeout as wait } from 'node:timers/promises'

interface Due {
  /** Missing for what was not late. */
  dueAt?: number
}

/**
 * Runs what was due while the machine slept in the order in which it was due: a list may be read out of the plan that the
 * automation before it writes. Each waits for its turn, but no longer than it would have then.
 */
export function runInOrder<Prompt extends Due>(
  prompts: readonly Prompt[],
  run: (prompt: Prompt, turn: () => Promise<unknown>) => Promise<void>,
): void {
  const timeOf = ({ dueAt = Infinity }: Due): number => dueAt
  const begun: [time: number, ended: Promise<void>][] = []
  for (const prompt of prompts.toSorted((a, b) => timeOf(a) - timeOf(b))) {
    const time = timeOf(prompt)
    const earlier = begun.filter(([other]) => other < time).map(([, ended]) => ended)
    const longest = time - (begun[0]?.[0] ?? time)
    const turn = () => Promise.race([Promise.allSettled(earlier), wait(longest, undefined, { ref: false })])
    begun.push([time, run(prompt, turn)])
  }
}
