import { writeRaised } from '@lumet/core/raised-text'

export interface Piece {
  str: string
  /** How it is turned, and where on the page it begins, in points. */
  transform: number[]
  width: number
  dir?: string
}

/** What is drawn in one go, such as a line of a paragraph or a cell of a table. */
export interface Run {
  text: string
  /** How high its letters are, in points, as all that follows. */
  size: number
  floor: number
  start: number
  end: number
  isLevel: boolean
}

const isLevel = ({ transform: [across = 0, up = 0] }: Piece) => across > Math.abs(up)

/** Many programs print a text twice, hardly apart, to make it bold. */
function withoutSecondPrints(pieces: Piece[]): Piece[] {
  const printed = new Map<string, number[]>()
  return pieces.filter(({ str, transform }) => {
    const [across = 0, , , , start = 0, floor = 0] = transform
    if (!str.trim()) return true
    const inRow = `${Math.round(floor)} ${str}`
    const starts = printed.get(inRow) ?? []
    if (starts.some((other) => Math.abs(other - start) < Math.abs(across) / 5)) return false
    printed.set(inRow, [...starts, start])
    return true
  })
}

/** Measured by the height of letters: wider than the blanks between words, also in most justified lines. */
const WIDE_GAP = 1
/** Wider than the blank in a figure such as 12 345. */
export const FIGURE_GAP = 0.4
/** Wider than what stands between the letters of a word. */
const BLANK = 0.1

export function toRuns(pieces: Piece[]): Run[] {
  const runs: Run[] = []
  let run: Run | undefined
  let blank = ''
  // A minus sign is often a piece of its own.
  let [beforeRaised, raised] = ['', '']
  for (const piece of withoutSecondPrints(pieces)) {
    const { str, transform, width } = piece
    const [across = 0, up = 0, lean = 0, height = 0, start = 0, floor = 0] = transform
    const size = Math.hypot(lean, height)
    if (str.trim()) {
      const end = start + (isLevel(piece) ? width : size)
      const gap = run ? Math.max(start - run.end, run.start - end) / Math.max(size, run.size) : Infinity
      // Text over a scan is stretched word by word, and seems to end before its letters do.
      const isStretched = Math.abs(Math.hypot(across, up) - size) > size / 100
      const areFigures = !isStretched && /\d$/.test(run?.text ?? '') && /^[-−+]?\d/.test(str)
      const isBeside = Math.abs(gap) < (areFigures ? FIGURE_GAP : WIDE_GAP) && isLevel(piece)
      if (run?.isLevel && isBeside && Math.abs(floor - run.floor) < Math.max(size, run.size) / 2) {
        // Two figures would read as one.
        if (gap > BLANK) blank = ' '
        const isBefore = start < run.start
        const isRaised = !blank && !isBefore && size < run.size * 0.9 && floor > run.floor + run.size * 0.2
        if (isRaised && !raised) beforeRaised = run.text
        raised = isRaised ? raised + str : ''
        if (isBefore) run.text = str + blank + run.text
        else run.text = raised ? beforeRaised + writeRaised(raised) : run.text + blank + str
        run.start = Math.min(run.start, start)
        run.end = Math.max(run.end, end)
        if (!isRaised) [run.size, run.floor] = [size, floor]
      } else {
        run = { text: str.trimStart(), size, floor, start, end, isLevel: isLevel(piece) }
        runs.push(run)
        raised = ''
      }
      blank = ''
    } else if (str) blank = ' '
  }
  return runs
}
