import type { PageElement } from '@lumet/shared/protocol/browser-page'
import type { Pane } from '../../../shell/shell-types'
import type { ElementRefs } from './element-refs'

interface AxNode {
  nodeId: string
  parentId?: string
  ignored: boolean
  role?: { value: string }
  name?: { value: string }
  value?: { value: string | number | boolean }
  properties?: { name: string; value: { value: unknown } }[]
  childIds?: string[]
  backendDOMNodeId?: number
}

interface FrameTree {
  frame: { id: string; url: string }
  childFrames?: FrameTree[]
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

/** What the page and its frames hold, as a reader meets it. */
export async function readElements(pane: Pane, refs: ElementRefs): Promise<PageElement[]> {
  const frames = await Promise.all(
    [undefined, ...pane.frameIds].map((process) => readProcess(pane, refs, process).catch(() => [])),
  )
  return frames.flat()
}

/** All frames that share one process; the first is that of the page, or of the frame that the process is for. */
async function readProcess(pane: Pane, refs: ElementRefs, process?: string): Promise<PageElement[]> {
  const read = (frameId?: string) =>
    pane.protocol<{ nodes: AxNode[] }>('Accessibility.getFullAXTree', frameId ? { frameId } : {}, process)
  const [first, { frameTree }, clickable] = await Promise.all([
    read(),
    pane.protocol<{ frameTree: FrameTree }>('Page.getFrameTree', {}, process),
    findClickable(pane, process),
  ])
  const inner = listFrames(frameTree).slice(1)
  const others = await Promise.all(
    inner.map(({ id, url }) =>
      read(id).then(
        ({ nodes }) => ({ url, nodes }),
        () => ({ url, nodes: [] }),
      ),
    ),
  )
  const [top, ...rest] = [{ url: frameTree.frame.url, nodes: first.nodes }, ...others].map(
    ({ url, nodes }) => ({
      url,
      elements: listElements(nodes, (nodeId) => refs.name({ nodeId, frameId: process }), clickable),
    }),
  )
  return [...(process ? inFrame(top!) : top!.elements), ...rest.flatMap(inFrame)]
}

/** The elements whose clicks a script waits for, also where they are no buttons. */
async function findClickable(pane: Pane, process?: string): Promise<Set<number>> {
  const { documents } = await pane.protocol<{
    documents: { nodes: { backendNodeId?: number[]; isClickable?: { index: number[] } } }[]
  }>('DOMSnapshot.captureSnapshot', { computedStyles: [] }, process)
  const found = documents.flatMap(({ nodes: { backendNodeId = [], isClickable } }) =>
    (isClickable?.index ?? []).map((i) => backendNodeId[i]!),
  )
  return new Set(found)
}

function inFrame({ url, elements }: { url: string; elements: PageElement[] }): PageElement[] {
  if (elements.length === 0) return []
  return [
    { role: 'frame', name: url, depth: 0 },
    ...elements.map((one) => ({ ...one, depth: one.depth + 1 })),
  ]
}

function listFrames({ frame, childFrames = [] }: FrameTree): { id: string; url: string }[] {
  return [frame, ...childFrames.flatMap(listFrames)]
}

export function listElements(
  nodes: AxNode[],
  nameElement: (nodeId: number) => string,
  clickable = new Set<number>(),
): PageElement[] {
  const byId = new Map(nodes.map((node) => [node.nodeId, node]))
  const elements: PageElement[] = []
  const childrenOf = ({ childIds = [] }: AxNode) => childIds.flatMap((id) => byId.get(id) ?? [])
  const readText = (node: AxNode): string =>
    node.role?.value === 'StaticText'
      ? String(node.name?.value ?? '')
      : childrenOf(node).map(readText).join(' ').trim()

  /** What works like a button or a field, though it only groups by its role. */
  const describeWorking = (node: AxNode): { role: string; name: string } | undefined => {
    const has = (name: string) => node.properties?.some((one) => one.name === name && one.value.value)
    const role = node.role?.value ?? ''
    if (node.ignored || !(role === 'paragraph' || role === 'generic' || GROUPS.has(role))) return undefined
    if (has('editable')) return has('focusable') ? { role: 'textbox', name: '' } : undefined
    if (!has('focusable') && !clickable.has(node.backendDOMNodeId!)) return undefined
    const name = String(node.name?.value ?? '').trim() || readText(node)
    const isOne = name ? name.length <= MAX_CLICKABLE : childrenOf(node).length === 0
    return isOne ? { role: 'clickable', name } : undefined
  }

  const isText = (node: AxNode) => node.role?.value === 'StaticText'
  const openInline = (node: AxNode): AxNode[] =>
    INLINE.has(node.role?.value ?? '') ? childrenOf(node).flatMap(openInline) : [node]

  const visit = (node: AxNode, depth: number, nameAbove: string) => {
    const working = describeWorking(node)
    const isWorking = working !== undefined && (!working.name || working.name !== nameAbove)
    const role = (isWorking && working.role) || (node.role?.value ?? '')
    const name = (isWorking && working.name) || String(node.name?.value ?? '').trim()
    const isShown =
      isWorking || (!node.ignored && !TRANSPARENT.has(role) && (name !== '' || !GROUPS.has(role)))
    if (isShown) {
      const { backendDOMNodeId: id } = node
      const ref = id === undefined ? {} : { ref: nameElement(id) }
      elements.push({ ...ref, role, name, ...describeState(node, name), depth })
    }
    visitAll(childrenOf(node), isShown ? depth + 1 : depth, isShown ? name : nameAbove)
  }
  const visitAll = (siblings: AxNode[], depth: number, nameAbove: string) => {
    let run: string[] = []
    const endRun = () => {
      // The text of a button is its name already.
      const isNew = run.some((text) => !nameAbove.includes(text.trim()))
      const lines = isNew ? run.join('').split('\n') : []
      for (const line of lines) {
        // How far a line of a program is indented says something.
        const name = lines.length > 1 ? line.trimEnd() : line.trim()
        if (name) elements.push({ role: 'text', name, depth })
      }
      run = []
    }
    for (const node of siblings.flatMap(openInline)) {
      if (isText(node)) run.push(String(node.name?.value ?? ''))
      else {
        endRun()
        visit(node, depth, nameAbove)
      }
    }
    endRun()
  }
  visitAll(
    nodes.filter(({ parentId }) => !parentId || !byId.has(parentId)),
    0,
    '',
  )
  return elements
}

function describeState(
  { value, properties = [] }: AxNode,
  name: string,
): Pick<PageElement, 'value' | 'states'> {
  const states = properties.flatMap(({ name: state, value: { value: is } }) =>
    STATES.includes(state) && is && is !== 'false' ? (is === 'mixed' ? `${state}: mixed` : state) : [],
  )
  const text = value?.value === undefined ? '' : String(value.value)
  return { ...(text && text !== name && { value: text }), ...(states.length > 0 && { states }) }
}
