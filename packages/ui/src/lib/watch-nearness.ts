type Listener = (entry: IntersectionObserverEntry) => void

const MARGIN = '800px'

const listeners = new WeakMap<Element, Listener>()
const observers = new WeakMap<Node, IntersectionObserver>()

/** Tells when an element comes near to what is seen, and when it goes far away, beginning with where it is now. */
export function watchNearness(element: Element, listener: Listener): () => void {
  // No margin would reach beyond what cuts off without scrolling.
  const root = element.closest('[data-cuts-off]') ?? document
  let observer = observers.get(root)
  if (!observer) {
    observer = new IntersectionObserver(
      (entries) => entries.forEach((entry) => listeners.get(entry.target)?.(entry)),
      // The second one counts inside of scrolling elements.
      { root, rootMargin: MARGIN, scrollMargin: MARGIN },
    )
    observers.set(root, observer)
  }
  listeners.set(element, listener)
  observer.observe(element)
  return () => observer.unobserve(element)
}
