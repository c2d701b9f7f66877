import { setTimeout as sleep } from 'node:timers/promises'
import type { Pane } from '../../../shell/shell-types'
import { CLICK_RULES } from './click-rules'
import type { ElementPlace } from './element-refs'
import { bringToRest, findCentre, HIDDEN, type Point } from './element-box'
import { callOn, findFrameOwner, findFrom } from './elements'
import { isInView } from './pointer'

/** What lies over the element's middle, or over that point of a frame in the page, also in the pages around it. */
const FIND_COVER = `function (pointX, pointY) {
  ${CLICK_RULES}
  if (pointX !== undefined && window !== top) return undefined
  const findBox = (size) => [...this.getClientRects()].find(({ width, height }) => width >= size && height >= size)
  const box = findBox(2) ?? findBox(1)
  if (!box) return undefined
  let [x, y] = [pointX ?? box.x + box.width / 2, pointY ?? box.y + box.height / 2]
  const find = (element) => element.getRootNode().elementFromPoint?.(x, y)
  const describe = (element) => {
    const text = (element.innerText ?? '').trim().replace(/\\s+/g, ' ').slice(0, 80)
    return element.localName + (element.id && '#' + element.id) + (text && ' "' + text + '"')
  }
  let found = find(this)
  // A list of suggestions goes once somebody clicks beside it.
  if (found?.localName === 'pane-picker') {
    found.remove()
    found = find(this)
  }
  if (found && !isWithin(found, this) && !leavesItTo(found) && !standsForIt(found)) return describe(found)
  for (let view = this.ownerDocument.defaultView; view.frameElement; view = view.parent) {
    const frame = view.frameElement
    const corner = frame.getBoundingClientRect()
    const zoom = frame.currentCSSZoom ?? 1
    x = corner.x + (frame.clientLeft + x) * zoom
    y = corner.y + (frame.clientTop + y) * zoom
    found = find(frame)
    if (found && found !== frame) return describe(found)
  }
}`

/**
 * What takes the click for a box or circle that can't be reached: its label, unless a link in it would get the click, or
 * what the page draws beside one that it has made too small to be seen.
 */
const FIND_DRAWN = `function () {
  if (!/^(checkbox|radio)$/.test(this.type)) return null
  const isTiny = this.getBoundingClientRect().width < 1
  const isAlone = this.parentElement?.querySelectorAll('a, button, input, select, textarea').length === 1
  return [isTiny && isAlone && this.nextElementSibling, ...this.labels].find((drawn) => {
    if (!drawn) return false
    drawn.scrollIntoView({ block: 'center', inline: 'center', behavior: 'instant' })
    const { x, y, width, height } = drawn.getBoundingClientRect()
    const found = this.getRootNode().elementFromPoint(x + width / 2, y + height / 2)
    return drawn.contains(found) && !found.closest('a, button')
  }) ?? null
}`

async function findCover(pane: Pane, place: ElementPlace, { x, y }: Point): Promise<string | undefined> {
  const { frameId } = place
  const cover = await callOn<string | undefined>(pane, place, FIND_COVER)
  if (cover || !frameId) return cover
  // A frame with a process of its own knows nothing of the page around it.
  const owner = await findFrameOwner(pane, frameId)
  return owner && callOn<string | undefined>(pane, owner, FIND_COVER, x, y)
}

const TO_THE_MIDDLE = `function () { this.scrollIntoView({ block: 'center', inline: 'center', behavior: 'instant' }) }`

/** How an error begins where the element is there, but takes no click. */
export const NOT_CLICKED = 'Nothing was clicked: '
const COVERED = `${NOT_CLICKED}over the element lies`
const SWITCHED_OFF = `${NOT_CLICKED}the element is switched off now.`
const IS_OFF = `function () { return !!this.closest('button, input, select, textarea, option')?.matches(':disabled') }`

const TAKES_NO_CLICKS = `function () { return getComputedStyle(this).pointerEvents === 'none' }`

async function look(pane: Pane, place: ElementPlace): Promise<{ point: Point; cover?: string }> {
  const point = await findCentre(pane, place)
  if ((await isInView(pane, point)) && !(await findCover(pane, place, point))) return { point }
  // A bar that stays at the window's edge covers what has been scrolled no further than there. And what is wider than the
  // window counts as seen though its middle is not.
  await callOn(pane, place, TO_THE_MIDDLE)
  await bringToRest(pane, place)
  const centre = await findCentre(pane, place)
  return { point: centre, cover: await findCover(pane, place, centre) }
}

/** Where a click reaches the element. Fails when something else would get it, such as a question about cookies. */
export async function findClickPoint(pane: Pane, place: ElementPlace): Promise<Point> {
  if (await callOn<boolean>(pane, place, IS_OFF)) throw new Error(SWITCHED_OFF)
  const own = await look(pane, place).catch((error: Error) => {
    if (error.message !== HIDDEN) throw error
  })
  if (own && !own.cover) return own.point
  const drawn = await findFrom(pane, place, FIND_DRAWN)
  const its = drawn && (await look(pane, drawn))
  if (its && !its.cover) return its.point
  if (!own) throw new Error(HIDDEN)
  if (await callOn<boolean>(pane, place, TAKES_NO_CLICKS)) {
    throw new Error(`${NOT_CLICKED}the element takes no clicks now. In its place lies ${own.cover}.`)
  }
  const there = `${Math.round(own.point.x)} ${Math.round(own.point.y)}`
  throw new Error(
    `${COVERED} ${own.cover}. Close that first: "click-at ${there}" would click it, not the element.`,
  )
}

const OUTSIDE = { x: -1, y: -1 }
const CLOSES_MS = 400

/** Also where only the pointer still keeps something open over the element, such as the menu that was clicked last. */
export const findFreePoint = (pane: Pane, place: ElementPlace): Promise<Point> =>
  findClickPoint(pane, place).catch(async (error: Error) => {
    if (!error.message.startsWith(COVERED)) throw error
    await pane.input({ type: 'mouseMoved', ...OUTSIDE })
    await sleep(CLOSES_MS)
    return findClickPoint(pane, place)
  })
