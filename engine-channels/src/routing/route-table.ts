import type { SessionTarget } from '../envelope'
import type { SavedRoute, SavedRoutes } from './routes-file'

export interface RouteEntry {
  key: string
  sessionId: string
  target: SessionTarget
}

/** Which session each chat leads to, and where the output of each session goes. */
export class RouteTable {
  private readonly sessionIds = new Map<string, string>()
  private readonly places = new Map<string, { target: SessionTarget; cwd: string }>()

  sessionOf(key: string): string | undefined {
    return this.sessionIds.get(key)
  }

  placeOf(sessionId: string): { target: SessionTarget; cwd: string } | undefined {
    return this.places.get(sessionId)
  }

  keysOf(sessionId: string): string[] {
    return [...this.sessionIds].flatMap(([key, id]) => (id === sessionId ? [key] : []))
  }

  entries(): RouteEntry[] {
    return [...this.sessionIds].flatMap(([key, sessionId]) => {
      const place = this.places.get(sessionId)
      return place ? [{ key, sessionId, target: place.target }] : []
    })
  }

  set(key: string, { sessionId, target, cwd }: SavedRoute): void {
    this.sessionIds.set(key, sessionId)
    this.places.set(sessionId, { target, cwd })
  }

  /** Gives the session that the chat had. */
  remove(key: string): string | undefined {
    const sessionId = this.sessionIds.get(key)
    this.sessionIds.delete(key)
    if (sessionId !== undefined) this.places.delete(sessionId)
    return sessionId
  }

  clear(): void {
    this.sessionIds.clear()
    this.places.clear()
  }

  toSaved(): SavedRoutes {
    return Object.fromEntries(
      this.entries().map(({ key, sessionId, target }) => [
        key,
        { sessionId, target, cwd: this.places.get(sessionId)!.cwd },
      ]),
    )
  }
}
