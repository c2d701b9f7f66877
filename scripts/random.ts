/** The same choices for the same seed, as far as the machine's speed lets them meet the same moments. */
export function createRandom(seed: number) {
  let state = seed >>> 0 || 1
  const next = (): number => {
    state ^= state << 13
    state ^= state >>> 17
    state ^= state << 5
    state >>>= 0
    return state / 2 ** 32
  }
  return {
    between: (low: number, high: number): number => low + next() * (high - low),
    pick: <Value>(values: readonly Value[]): Value => values[Math.floor(next() * values.length)]!,
    chance: (likelihood: number): boolean => next() < likelihood,
  }
}

export type Random = ReturnType<typeof createRandom>
