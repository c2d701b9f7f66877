import type { PageElement } from '@lumet/shared/protocol/browser-page'

export interface AxNode {
  nodeId: string
  parentId?: string
  ignored: boolean
  role?: { value: string }
  /** `sources` are all that could name it, best first. */
  name?: { value: string; sources?: { value?: { value?: string } }[] }
  value?: { value: string | number | boolean }
  properties?: { name: string; value: { value: unknown } }[]
  childIds?: string[]
  backendDOMNodeId?: number
}

/** They only group what stands in them. */
const TRANSPARENT = new Set([
  'RootWebArea',
  'generic',
  'none',
  'presentation',
  'paragraph',
  'InlineTextBox',
  'LineBreak',
  'Section',
  'ListMarker',
  'LabelText',
  'LayoutTable',
  'LayoutTableRow',
  'LayoutTableCell',
  'rowgroup',
])
/** They stand in the middle of a sentence. */
const INLINE = new Set([
  'strong',
  'emphasis',
  'code',
  'mark',
  'subscript',
  'superscript',
  'insertion',
  'deletion',
  'time',
])
/** Worth a line only with a name. */
const GROUPS = new Set([
  'group',
  'region',
  'section',
  'article',
  'listitem',
  'Iframe',
  'IframePresentational',
])
/** The longest text of a part of the page that is one thing to click on, and no part that holds many. */
const MAX_CLICKABLE = 100
const STATES = [
  'disabled',
  'checked',
  'pressed',
  'selected',
  'expanded',
  'required',
  'invalid',
  'focused',
  'readonly',
]

const roleOf = ({ role }: AxNode) => role?.value ?? ''
/** Icons are often letters that only their font knows. */
const SAYS_NOTHING = /^[\p{Co}\s]*$/u
/** Where an icon or a hidden label takes its place, the words that people see in the field or point at. */
function nameOf({ name }: AxNode): string {
  const own = String(name?.value ?? '').trim()
  if (!SAYS_NOTHING.test(own)) return own
  const others = name?.sources?.map(({ value }) => value?.value?.trim() ?? '')
  return others?.find((other) => !SAYS_NOTHING.test(other)) ?? own
}
const isText = (node: AxNode) => roleOf(node) === 'StaticText'

/** The elements of a page's tree, with the depth of each. `clickable` are those whose clicks a script waits for. */
export function listElements(
  nodes: AxNode[],
  clickable: ReadonlySet<number>,
  nameElement: (nodeId: number) => string,
): PageElement[] {
  const byId = new Map(nodes.map((node) => [node.nodeId, node]))
  const elements: PageElement[] = []
  const childrenOf = ({ childIds = [] }: AxNode) => childIds.flatMap((id) => byId.get(id) ?? [])
  const openInline = (node: AxNode): AxNode[] =>
    INLINE.has(roleOf(node)) ? childrenOf(node).flatMap(openInline) : [node]
  const isInText = (node?: AxNode) => !!node && (isText(node) || INLINE.has(roleOf(node)))
  const readPieces = (node: AxNode): string => {
    if (isText(node)) return String(node.name?.value ?? '')
    const children = childrenOf(node)
    // A part of a word or figure may be bold.
    const separate = (i: number) => (isInText(children[i]) && isInText(children[i - 1]) ? '' : ' ')
    return children.map((child, i) => separate(i) + readPieces(child)).join('')
  }
  const readText = (node: AxNode) => readPieces(node).replace(/\s+/g, ' ').trim()

  /** What works like a button or a field, though it only groups by its role. */
  const describeWorking = (node: AxNode, nameAbove: string) => {
    const has = (name: string) => node.properties?.some((one) => one.name === name && one.value.value)
    const role = roleOf(node)
    if (node.ignored || !(role === 'paragraph' || role === 'generic' || GROUPS.has(role))) return undefined
    if (has('editable')) return has('focusable') ? { role: 'textbox', name: nameOf(node) } : undefined
    if (!has('focusable') && !clickable.has(node.backendDOMNodeId!)) return undefined
    const name = nameOf(node) || readText(node)
    const isOne = name ? name.length <= MAX_CLICKABLE && name !== nameAbove : childrenOf(node).length === 0
    return isOne ? { role: 'clickable', name } : undefined
  }
  /** The browser says 0 for a number field whose page doesn't tell the number apart from its text. */
  const readValue = (node: AxNode) => {
    const isTyped = roleOf(node) === 'spinbutton' && node.properties?.some(({ name }) => name === 'editable')
    return isTyped ? readText(node) : node.value?.value
  }
  const describePlain = (node: AxNode) => {
    const [role, name] = [roleOf(node), nameOf(node)]
    const isShown = !node.ignored && !TRANSPARENT.has(role) && (name !== '' || !GROUPS.has(role))
    return isShown ? { role, name } : undefined
  }

  const visit = (node: AxNode, depth: number, nameAbove: string) => {
    const shown = describeWorking(node, nameAbove) ?? describePlain(node)
    if (!shown) return visitAll(childrenOf(node), depth, nameAbove)
    const { backendDOMNodeId: id } = node
    const ref = id === undefined ? {} : { ref: nameElement(id) }
    elements.push({ ...ref, ...shown, ...describeState(node, shown.name, readValue(node)), depth })
    visitAll(childrenOf(node), depth + 1, shown.name)
  }
  const visitAll = (siblings: AxNode[], depth: number, nameAbove: string) => {
    let pieces: string[] = []
    const endText = () => {
      const lines = toLines(pieces, nameAbove)
      elements.push(...lines.map((name) => ({ role: 'text', name, depth })))
      pieces = []
    }
    for (const node of siblings.flatMap(openInline)) {
      if (isText(node)) pieces.push(String(node.name?.value ?? ''))
      else {
        endText()
        visit(node, depth, nameAbove)
      }
    }
    endText()
  }
  const roots = nodes.filter(({ parentId }) => !parentId || !byId.has(parentId))
  visitAll(roots, 0, '')
  return elements
}

/** Nothing for the text of a button, which is its name already. */
function toLines(pieces: string[], nameAbove: string): string[] {
  if (pieces.every((piece) => nameAbove.includes(piece.trim()))) return []
  const lines = pieces.join('').split('\n')
  // How far a line of a program is indented says something.
  return lines.map((line) => (lines.length > 1 ? line.trimEnd() : line.trim())).filter(Boolean)
}

function describeState(
  { properties = [] }: AxNode,
  name: string,
  value: string | number | boolean | undefined,
): Pick<PageElement, 'value' | 'states'> {
  const states = properties.flatMap(({ name: state, value: { value: is } }) =>
    STATES.includes(state) && is && is !== 'false' ? (is === 'mixed' ? `${state}: mixed` : state) : [],
  )
  const text = String(value ?? '')
  return { ...(text && text !== name && { value: text }), ...(states.length > 0 && { states }) }
}
