import { Component, type RefObject } from 'react'

interface HeldLineProps {
  viewport: RefObject<HTMLElement | null>
  isCompact: boolean
}

/**
 * Keeps the line at the top of the view in its place when the chat becomes compact, or no longer is. All text changes its
 * size then, and the browser holds nothing. A class, since only a class is asked before the page changes.
 */
export class HeldLine extends Component<HeldLineProps> {
  override getSnapshotBeforeUpdate(previous: HeldLineProps): (() => void) | null {
    const viewport = this.props.viewport.current
    return viewport && previous.isCompact !== this.props.isCompact ? holdTopLine(viewport) : null
  }

  override componentDidUpdate(_props: unknown, _state: unknown, restore: (() => void) | null) {
    restore?.()
  }

  override render() {
    return null
  }
}

/** Gives back what scrolls to the same line again. */
function holdTopLine(viewport: HTMLElement): () => void {
  const placeOf = (element: Element) => {
    const { top, bottom, height } = element.getBoundingClientRect()
    const start = viewport.getBoundingClientRect().top
    return { top: top - start, bottom: bottom - start, height }
  }
  // From the turn down to the paragraph: some parts are only there in one of the two forms.
  const path: Element[] = []
  const findInner = (element: Element) => [...element.children].find((child) => placeOf(child).bottom > 0)
  for (let next = findInner(viewport); next; next = findInner(next)) path.unshift(next)
  const places = path.map((element) => ({ element, ...placeOf(element) }))
  return () => {
    const held = places.find(({ element }) => element.isConnected)
    if (!held) return
    // One may read in the middle of a long paragraph.
    const read = held.top < 0 ? -held.top / held.height : 0
    const { top, height } = placeOf(held.element)
    viewport.scrollTop += top + read * height - Math.max(0, held.top)
  }
}
