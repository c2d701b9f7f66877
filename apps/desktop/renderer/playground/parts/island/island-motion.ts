/** A rectangle of the window, from which a view seems to grow. */
export interface IslandMorphTarget {
  x: number
  y: number
  width: number
  height: number
}

export interface IslandTransitionConfig {
  /** Where the island comes from: 0 is from the right, 90 from below. */
  entryAngleDeg?: number
  entryDistancePx?: number
  entryStartScale?: number
}

export const ISLAND_EASE = 'cubic-bezier(0.2, 0.9, 0.25, 1)'
export const ISLAND_MILLISECONDS = 260

/** How the island looks before it has come and after it has gone. */
export function awayTransform(
  box: IslandMorphTarget,
  { entryAngleDeg = 90, entryDistancePx = 12, entryStartScale = 0.9 }: IslandTransitionConfig,
  morphFrom?: IslandMorphTarget,
): string {
  if (morphFrom) {
    const x = morphFrom.x + morphFrom.width / 2 - (box.x + box.width / 2)
    const y = morphFrom.y + morphFrom.height / 2 - (box.y + box.height / 2)
    return `translate(${x}px, ${y}px) scale(${morphFrom.width / box.width}, ${morphFrom.height / box.height})`
  }
  const angle = (entryAngleDeg * Math.PI) / 180
  const [x, y] = [Math.cos(angle) * entryDistancePx, Math.sin(angle) * entryDistancePx]
  return `translate(${x}px, ${y}px) scale(${entryStartScale})`
}
