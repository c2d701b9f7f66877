export const PET_CELL_WIDTH = 192
export const PET_CELL_HEIGHT = 208

const COLUMNS = 8
const ROWS = 9
/** Makes the whole picture so large that one cell fills its element. */
export const PET_BACKGROUND_SIZE = `${COLUMNS * 100}% ${ROWS * 100}%`

/** A pet that has settled breathes slowly. */
const IDLE_SLOWDOWN = 6
/** How often an action is shown before the pet settles. */
const ACTION_REPEATS = 3

/** In the order of the picture's rows, with the duration of each frame. */
const DURATIONS = {
  idle: [280, 110, 110, 140, 140, 320],
  'running-right': evenly(8, 120, 220),
  'running-left': evenly(8, 120, 220),
  waving: evenly(4, 140, 280),
  jumping: evenly(5, 140, 280),
  failed: evenly(8, 140, 240),
  waiting: evenly(6, 150, 260),
  running: evenly(6, 120, 220),
  review: evenly(6, 150, 280),
}

export type PetState = keyof typeof DURATIONS

export interface PetFrame {
  rowIndex: number
  columnIndex: number
  durationMs: number
}

export interface PetSequence {
  frames: PetFrame[]
  /** Follows the last frame; without it, that one stays. */
  loopStartIndex?: number
}

const PET_STATES = Object.keys(DURATIONS) as PetState[]

export function buildSequence(state: PetState, isReducedMotion: boolean): PetSequence {
  const frames = framesOf(state)
  if (isReducedMotion) return { frames: frames.slice(0, 1) }
  const settled = framesOf('idle').map((frame) => ({
    ...frame,
    durationMs: frame.durationMs * IDLE_SLOWDOWN,
  }))
  if (state === 'idle') return { frames: settled, loopStartIndex: 0 }
  const action = Array.from({ length: ACTION_REPEATS }, () => frames).flat()
  return { frames: [...action, ...settled], loopStartIndex: action.length }
}

/** Brings the frame's cell into its element. */
export function backgroundPositionFor({ columnIndex, rowIndex }: PetFrame): string {
  return `${(columnIndex / (COLUMNS - 1)) * 100}% ${(rowIndex / (ROWS - 1)) * 100}%`
}

function framesOf(state: PetState): PetFrame[] {
  const rowIndex = PET_STATES.indexOf(state)
  return DURATIONS[state].map((durationMs, columnIndex) => ({ rowIndex, columnIndex, durationMs }))
}

function evenly(count: number, durationMs: number, lastMs: number): number[] {
  return [...Array<number>(count - 1).fill(durationMs), lastMs]
}
