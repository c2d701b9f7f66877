import type { PageSnapshot } from '@lumet/shared/protocol/browser-page'
import type { Pane } from '../../../shell/shell-types'
import { evaluate } from './evaluate'

interface MainFrame {
  frameTree: { frame: { id: string; url: string; mimeType: string } }
}

const FETCH = `fetch(location.href).then((answer) => answer.blob()).then((file) => new Promise((resolve) => {
  const reader = new FileReader()
  reader.onload = () => resolve(reader.result.split(',')[1])
  reader.readAsDataURL(file)
}))`

/** The page's file, where that is a PDF: the browser shows it, and tells nothing of what stands in it. */
export async function readDocumentFile(pane: Pane): Promise<PageSnapshot['file']> {
  const { frameTree } = await pane.protocol<MainFrame>('Page.getFrameTree')
  const { id: frameId, url, mimeType } = frameTree.frame
  if (mimeType !== 'application/pdf') return undefined
  const kept = pane.protocol<{ content: string }>('Page.getResourceContent', { frameId, url })
  const data = await kept.then(
    ({ content }) => content,
    // What the page before has made itself is not kept.
    () => evaluate<string>(pane, FETCH, { isAct: false }),
  )
  return { mimeType, data }
}
