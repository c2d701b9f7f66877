/**
 * Takes the upper of the two middle values from a sorted copy: [4, 1, 3, 2] gives 3.
 */
export function median(values: number[]): number {
  return values.toSorted((a, b) => a - b)[values.length >> 1]!
}
