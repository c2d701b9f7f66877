import type { Piece } from './pdf-runs'

export interface Annotation {
  subtype: string
  /** Its left, lower, right and upper edge. */
  rect: [number, number, number, number]
  hidden?: boolean
  password?: boolean
  fieldName?: string
  /** What people read there. */
  alternativeText?: string
  fieldValue?: string | string[] | null
  /** What the field has as its value when this box is ticked, or this one of its buttons pressed. */
  exportValue?: string
  buttonValue?: string | null
  /** Of a list, whose value is often a code that nobody sees. */
  options?: { exportValue: string; displayValue: string }[]
  contentsObj?: { str: string }
}

/** What was filled into a form, or typed onto the page, is no part of its text. */
export function readAnnotation(annotation: Annotation): string[] {
  const { subtype, hidden, password, fieldName, alternativeText, fieldValue, contentsObj, options } =
    annotation
  if (hidden || password) return []
  if (subtype === 'FreeText') return [contentsObj?.str ?? '']
  const boxValue = annotation.buttonValue ?? annotation.exportValue
  if (boxValue)
    return [`${fieldName}: ${fieldValue === boxValue ? '[x]' : '[ ]'} ${alternativeText || boxValue}`]
  const values = [fieldValue ?? []].flat().filter(Boolean)
  const shown = values.map(
    (value) => options?.find(({ exportValue }) => exportValue === value)?.displayValue ?? value,
  )
  return shown.length ? [`${alternativeText || fieldName}: ${shown.join(', ')}`] : []
}

/** Reports in landscape often run along an upright page. In degrees, as most of the text runs. */
export function findDirection(pieces: Piece[]): number {
  const letters = new Map<number, number>()
  for (const { str, transform } of pieces) {
    const quarter = Math.round(Math.atan2(transform[1]!, transform[0]!) / (Math.PI / 2))
    const degrees = ((quarter + 4) % 4) * 90
    letters.set(degrees, (letters.get(degrees) ?? 0) + str.length)
  }
  const [most] = [...letters].toSorted(([, one], [, other]) => other - one)
  return most?.[0] ?? 0
}

/** So that what runs in this direction is level. */
export function turn(transform: number[], degrees: number): number[] {
  if (degrees === 0) return transform
  const [a = 0, b = 0, c = 0, d = 0, x = 0, y = 0] = transform
  return turn([b, -a, d, -c, y, -x], degrees - 90)
}

const LETTERS = 10

/** What has no description is known only by what stands beside it: fields are called "Text7", and the value of a box is "1". */
export function toPieces(annotation: Annotation, degrees: number): Piece[] {
  if (annotation.alternativeText) return []
  const lines = readAnnotation(annotation).flatMap((each) => each.split(/\r\n?|\n/))
  const [left, lower, right, upper] = annotation.rect
  const [x = 0, y = 0] = turn([0, 0, 0, 0, left, lower], degrees).slice(4)
  const [otherX = 0, otherY = 0] = turn([0, 0, 0, 0, right, upper], degrees).slice(4)
  const lineHeight = Math.abs(y - otherY) / lines.length
  return lines.map((text, i) => {
    const [str = text] = /\[[x ]\]/.exec(text) ?? []
    // Letters stand on their line, and the field around them.
    const floor = Math.max(y, otherY) - (i + 0.5) * lineHeight - LETTERS / 3
    const transform = [LETTERS, 0, 0, LETTERS, Math.min(x, otherX), floor]
    return { str, transform, width: (str.length * LETTERS) / 2 }
  })
}
