import type { PageElement } from '@lumet/shared/protocol/browser-page'
import type { ElementPlace, ElementRefs } from './element-refs'
import { findKnownPart } from './known-part'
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
}

/** The page as the agent was told of it. */
export interface ToldPage {
  elements: PageElement[]
  /** By the frame that their process is for. */
  documents: Map<string | undefined, () => DocumentCopy[]>
  /** Of elements that the agent was told of again since. */
  rows: Map<string, Row | undefined>
}

/** Nothing for what the agent was not told of, such as an element that it knows from an older look at the page. */
export function findRow(
  { elements, documents, rows }: ToldPage,
  refs: ElementRefs,
  ref: string,
): Row | undefined {
  if (rows.has(ref)) return rows.get(ref)
  const { nodeId, frameId } = refs.find(ref)
  const copy = documents
    .get(frameId)?.()
    .find(({ places }) => places.has(nodeId))
  if (!copy) return undefined
  const told = elements.flatMap((element) => {
    const place = element.ref && refs.look(element.ref)
    const node = place && place.frameId === frameId && copy.places.get(place.nodeId)
    return node ? { ...element, node } : []
  })
  const element = told.find((each) => each.ref === ref)
  if (!element) return undefined
  const { node } = element
  const { part, exactness } = findKnownPart(copy, told, element)
  let levels = 0
  for (let each = node; each !== part.top; each = copy.parents[each]!) levels++
  return { levels, before: part.before, after: part.after, text: readPart(copy, part, node), exactness }
}

/** Rows stay the same for the agent that fills them in. */
export function noteFilled(
  told: ToldPage | undefined,
  { nodeId, frameId }: ElementPlace,
  text: string,
): void {
  for (const { places, values, tags } of told?.documents.get(frameId)?.() ?? []) {
    const node = places.get(nodeId)
    const isEditor = node !== undefined && !/^(INPUT|TEXTAREA)$/.test(tags[node]!)
    if (node !== undefined && (isEditor || values.has(node))) values.set(node, text)
  }
}
