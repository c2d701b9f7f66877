/*
 * Takes JPEG pictures of a pane, either of the whole view or cut to a region, and keeps in
 * `refs.pictured` the page as it was read just before the picture. An annotated picture first
 * measures the active elements, then draws their refs into the page itself, shoots, and takes the
 * drawing out again. A region is resolved to a box in view coordinates, trimmed to the view and
 * passed on as a clip.
 */
import type {
  PageElement,
  PagePicture,
  ScreenshotOptions,
  ScreenshotRegion,
} from '@lumet/shared/protocol/browser-page'
import type { Pane } from '../../../shell/shell-types'
import type { ElementRefs } from './element-refs'
import { findBox, type Point } from './element-box'
import { evaluate } from './evaluate'
import { readViewport } from './pointer'
import { ACTIVE } from './rows'
import { readPage } from './snapshot'

type Box = Point & { width: number; height: number }

/**
 * Must agree with the `mimeType` that `take` reports.
 */
const FORMAT = { format: 'jpeg', quality: 80 }
const MAX_LABELS = 200

export async function capture(
  pane: Pane,
  refs: ElementRefs,
  { annotated }: ScreenshotOptions,
): Promise<PagePicture> {
  if (!annotated) {
    await notePictured(pane, refs)
    return take(pane)
  }
  const { width, height } = await readViewport(pane)
  const page = await readPage(pane, refs)
  refs.pictured = page
  const active = page.elements.filter(({ ref, role }) => ref && ACTIVE.test(role))
  // Measures up to 1000 candidates to fill 200 labels, since many may lie out of view.
  // `Promise.all` keeps page order, so the first ones in view win.
  const found = await Promise.all(
    active.slice(0, MAX_LABELS * 5).map(async (element) => {
      const box = await findShownBox(pane, refs, element.ref!)
      // Any overlap counts, touching doesn't: x -50 with width 60 is in view, with width 50 it
      // isn't.
      const isInView =
        box && box.x + box.width > 0 && box.y + box.height > 0 && box.x < width && box.y < height
      return isInView ? { element, box } : undefined
    }),
  )
  const labels = found.filter((one) => one !== undefined).slice(0, MAX_LABELS)
  refs.tell(
    page,
    labels.map(({ element }) => element),
  )
  await evaluate(pane, `(${DRAW_LABELS})(${JSON.stringify(labels.map(toLabel))})`)
  // The layer is in the live page, so it must go even when the capture fails.
  try {
    return { ...(await take(pane)), labels: labels.map(({ element }) => element) }
  } finally {
    await evaluate(pane, `document.getElementById('agent-labels')?.remove()`)
  }
}

/** Frames with processes of their own may hang, and places in them say nothing. */
async function notePictured(pane: Pane, refs: ElementRefs): Promise<void> {
  refs.pictured = await readPage(pane, refs, [undefined])
}

export async function captureRegion(
  pane: Pane,
  refs: ElementRefs,
  region: ScreenshotRegion,
): Promise<PagePicture> {
  const { x, y, width, height } = await findRegion(pane, refs, region)
  // The page may have been scrolled there.
  const view = await readViewport(pane)
  // The far edge is taken from the untrimmed box: x -20 with width 100 gives left 0 and width 80.
  const [left, top] = [Math.max(x, 0), Math.max(y, 0)]
  const size = {
    width: Math.min(x + width, view.width) - left,
    height: Math.min(y + height, view.height) - top,
  }
  // Written as a negation so that NaN is refused too.
  if (!(size.width >= 1 && size.height >= 1)) {
    throw new Error(`The region lies outside the page, which is ${view.width} × ${view.height} pixels large.`)
  }
  await notePictured(pane, refs)
  // The clip counts from the page's corner, not the view's: top 100 with `view.y` 1200 gives 1300.
  return take(pane, { x: left + view.x, y: top + view.y, ...size, scale: 1 })
}

async function findRegion(pane: Pane, refs: ElementRefs, region: ScreenshotRegion): Promise<Box> {
  // A region given by numbers gets no padding.
  if ('width' in region) return region
  const { padding = 0 } = region
  const box =
    'ref' in region ? await findBox(pane, refs.find(region.ref)) : await findSelected(pane, region.selector)
  return {
    x: box.x - padding,
    y: box.y - padding,
    width: box.width + 2 * padding,
    height: box.height + 2 * padding,
  }
}

async function findSelected(pane: Pane, selector: string): Promise<Box> {
  // Scrolls at once, so that the box is not measured in mid-scroll.
  const box = await evaluate<Box | null>(
    pane,
    `(() => {
      const element = document.querySelector(${JSON.stringify(selector)})
      if (!element) return null
      element.scrollIntoView({ block: 'nearest', behavior: 'instant' })
      const { x, y, width, height } = element.getBoundingClientRect()
      return { x, y, width, height }
    })()`,
  )
  if (!box) throw new Error(`Nothing on the page fits the selector ${selector}`)
  return box
}

async function findShownBox(pane: Pane, refs: ElementRefs, ref: string): Promise<Box | undefined> {
  // Outside the `try`, so an error from `find` isn't taken for an element without a box.
  const { nodeId: backendNodeId, frameId } = refs.find(ref)
  // In other processes' frames places count from the frame's own corner.
  if (frameId) return undefined
  try {
    // A quad lists four corners as x, y pairs; the first and third span the box:
    // 10,20,110,20,110,50,10,50 gives 100 × 30. Only the first quad counts, so a link broken over
    // two lines is framed on its first. With no quads, the destructuring throws and the result is
    // undefined.
    const { quads } = await pane.protocol<{ quads: number[][] }>('DOM.getContentQuads', { backendNodeId })
    const [x, y, , , right, bottom] = quads[0]!
    return { x: x!, y: y!, width: right! - x!, height: bottom! - y! }
  } catch {
    return undefined
  }
}

const toLabel = ({ element, box }: { element: PageElement; box: Box }) => ({ text: element.ref, ...box })

/** In a tree of its own, where the page's styles don't reach. */
const DRAW_LABELS = `(labels) => {
  const layer = document.createElement('div')
  layer.id = 'agent-labels'
  layer.style.cssText = 'all: initial; position: fixed; inset: 0; z-index: 2147483647; pointer-events: none'
  const shadow = layer.attachShadow({ mode: 'closed' })
  for (const { text, x, y, width, height } of labels) {
    const frame = document.createElement('div')
    frame.style.cssText = 'position: fixed; outline: 1px solid #d00; left: ' + x + 'px; top: ' + y + 'px; width: ' + width + 'px; height: ' + height + 'px'
    const label = document.createElement('span')
    label.textContent = text
    label.style.cssText = 'position: absolute; left: 0; top: 0; background: #d00; color: #fff; font: bold 10px/12px sans-serif; padding: 0 2px'
    frame.append(label)
    shadow.append(frame)
  }
  document.documentElement.append(layer)
}`

async function take(pane: Pane, clip?: Box & { scale: number }): Promise<PagePicture> {
  const { data } = await pane.protocol<{ data: string }>('Page.captureScreenshot', { ...FORMAT, clip })
  return { data, mimeType: 'image/jpeg' }
}
