import { prefersReducedMotion } from '@/lib/reduced-motion'
import { listTurnElements } from './turn-elements'

const NEAR_END = 20
const NEAR_TOP = 100
/** A few lines more are followed at once: anything else would lag behind the text. */
const SMALL_GROWTH = 96
const STILL_MS = 200
/** Pictures and coloured code take their places in a chat that has just been opened. */
const SETTLING_MS = 500
/** For so long after a turn of the wheel, what moves is moved by it. */
const WHEEL_MS = 300

export interface EndFollowerOptions {
  /** In a panel beside the one where one works, the newest is always shown. */
  isPanelFocused: () => boolean
  /** In a field of the conversation, such as that of a note. */
  isWriting: () => boolean
  /** The reader has gone up, or has come back. */
  onFollowingChange: (isFollowing: boolean) => void
  onNearTop: () => void
}

export interface EndFollower {
  /** Goes to the end, and stays there from now on. */
  goToEnd: () => void
  stop: () => void
  /** Something else than the end is to be seen from now on. */
  leaveEnd: () => void
}

const scrollBehavior = () => (prefersReducedMotion() ? 'instant' : 'smooth')

/**
 * Keeps the newest content in view, until the reader scrolls up. What changes above the line that is read never moves
 * it: the browser sees to that by itself.
 */
export function followEnd(
  viewport: HTMLElement,
  { isPanelFocused, isWriting, onFollowingChange, onNearTop }: EndFollowerOptions,
): EndFollower {
  let isFollowing = true
  let last = { top: 0, height: 0, visible: 0 }
  /** A turn in the middle: the first ones go as new ones come, and the last ones are still being written. */
  let landmark: { turn: Element; place: number } | undefined
  let width = viewport.clientWidth
  let timer: ReturnType<typeof setTimeout> | undefined
  const openedAt = performance.now()
  let lastWheel: WheelEvent | undefined

  const jump = () => {
    clearTimeout(timer)
    viewport.scrollTop = viewport.scrollHeight
  }
  const glide = () => {
    if (isFollowing && !isWriting())
      viewport.scrollTo({ top: viewport.scrollHeight, behavior: scrollBehavior() })
  }
  const glideSoon = () => {
    clearTimeout(timer)
    timer = setTimeout(glide, STILL_MS)
  }
  const setFollowing = (next: boolean) => {
    if (next === isFollowing) return
    isFollowing = next
    onFollowingChange(next)
  }
  const placeOf = (turn: Element) => turn.getBoundingClientRect().top - viewport.getBoundingClientRect().top
  const remember = () => {
    last = { top: viewport.scrollTop, height: viewport.scrollHeight, visible: viewport.clientHeight }
    const turns = listTurnElements(viewport)
    const turn = turns[turns.length >> 1]
    landmark = turn && { turn, place: placeOf(turn) }
  }

  /** On the way to the end, one only passes by the top. */
  const checkTop = () => {
    const { scrollTop, scrollHeight, clientHeight } = viewport
    const isOnWay = isFollowing && scrollHeight - clientHeight > 2 * NEAR_TOP
    if (scrollTop < NEAR_TOP && !isOnWay) onNearTop()
  }

  const scrolled = () => {
    const { scrollTop, scrollHeight, clientHeight } = viewport
    const descent = landmark?.turn.isConnected ? placeOf(landmark.turn) - landmark.place : 0
    const isSameSize = scrollHeight === last.height && clientHeight === last.visible
    if (scrollHeight - scrollTop - clientHeight < NEAR_END) setFollowing(true)
    // Only the reader brings down what stands above. What changes its size may do so too, but just once, and without
    // the wheel: an answer often ends in the moment in which one turns it.
    else if (descent > 1 && (isSameSize || lastWheel)) setFollowing(false)
    // Turns above the view went, or others came below.
    else if (descent > -1 || !isSameSize) glideSoon()
    remember()
    checkTop()
  }

  /** The last steps of a glide would undo what the reader does. */
  const wheeled = (event: WheelEvent) => {
    if (event.deltaY >= 0 || !isFollowing) return
    lastWheel = event
    // A page that draws a long answer hears late of what was moved: at the begin of its next frame.
    const forget = () => lastWheel === event && (lastWheel = undefined)
    setTimeout(() => requestAnimationFrame(forget), WHEEL_MS)
    clearTimeout(timer)
    viewport.scrollTo({ top: viewport.scrollTop, behavior: 'instant' })
  }

  const resized = () => {
    const wasAtEnd = last.height - last.top - last.visible < NEAR_END
    const growth = viewport.scrollHeight - last.height
    // One reads where the pointer is, also in a panel without the focus.
    if (!isPanelFocused() && !viewport.matches(':hover')) jump()
    else if (isFollowing && !isWriting()) {
      const isSettling = performance.now() - openedAt < SETTLING_MS
      // What draws the answers may still be loading: then the whole chat comes at once.
      const isFirst = last.height <= last.visible
      const isNewWidth = viewport.clientWidth !== width
      if (isSettling || isFirst || isNewWidth || (wasAtEnd && growth < SMALL_GROWTH)) jump()
      else glideSoon()
    }
    width = viewport.clientWidth
    remember()
    checkTop()
  }

  jump()
  remember()
  const observer = new ResizeObserver(resized)
  observer.observe(viewport)
  for (const child of viewport.children) observer.observe(child)
  viewport.addEventListener('scroll', scrolled, { passive: true })
  viewport.addEventListener('wheel', wheeled, { passive: true })
  return {
    goToEnd() {
      setFollowing(true)
      requestAnimationFrame(isPanelFocused() ? glide : jump)
    },
    leaveEnd() {
      clearTimeout(timer)
      setFollowing(false)
    },
    stop() {
      clearTimeout(timer)
      observer.disconnect()
      viewport.removeEventListener('scroll', scrolled)
      viewport.removeEventListener('wheel', wheeled)
    },
  }
}
