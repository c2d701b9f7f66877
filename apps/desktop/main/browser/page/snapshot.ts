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
  'strong',
  'emphasis',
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
  const [first, { frameTree }] = await Promise.all([
    read(),
    pane.protocol<{ frameTree: FrameTree }>('Page.getFrameTree', {}, process),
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
      elements: listElements(nodes, (nodeId) => refs.name({ nodeId, frameId: process })),
    }),
  )
  return [...(process ? inFrame(top!) : top!.elements), ...rest.flatMap(inFrame)]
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

export function listElements(nodes: AxNode[], nameElement: (nodeId: number) => string): PageElement[] {
  const byId = new Map(nodes.map((node) => [node.nodeId, node]))
  const elements: PageElement[] = []
  const visit = (node: AxNode, depth: number, nameAbove: string) => {
    const role = node.role?.value ?? ''
    const name = String(node.name?.value ?? '').trim()
    const isText = role === 'StaticText'
    // The text of a button is its name already.
    const isShown = isText
      ? name !== '' && !nameAbove.includes(name)
      : !node.ignored && !TRANSPARENT.has(role) && (name !== '' || !GROUPS.has(role))
    if (isShown) {
      const { backendDOMNodeId: id } = node
      elements.push({
        ...(!isText && id !== undefined && { ref: nameElement(id) }),
        role: isText ? 'text' : role,
        name,
        ...describeState(node, name),
        depth,
      })
    }
    if (isText) return
    for (const id of node.childIds ?? []) {
      const child = byId.get(id)
      if (child) visit(child, isShown ? depth + 1 : depth, isShown ? name : nameAbove)
    }
  }
  for (const node of nodes) if (!node.parentId || !byId.has(node.parentId)) visit(node, 0, '')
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
