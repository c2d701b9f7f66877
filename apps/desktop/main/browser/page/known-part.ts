import type { PageElement } from '@lumet/shared/protocol/browser-page'
import { holds, readPart, type DocumentCopy, type Part } from './page-copy'
import { toName, type Exactness } from './row-names'

/** An element that the agent was told of, and its place in the copy of its document. */
export interface ToldElement extends PageElement {
  node: number
}

interface KnownPart {
  part: Part
  exactness: Exactness
  /** Once the agent was told what it says now. */
  later?: Exactness
}

const alone = (top: number): Part => ({ top, before: 0, after: 0 })

const ROW = /^(TR|LI)$/
const FIELDS = /^(textbox|searchbox|combobox|spinbutton|slider|listbox)$/
const DIALOG = /^(dialog|alertdialog|tooltip)$/
/** They do something by themselves, while links and tabs only lead elsewhere. */
const ANSWERS = /^(button|checkbox|radio|switch)$/
const CONTROLS = /^(button|checkbox|radio|switch|link|clickable|tab)$/
/** "Yes", "No", "Cancel" and a cross: larger parts, such as calendars, change with each click in them. */
const MAX_ANSWERS = 4
/** Lists, logs and articles are longer, and go on changing beside their buttons. */
const MAX_QUESTION = 300

/** The part of the page by which people know an element. */
export function findKnownPart(
  copy: DocumentCopy,
  told: ToldElement[],
  { node, role, name }: ToldElement,
): KnownPart {
  const own = toName(name, 'words')
  const inPlace = told.filter((other) => other.role === role && isBuiltAlike(copy, other.node, node))
  const isAlike = (other: ToldElement) => toName(other.name, 'words') === own
  const alike = inPlace.filter(isAlike).map((other) => other.node)
  const unlike = inPlace.filter((other) => !isAlike(other)).map((other) => other.node)
  if (alike.length > 1) return findRow(copy, alike, unlike, node)
  if (ANSWERS.test(role)) return findQuestion(copy, told, node)
  return { part: alone(node), exactness: 'names' }
}

const isBuiltAlike = (copy: DocumentCopy, one: number, other: number): boolean =>
  copy.tags[one] === copy.tags[other] &&
  (one === other || isBuiltAlike(copy, copy.parents[one]!, copy.parents[other]!))

/** The largest part that holds none alike. Where that says the same as others, also what stands beside it, or a larger one. */
function findRow(copy: DocumentCopy, alike: number[], unlike: number[], node: number): KnownPart {
  const { parents } = copy
  const sorted = alike.toSorted((one, other) => one - other)
  let tops = sorted.map((each, i) => {
    const others = [sorted[i - 1], sorted[i + 1]].filter((one) => one !== undefined)
    let top = each
    while (!others.some((one) => holds(copy, parents[top]!, one))) top = parents[top]!
    return top
  })
  const findTaken = (parent: number, siblings: number[]) => {
    let i = 0
    const places = siblings.flatMap((sibling, at) => {
      while (sorted[i]! < sibling) i++
      return i < sorted.length && holds(copy, sibling, sorted[i]!) ? [at] : []
    })
    const widest = places.slice(1).reduce((most, at, last) => Math.max(most, at - places[last]! - 1), 0)
    const taken = { places, widest: places.length > 1 ? widest : Infinity }
    takenIn.set(parent, taken)
    return taken
  }
  const takenIn = new Map<number, ReturnType<typeof findTaken>>()
  // Around the first and the last stands the rest of the page: no more of it belongs to them than lies between two others.
  const withNeighbours = (top: number): Part => {
    const parent = parents[top]!
    const siblings = copy.children[parent] ?? [top]
    const { places, widest } = takenIn.get(parent) ?? findTaken(parent, siblings)
    const at = siblings.indexOf(top)
    const place = places.indexOf(at)
    const before = at - (places[place - 1] ?? -1) - 1
    const after = (places[place + 1] ?? siblings.length) - at - 1
    return { top, before: Math.min(before, widest), after: Math.min(after, widest) }
  }
  // "Follow" stands beside "Following": each of the parts there is a row too.
  const isRow = (top: number) =>
    ROW.test(copy.tags[top]!) ||
    (top !== node && unlike.some((other) => holds(copy, parents[top]!, other) && !holds(copy, top, other)))
  for (;;) {
    const top = tops[sorted.indexOf(node)]!
    if (tops.every((each) => each === top)) return { part: alone(top), exactness: 'names' }
    // Those beside a whole row may have no such button.
    for (const toPart of isRow(top) ? [alone, withNeighbours] : [withNeighbours]) {
      const part = toPart(top)
      const text = readPart(copy, part, node)
      const others = sorted.flatMap((each, i) =>
        tops[i] === top ? [] : readPart(copy, toPart(tops[i]!), each),
      )
      if (others.includes(text)) continue
      const isUnlikeOthers = (exactness: Exactness) =>
        others.every((other) => toName(other, exactness) !== toName(text, exactness))
      return { part, exactness: (['names', 'numbers'] as const).find(isUnlikeOthers) ?? 'all' }
    }
    tops = tops.map((each) => Math.max(parents[each]!, 0))
  }
}

/** The dialog, or the smallest part that says something beside its buttons: a short text, few buttons and nothing to fill in. */
function findQuestion(copy: DocumentCopy, told: ToldElement[], node: number): KnownPart {
  const dialog = told.findLast((each) => DIALOG.test(each.role) && holds(copy, each.node, node))?.node
  let top = node
  let most = MAX_ANSWERS
  for (const part of dialog === undefined ? listAround(copy, node) : [dialog]) {
    const inside = told.filter((each) => holds(copy, part, each.node))
    const answers = inside.filter((each) => CONTROLS.test(each.role))
    if (answers.length > most || inside.some((each) => FIELDS.test(each.role))) break
    if (part !== dialog && readPart(copy, alone(part), node).length > MAX_QUESTION) break
    const isBeside = (text: string, at: number) =>
      text.trim() !== '' && !answers.some((answer) => holds(copy, answer.node, part + at))
    if (!copy.texts.slice(part, copy.ends[part]).some(isBeside)) continue
    top = part
    // Its heading may stand around that.
    most = answers.length
  }
  // Some count the seconds until they close.
  return {
    part: alone(top),
    ...(top === dialog ? { exactness: 'all', later: 'names' } : { exactness: 'names' }),
  }
}

function listAround(copy: DocumentCopy, node: number): number[] {
  const parent = copy.parents[node]!
  return parent > 0 ? [parent, ...listAround(copy, parent)] : []
}
