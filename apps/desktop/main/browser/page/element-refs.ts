import type { PageElement } from '@lumet/shared/protocol/browser-page'
import type { Row, ToldPage } from './rows'

/** An element as the browser knows it; `frameId` when its frame runs in a process of its own. */
export interface ElementPlace {
  nodeId: number
  frameId?: string
}

/** Of all pages: once its page is closed, an agent goes on in another one, where an old name must mean nothing. */
let last = 0

/** Of which the agent may still know elements that a later look did not show. */
const MAX_PAGES = 10

/** The short names by which the agent speaks of elements. No name is ever given twice. */
export class ElementRefs {
  readonly #places = new Map<string, ElementPlace>()
  readonly #refs = new Map<string, string>()
  /** The page as it was when the agent was last told of each element, or what it was told of that one alone since. */
  readonly #told = new Map<string, ToldPage | Row>()
  /** Since the agent's last look, the user has worked in the page, or it went to another address without loading anew. */
  isOutdated = false
  /** The page as the agent's last picture shows it. */
  pictured?: ToldPage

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

  /** The agent is told of these elements of the page. What it knows of others stays as it was. */
  tell(page: ToldPage, elements: PageElement[]): void {
    for (const { ref } of elements) {
      if (!ref) continue
      this.#told.delete(ref)
      this.#told.set(ref, page)
    }
    const [oldest, ...others] = this.toldPages()
    if (others.length < MAX_PAGES) return
    for (const [ref, told] of this.#told) if (told === oldest) this.#told.delete(ref)
  }

  /** Until it is told anew, the agent can do nothing to any element. */
  forgetTold(): void {
    this.#told.clear()
  }

  tellRow(ref: string, row: Row): void {
    this.#told.set(ref, row)
  }

  findTold(ref: string): ToldPage | Row {
    const told = this.#told.get(ref)
    if (!told) throw new Error(`Nothing was done: you have not seen ${ref} lately. Take a new snapshot.`)
    return told
  }

  /** From the oldest on. */
  toldPages(): ToldPage[] {
    return [...new Set([...this.#told.values()].filter((told) => 'documents' in told))]
  }

  /** Another page has come, or only another one into a frame whose process then counts its elements anew. */
  forget(frameId?: string): void {
    if (!frameId) this.pictured = undefined
    for (const [key, ref] of this.#refs) {
      if (frameId && this.#places.get(ref)?.frameId !== frameId) continue
      this.#refs.delete(key)
      this.#places.delete(ref)
      this.#told.delete(ref)
    }
  }
}
