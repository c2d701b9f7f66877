import { listTurnElements } from './turn-elements'

/** The browser scrolls so many turns as well without all this, and screen readers find the headings of each. */
const FEW = 300
/** So far from the view, in pixels, turns are drawn: no scrolling outruns them. */
const AHEAD = 4000
/** After each of so many pixels the turns are looked over again. */
const STEP = 1000

/**
 * Spares the browser the turns far above and below the view where one has scrolled up through hundreds of them, which
 * would slow down each step of the wheel. They stay in the page with all that was done in them, and keep their room.
 */
export function skipFarTurns(viewport: HTMLElement): () => void {
  let { clientWidth: width, scrollHeight: height } = viewport
  let lookedAt = viewport.scrollTop

  const update = () => {
    lookedAt = viewport.scrollTop
    const turns = listTurnElements(viewport)
    // Before they were so few again, some may have been skipped.
    if (turns.length <= FEW) return turns.filter(isSkipped).forEach(draw)
    const view = viewport.getBoundingClientRect()
    const places = turns.map((turn) => turn.getBoundingClientRect())
    const isNear = (place?: DOMRect) =>
      place !== undefined && place.bottom > view.top - AHEAD && place.top < view.bottom + AHEAD
    const isInUse = findUsed()
    turns.forEach((turn, i) => {
      // The Tab key leads to the neighbours of what is near, and the last turn may still grow.
      const isDrawn =
        places.slice(Math.max(0, i - 1), i + 2).some(isNear) || i === turns.length - 1 || isInUse(turn)
      if (isDrawn !== isSkipped(turn)) return
      if (isDrawn) draw(turn)
      else skip(turn, places[i]!.height)
    })
  }
  /** The browser paints only after this, also when one has jumped far away. */
  const scrolled = () => {
    if (Math.abs(viewport.scrollTop - lookedAt) > STEP) update()
  }
  const selected = () => {
    if (getSelection()?.isCollapsed === false) update()
  }
  const resized = () => {
    const last = { width, height }
    ;({ clientWidth: width, scrollHeight: height } = viewport)
    // Each takes other room now.
    if (width !== last.width) listTurnElements(viewport).filter(isSkipped).forEach(draw)
    // What is closed above brings the turns below it into view.
    else if (height < last.height) update()
  }

  const observer = new ResizeObserver(resized)
  observer.observe(viewport)
  observer.observe(viewport.firstElementChild!)
  viewport.addEventListener('scroll', scrolled, { passive: true })
  document.addEventListener('selectionchange', selected)
  // It may come before the other event.
  document.addEventListener('copy', selected, true)
  return () => {
    observer.disconnect()
    viewport.removeEventListener('scroll', scrolled)
    document.removeEventListener('selectionchange', selected)
    document.removeEventListener('copy', selected, true)
  }
}

export const hasSkippedTurns = (viewport: HTMLElement) => listTurnElements(viewport).some(isSkipped)

const isSkipped = (turn: HTMLElement) => turn.style.contentVisibility === 'hidden'

function skip(turn: HTMLElement, height: number): void {
  turn.style.height = `${height}px`
  turn.style.contentVisibility = 'hidden'
}

function draw(turn: HTMLElement): void {
  turn.style.height = turn.style.contentVisibility = ''
}

/** The browser copies only what it draws, and takes the focus from all else. */
function findUsed(): (turn: HTMLElement) => boolean {
  const selection = getSelection()
  const selected = selection?.isCollapsed === false ? selection.getRangeAt(0) : undefined
  const focused = document.activeElement
  return (turn) => turn.contains(focused) || selected?.intersectsNode(turn) === true
}
