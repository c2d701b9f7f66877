/** What few nodes have: the values of those at `index`. */
interface Rare {
  index: number[]
  value: number[]
}

/** What the browser gives as a copy of a page. Texts are numbers of `strings`, -1 for none. */
export interface CapturedPage {
  strings: string[]
  documents: {
    scrollOffsetX: number
    scrollOffsetY: number
    layout: { nodeIndex: number[]; bounds: number[][]; styles: number[][] }
    nodes: {
      parentIndex: number[]
      nodeName: number[]
      nodeValue: number[]
      backendNodeId: number[]
      attributes: number[][]
      inputValue: Rare
      textValue: Rare
      shadowRootType: Rare
      isClickable: { index: number[] }
    }
  }[]
}

/** A document as it was, with what stands in the slots of its components. */
export interface DocumentCopy {
  /** By the browser's ids. */
  places: Map<number, number>
  parents: number[]
  children: number[][]
  /** Each node stands before what it holds, which ends before this one. */
  ends: number[]
  tags: string[]
  /** What can be read of each node itself. */
  texts: string[]
  /** What can be read in fields, but for passwords. */
  values: Map<number, string>
  /** Parts of the page in which one writes. */
  editors: Set<number>
  /** Where each lay in the window: left, top, width and height. */
  boxes: Map<number, number[]>
}

/** An attribute of fields for passwords, also while they show them. */
export const SECRET = /^password$/i
/** Fields whose value nobody sees. */
export const UNSEEN = /^(hidden|checkbox|radio)$/i

/** What a list offers often follows from what was chosen in another. */
const UNREADABLE = /^(SCRIPT|STYLE|NOSCRIPT|TEMPLATE|OPTION)$/

/** Only read once the agent does something, so that a look at a large page takes no longer. */
export function copyDocuments(captured: CapturedPage): () => DocumentCopy[] {
  let copies: DocumentCopy[] | undefined
  return () => (copies ??= readDocuments(captured))
}

function readDocuments({ strings, documents }: CapturedPage): DocumentCopy[] {
  const naming = new Set(['aria-label', 'alt'].map((name) => strings.indexOf(name)))
  const toText = (at: number) => strings[at] ?? ''
  return documents.map(({ nodes, layout, scrollOffsetX, scrollOffsetY }) => {
    const tags = nodes.nodeName.map(toText)
    // Of closed components, the page's scripts see only what stands in their slots.
    const closed = nodes.shadowRootType.index.filter(
      (_, i) => toText(nodes.shadowRootType.value[i]!) === 'closed',
    )
    const isClosed = new Set(closed)
    const parents = [...nodes.parentIndex]
    const children: number[][] = parents.map(() => [])
    for (const [node, parent] of parents.entries()) {
      if (isClosed.has(parent)) parents[node] = parents[parent]!
      if (node > 0 && !isClosed.has(node) && tags[node] !== '#comment') children[parents[node]!]!.push(node)
    }
    const ends = parents.map((_, i) => i + 1)
    for (let i = parents.length - 1; i > 0; i--) ends[parents[i]!] = Math.max(ends[parents[i]!]!, ends[i]!)
    const readNames = (attributes: number[]) =>
      attributes
        .map((name, at) => (at % 2 === 0 && naming.has(name) ? toText(attributes[at + 1]!) : ''))
        .join('')
    const texts = nodes.nodeValue.map((value, i) => {
      if (tags[i] !== '#text') return readNames(nodes.attributes[i]!)
      return UNREADABLE.test(tags[parents[i]!]!) ? '' : toText(value)
    })
    const type = strings.indexOf('type')
    const isUnread = (node: number) =>
      nodes.attributes[node]!.some(
        (each, at, all) =>
          SECRET.test(toText(each)) || (at % 2 === 1 && all[at - 1] === type && UNSEEN.test(toText(each))),
      )
    const values = [nodes.inputValue, nodes.textValue].flatMap(({ index, value }) =>
      index.flatMap((node, at) => (isUnread(node) ? [] : [[node, toText(value[at]!)] as const])),
    )
    const editable = strings.indexOf('contenteditable')
    const isEditor = (attributes: number[]) =>
      attributes.some((name, at) => at % 2 === 0 && name === editable)
    const editors = new Set(nodes.attributes.flatMap((each, node) => (isEditor(each) ? [node] : [])))
    const places = new Map(nodes.backendNodeId.map((id, node) => [id, node]))
    for (const node of closed) places.delete(nodes.backendNodeId[node]!)
    const boxes = new Map(
      layout.bounds.map(([x, y, ...size], i) => [
        layout.nodeIndex[i]!,
        [x! - scrollOffsetX, y! - scrollOffsetY, ...size],
      ]),
    )
    return { places, parents, children, ends, tags, texts, values: new Map(values), editors, boxes }
  })
}

export const holds = ({ ends }: DocumentCopy, part: number, node: number): boolean =>
  node >= part && node < ends[part]!

/** An element, with so many of the nodes before and after it in its parent. */
export interface Part {
  top: number
  before: number
  after: number
}

/** What can be read there, with a sign between what stands in elements of its own, but not what `field` holds. */
export function readPart(copy: DocumentCopy, { top, before, after }: Part, field: number): string {
  const read = (node: number): string => {
    const text = copy.texts[node]!
    if (copy.tags[node]!.startsWith('#')) return text
    const value = copy.values.get(node)
    const isOwn = node === field && (value !== undefined || copy.editors.has(node))
    const inner = isOwn ? '' : (value ?? copy.children[node]!.map(read).join(''))
    return `|${text}|${inner}|`
  }
  const siblings = before + after > 0 ? copy.children[copy.parents[top]!]! : [top]
  const at = siblings.indexOf(top)
  return tidyText(
    siblings
      .slice(at - before, at + after + 1)
      .map(read)
      .join(''),
  )
}

export const tidyText = (text: string): string =>
  text
    .split('|')
    .map((piece) => piece.replace(/\s+/g, ' ').trim())
    .filter(Boolean)
    .join(' | ')
