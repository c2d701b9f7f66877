import type { ListedElement } from './rows'
import type { Pane } from '../../../shell/shell-types'
import type { ElementPlace, ElementRefs } from './element-refs'
import { listElements, nameOf, type AxNode } from './list-elements'

interface FrameTree {
  frame: { id: string; url: string }
  childFrames?: FrameTree[]
}

/** What the page and its frames hold, as a reader meets it. */
export async function readElements(pane: Pane, refs: ElementRefs): Promise<ListedElement[]> {
  const frames = await Promise.all(
    [undefined, ...pane.frameIds].map((process) => readProcess(pane, refs, process).catch(() => [])),
  )
  return frames.flat()
}

/** Of an element alone; nothing for one that goes by the texts in it. */
export async function readName(pane: Pane, { nodeId, frameId }: ElementPlace): Promise<string> {
  const { nodes } = await pane
    .protocol<{
      nodes: AxNode[]
    }>('Accessibility.getPartialAXTree', { backendNodeId: nodeId, fetchRelatives: false }, frameId)
    .catch(() => ({ nodes: [] }))
  return nodes[0] ? nameOf(nodes[0]) : ''
}

/** All frames that share one process; the first is that of the page, or of the frame that the process is for. */
async function readProcess(pane: Pane, refs: ElementRefs, process?: string): Promise<ListedElement[]> {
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
      elements: listElements(nodes, clickable, (nodeId) => refs.name({ nodeId, frameId: process })),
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

function inFrame({ url, elements }: { url: string; elements: ListedElement[] }): ListedElement[] {
  if (elements.length === 0) return []
  return [
    { role: 'frame', name: url, depth: 0 },
    ...elements.map((one) => ({ ...one, depth: one.depth + 1 })),
  ]
}

function listFrames({ frame, childFrames = [] }: FrameTree): { id: string; url: string }[] {
  return [frame, ...childFrames.flatMap(listFrames)]
}
