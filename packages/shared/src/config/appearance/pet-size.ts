const MIN_PET_SIZE = 64
const MAX_PET_SIZE = 240
export const DEFAULT_PET_SIZE = 96

/** The pet's height, in pixels of the page. */
export function normalizePetSize(size: number): number {
  return Math.round(Math.min(MAX_PET_SIZE, Math.max(MIN_PET_SIZE, size)))
}
