import type { ToldPage } from './rows'

/** An element as the browser knows it; `frameId` when its frame runs in a process of its own. */
export interface ElementPlace {
  nodeId: number
  frameId?: string
}

/** Of all pages: once its page is closed, an agent goes on in another one, where an old name must mean nothing. */
let last = 0

/** The short names by which the agent speaks of elements. No name is ever given twice. */
export class ElementRefs {
  readonly #places = new Map<string, ElementPlace>()
  readonly #refs = new Map<string, string>()
  told?: ToldPage
  /** Since the agent's last look, the user has worked in the page, or it went to another address without loading anew. */
  isOutdated = false

  name(place: ElementPlace): string {
    const key = `${place.frameId ?? ''}:${place.nodeId}`
    const known = this.#refs.get(key)
    if (known) return known
    const ref = `@e${++last}`
    this.#refs.set(key, ref)
    this.#places.set(ref, place)
    return ref
  }

  look(ref: string): ElementPlace | undefined {
    return this.#places.get(ref.startsWith('@') ? ref : `@${ref}`)
  }

  find(ref: string): ElementPlace {
    const place = this.look(ref)
    if (!place) throw new Error(`There is no element ${ref} on this page. Take a new snapshot.`)
    return place
  }

  /** Another page has come, or only another one into a frame whose process then counts its elements anew. */
  forget(frameId?: string): void {
    for (const [key, ref] of this.#refs) {
      if (frameId && this.#places.get(ref)?.frameId !== frameId) continue
      this.#refs.delete(key)
      this.#places.delete(ref)
    }
  }
}
