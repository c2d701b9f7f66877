import type { PageElement } from '@lumet/shared/protocol/browser-page'
import type { Pane } from '../../../shell/shell-types'
import type { ElementRefs } from './element-refs'
import { listElements, type AxNode } from './list-elements'
import { copyDocuments, type CapturedPage } from './page-copy'
import type { ToldPage } from './rows'
import { hasUndrawnRows, SCROLL_STYLES } from './undrawn-rows'

interface FrameTree {
  frame: { id: string; url: string }
  childFrames?: FrameTree[]
}

/** What the page and its frames hold, as a reader meets it. */
export async function readPage(
  pane: Pane,
  refs: ElementRefs,
  processes = [undefined, ...pane.frameIds],
): Promise<ToldPage> {
  const page: ToldPage = { elements: [], documents: new Map() }
  const frames = await Promise.all(
    processes.map((process) => readProcess(pane, refs, page, process).catch(() => [])),
  )
  page.elements = frames.flat()
  return page
}

/** All frames that share one process; the first is that of the page, or of the frame that the process is for. */
async function readProcess(
  pane: Pane,
  refs: ElementRefs,
  page: ToldPage,
  process?: string,
): Promise<PageElement[]> {
  const read = (frameId?: string) =>
    pane.protocol<{ nodes: AxNode[] }>('Accessibility.getFullAXTree', frameId ? { frameId } : {}, process)
  const [captured, first, { frameTree }] = await Promise.all([
    // First, so that what changes meanwhile is no longer what the agent is told.
    pane.protocol<CapturedPage>('DOMSnapshot.captureSnapshot', { computedStyles: SCROLL_STYLES }, process),
    read(),
    pane.protocol<{ frameTree: FrameTree }>('Page.getFrameTree', {}, process),
  ])
  page.documents.set(process, copyDocuments(captured))
  if (hasUndrawnRows(captured)) page.hasUndrawnRows = true
  const clickable = findClickable(captured)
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
const findClickable = ({ documents }: CapturedPage): Set<number> =>
  new Set(
    documents.flatMap(({ nodes: { backendNodeId, isClickable } }) =>
      isClickable.index.map((i) => backendNodeId[i]!),
    ),
  )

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
