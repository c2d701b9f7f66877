import { cutText } from '@lumet/core/cut-text'
import type { PageElement } from '@lumet/shared/protocol/browser-page'
import type { ElementPlace, ElementRefs } from './element-refs'
import { findKnownPart, type ToldElement } from './known-part'
import { readPart, type DocumentCopy } from './page-copy'
import type { Exactness } from './row-names'

/** By what an element is known: the text of its row, its card, the question that it answers, or no more than its own. */
export interface Row {
  /** How far above the element it stands. */
  levels: number
  /** How many of the nodes beside it belong to it. */
  before: number
  after: number
  text: string
  exactness: Exactness
  /** Once the agent was told what it says now. */
  later?: Exactness
}

/** The page as it was when the agent was told of some of its elements. */
export interface ToldPage {
  elements: PageElement[]
  /** By the frame that their process is for. */
  documents: Map<string | undefined, () => DocumentCopy[]>
  /** Some tables draw no more rows than are seen. */
  hasUndrawnRows?: boolean
}

/** Roles that can be acted on, and so are worth a label. */
export const ACTIVE =
  /^(button|clickable|link|textbox|searchbox|combobox|checkbox|radio|switch|slider|spinbutton|tab|option|menuitem\w*|treeitem|DisclosureTriangle|Date\w*|ColorWell|InputTime)$/

const placed = new WeakMap<DocumentCopy, ToldElement[]>()

const placeIn = (copy: DocumentCopy, elements: PageElement[], refs: ElementRefs, frameId?: string) =>
  elements.flatMap((element) => {
    const place = element.ref && refs.look(element.ref)
    const node = place && place.frameId === frameId && copy.places.get(place.nodeId)
    return node ? { ...element, node } : []
  })

export function findRow({ elements, documents }: ToldPage, refs: ElementRefs, ref: string): Row | undefined {
  const { nodeId, frameId } = refs.find(ref)
  const copy = documents
    .get(frameId)?.()
    .find(({ places }) => places.has(nodeId))
  if (!copy) return undefined
  const told = placed.get(copy) ?? placeIn(copy, elements, refs, frameId)
  placed.set(copy, told)
  const element = told.find((each) => each.ref === ref)
  if (!element) return undefined
  const { node } = element
  const { part, ...exactness } = findKnownPart(copy, told, element)
  let levels = 0
  for (let each = node; each !== part.top; each = copy.parents[each]!) levels++
  return { levels, before: part.before, after: part.after, text: readPart(copy, part, node), ...exactness }
}

/** The control that stands around the node. */
export function findControl(
  { elements }: ToldPage,
  refs: ElementRefs,
  copy: DocumentCopy,
  node: number,
): string | undefined {
  const controls = placeIn(
    copy,
    elements.filter(({ role }) => ACTIVE.test(role)),
    refs,
  )
  const names = new Map(controls.map((control) => [control.node, control.ref]))
  for (let each = node; each > 0; each = copy.parents[each]!) if (names.has(each)) return names.get(each)
  return undefined
}

/** By what the agent knows the element. */
export function findToldRow(refs: ElementRefs, ref: string): Row | undefined {
  const told = refs.findTold(ref)
  return 'documents' in told ? findRow(told, refs, ref) : told
}

/** To tell the agent where an element stands. */
const MAX_SHOWN = 200

export const showRow = (text: string): string => cutText(text.replaceAll(' | ', ' '), MAX_SHOWN)

/** Rows stay the same for the agent that fills them in. */
export function noteFilled(
  told: (ToldPage | undefined)[],
  { nodeId, frameId }: ElementPlace,
  text: string,
): void {
  for (const { places, values, tags } of told.flatMap((page) => page?.documents.get(frameId)?.() ?? [])) {
    const node = places.get(nodeId)
    const isEditor = node !== undefined && !/^(INPUT|TEXTAREA)$/.test(tags[node]!)
    if (node !== undefined && (isEditor || values.has(node))) values.set(node, text)
  }
}
