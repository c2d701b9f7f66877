import { useLayoutEffect, useRef, type RefObject } from 'react'
import { prefersReducedMotion } from '@/lib/reduced-motion'

/** Moves an element to its new height when `content` changes. All other changes show at once: typing must not lag. */
export function useHeightTransition(ref: RefObject<HTMLElement | null>, content: string): void {
  const last = useRef({ content, height: 0 })
  useLayoutEffect(() => {
    const element = ref.current!
    const observer = new ResizeObserver(() => {
      last.current.height = element.offsetHeight
    })
    observer.observe(element)
    return () => observer.disconnect()
  }, [ref])
  useLayoutEffect(() => {
    const element = ref.current!
    const { content: before, height } = last.current
    last.current.content = content
    if (before === content || prefersReducedMotion()) return
    // The new height is not measured: for a moment the conversation above would have all the room that it gets in the
    // end, and lose its place when it fits in.
    element.animate([{ height: `${height}px` }, { height: 'auto' }], {
      duration: 250,
      easing: 'cubic-bezier(0.4, 0, 0.2, 1)',
    })
  }, [ref, content])
}
